// Functions that PDF files carry: from numbers, such as a place along a gradient, to others, such as a color.
#pragma once

#include <span>

#include "formats/pdf/calculator.h"
#include "formats/pdf/file.h"

class PdfFunction {
public:
    // Also several functions as one, each giving one number. None when it cannot be read.
    static std::optional<PdfFunction> load(PdfFile& file, const PdfObject& object, int depth = 0);

    std::vector<double> operator()(std::span<const double> inputs) const;
    // Where a function of one number may jump.
    std::vector<double> jumps() const;
    // Whether the last input counts for nothing.
    bool drops_last() const;
    // The most that a call can take, in steps of a calculation.
    std::size_t work() const;

private:
    struct Power {
        std::vector<double> from, to;
        double exponent;
    };
    struct Table {
        std::vector<std::size_t> sizes;
        std::vector<double> encode, decode;
        std::size_t outputs;
        std::vector<float> values;  // from 0 to 1
    };
    struct Pieces {
        std::vector<PdfFunction> functions;
        std::vector<double> bounds, encode;
    };
    struct Joined {
        std::vector<PdfFunction> functions;
    };

    static std::optional<Table> load_table(
        PdfFile& file, const PdfStream& stream, std::size_t inputs, const std::vector<double>& range);
    std::vector<double> value(const Power& power, double x) const;
    std::vector<double> value(const Table& table, std::span<const double> inputs) const;
    std::vector<double> value(const Pieces& pieces, double x) const;

    std::variant<Power, Table, Pieces, Joined, PdfCalculator> kind_;
    std::vector<double> domain_, range_;
};

// The numbers of an array; empty when there is none.
std::vector<double> pdf_numbers(PdfFile& file, const PdfDictionary& dictionary, std::string_view key);
