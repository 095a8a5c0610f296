// Small programs that calculate a function of a PDF file: numbers and operators that work on a stack.
#pragma once

#include <string_view>
#include <vector>

#include "formats/pdf/syntax.h"

class PdfCalculator {
public:
    static std::optional<PdfCalculator> load(std::string_view program);

    // What is on the stack in the end. Mistakes leave too few numbers there.
    std::vector<double> operator()(std::vector<double> stack) const;

    std::size_t size() const { return size_; }
    std::size_t work() const { return longest(steps_); }  // the most steps that a call can take
    // Whether the first thing it does is to forget its last input.
    bool drops_last() const { return !steps_.empty() && steps_[0].word == "pop"; }

private:
    struct Operator;
    struct Step {
        std::string_view word;  // empty: the number
        double number = 0;
        const Operator* calculates = nullptr;
        std::vector<Step> then{}, otherwise{};
    };
    using Steps = std::vector<Step>;

    std::optional<Steps> read_steps(PdfLexer& lexer, int depth);
    static std::size_t longest(const Steps& steps);
    static bool run(const Steps& steps, std::vector<double>& stack);
    static bool arrange(std::string_view word, std::vector<double>& stack);

    Steps steps_;
    std::size_t size_ = 0;
};
