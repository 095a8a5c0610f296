#include "formats/pdf/calculator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int deepest = 16;
constexpr std::size_t most_steps = 2000, most_on_stack = 100;
constexpr double degree = std::numbers::pi / 180;

long long whole(double value) { return static_cast<long long>(std::clamp(value, -2147483648.0, 2147483647.0)); }
constexpr std::string_view arranging[] = {"copy", "dup", "exch", "index", "pop", "roll"};

}  // namespace

struct PdfCalculator::Operator {
    const char* word;
    std::size_t operands;
    double (*result)(double a, double b);

    static const Operator all[];
};
constexpr PdfCalculator::Operator PdfCalculator::Operator::all[] = {
    {"abs", 1, [](double a, double) { return std::abs(a); }},
    {"add", 2, [](double a, double b) { return a + b; }},
    {"and", 2, [](double a, double b) { return double(whole(a) & whole(b)); }},
    {"atan", 2,
     [](double a, double b) {
         const double angle = std::atan2(a, b) / degree;
         return angle < 0 ? angle + 360 : angle;
     }},
    {"bitshift", 2,
     [](double a, double b) { return std::trunc(std::ldexp(a, static_cast<int>(std::clamp(b, -64.0, 64.0)))); }},
    {"ceiling", 1, [](double a, double) { return std::ceil(a); }},
    {"cos", 1, [](double a, double) { return std::cos(a * degree); }},
    {"cvi", 1, [](double a, double) { return std::trunc(a); }},
    {"cvr", 1, [](double a, double) { return a; }},
    {"div", 2, [](double a, double b) { return b == 0 ? 0 : a / b; }},
    {"eq", 2, [](double a, double b) { return double(a == b); }},
    {"exp", 2, [](double a, double b) { return std::pow(a, b); }},
    {"false", 0, [](double, double) { return 0.0; }},
    {"floor", 1, [](double a, double) { return std::floor(a); }},
    {"ge", 2, [](double a, double b) { return double(a >= b); }},
    {"gt", 2, [](double a, double b) { return double(a > b); }},
    {"idiv", 2, [](double a, double b) { return whole(b) == 0 ? 0 : double(whole(a) / whole(b)); }},
    {"le", 2, [](double a, double b) { return double(a <= b); }},
    {"ln", 1, [](double a, double) { return std::log(a); }},
    {"log", 1, [](double a, double) { return std::log10(a); }},
    {"lt", 2, [](double a, double b) { return double(a < b); }},
    {"mod", 2, [](double a, double b) { return whole(b) == 0 ? 0 : double(whole(a) % whole(b)); }},
    {"mul", 2, [](double a, double b) { return a * b; }},
    {"ne", 2, [](double a, double b) { return double(a != b); }},
    {"neg", 1, [](double a, double) { return -a; }},
    {"not", 1, [](double a, double) { return double(a == 0); }},
    {"or", 2, [](double a, double b) { return double(whole(a) | whole(b)); }},
    {"round", 1, [](double a, double) { return std::floor(a + 0.5); }},
    {"sin", 1, [](double a, double) { return std::sin(a * degree); }},
    {"sqrt", 1, [](double a, double) { return std::sqrt(std::max(a, 0.0)); }},
    {"sub", 2, [](double a, double b) { return a - b; }},
    {"true", 0, [](double, double) { return 1.0; }},
    {"truncate", 1, [](double a, double) { return std::trunc(a); }},
    {"xor", 2, [](double a, double b) { return double(whole(a) ^ whole(b)); }},
};

std::optional<PdfCalculator> PdfCalculator::load(std::string_view program) {
    PdfLexer lexer(program);
    PdfCalculator calculator;
    const auto start = lexer.object();
    if (!start || !start->is_keyword("{")) return {};
    auto steps = calculator.read_steps(lexer, 0);
    if (!steps) return {};
    calculator.steps_ = std::move(*steps);
    return calculator;
}

// Up to the closing bracket.
std::optional<PdfCalculator::Steps> PdfCalculator::read_steps(PdfLexer& lexer, int depth) {
    Steps steps;
    std::vector<Steps> blocks;  // that wait for their "if"
    while (depth != deepest && ++size_ <= most_steps) {
        const auto token = lexer.object();
        if (!token) return {};
        if (const auto number = token->number()) {
            steps.push_back({{}, *number});
            continue;
        }
        const auto* flag = std::get_if<bool>(&*token);
        const auto* keyword = std::get_if<PdfKeyword>(&*token);
        std::string_view word;
        if (flag) word = *flag ? "true" : "false";
        if (keyword) word = keyword->text;
        if (word == "}") return steps;
        if (word == "{") {
            auto block = read_steps(lexer, depth + 1);
            if (!block) return {};
            blocks.push_back(std::move(*block));
        } else if (word == "if" && blocks.size() == 1) {
            steps.push_back({"if", 0, nullptr, std::move(blocks[0])});
            blocks.clear();
        } else if (word == "ifelse" && blocks.size() == 2) {
            steps.push_back({"if", 0, nullptr, std::move(blocks[0]), std::move(blocks[1])});
            blocks.clear();
        } else if (const auto* known = std::ranges::find(arranging, word); known != std::end(arranging)) {
            steps.push_back({*known});
        } else if (const auto* op = std::ranges::find(Operator::all, word, &Operator::word);
                   op != std::end(Operator::all)) {
            steps.push_back({op->word, 0, op});
        } else {
            return {};
        }
    }
    return {};
}

std::vector<double> PdfCalculator::operator()(std::vector<double> stack) const {
    return run(steps_, stack) ? stack : std::vector<double>();
}

std::size_t PdfCalculator::longest(const Steps& steps) {
    std::size_t all = steps.size();
    for (const Step& step : steps) all += std::max(longest(step.then), longest(step.otherwise));
    return all;
}

bool PdfCalculator::run(const Steps& steps, std::vector<double>& stack) {
    for (const Step& step : steps) {
        if (stack.size() > most_on_stack) return false;
        if (step.word.empty()) {
            stack.push_back(step.number);
        } else if (step.word == "if") {
            if (stack.empty()) return false;
            const bool yes = stack.back() != 0;
            stack.pop_back();
            if (!run(yes ? step.then : step.otherwise, stack)) return false;
        } else if (const Operator* op = step.calculates) {
            if (stack.size() < op->operands) return false;
            const double last = op->operands ? stack.back() : 0;
            const double first = op->operands == 2 ? stack[stack.size() - 2] : last;
            stack.resize(stack.size() - op->operands);
            const double result = op->result(first, last);
            stack.push_back(std::isfinite(result) ? result : 0);
        } else if (!arrange(step.word, stack)) {
            return false;
        }
    }
    return true;
}

bool PdfCalculator::arrange(std::string_view word, std::vector<double>& stack) {
    if (stack.empty()) return false;
    const double last = stack.back();
    if (word == "dup") {
        stack.push_back(last);
        return true;
    }
    if (word == "exch") {
        if (stack.size() < 2) return false;
        std::swap(stack.back(), stack[stack.size() - 2]);
        return true;
    }
    stack.pop_back();
    if (word == "pop") return true;
    const double room = static_cast<double>(stack.size());
    if (word == "index") {
        if (!(last >= 0) || !(last < room)) return false;
        stack.push_back(stack[stack.size() - 1 - static_cast<std::size_t>(last)]);
    } else if (word == "copy") {
        if (!(last >= 0) || !(last <= room) || last > double(most_on_stack)) return false;
        const std::size_t count = static_cast<std::size_t>(last), start = stack.size() - count;
        for (std::size_t i = 0; i != count; ++i) stack.push_back(stack[start + i]);
    } else {  // roll: the first of so many numbers, and how far they move up
        if (stack.empty()) return false;
        const double by = last, count = stack[stack.size() - 1];
        stack.pop_back();
        if (!(count >= 0) || !(count <= static_cast<double>(stack.size()))) return false;
        if (count < 1) return true;
        const long long n = whole(count), up = (whole(by) % n + n) % n;
        std::rotate(stack.end() - n, stack.end() - up, stack.end());
    }
    return true;
}
