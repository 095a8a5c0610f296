// The outer form of PDF files: numbered objects, streams and the table that finds them.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "geometry/point.h"

// Appends a number as PDF wants it: never with an exponent, with the digits of a 32-bit float.
void put_number(std::string& out, double value);
void put_numbers(std::string& out, std::initializer_list<double> values);  // each followed by a space
std::string pdf_array(std::initializer_list<double> values);
std::string pdf_reference(int object);
inline std::string pdf_array(const Transform& t) { return pdf_array({t.a, t.b, t.c, t.d, t.e, t.f}); }

class PdfObjects {
public:
    static constexpr int catalog = 1, pages = 2;

    PdfObjects();

    int take() { return next_++; }                      // a number for an object that is written later
    void put(int number, std::string_view dictionary);  // its entries
    int put(std::string_view dictionary);
    // Packed as they are written, unless they are packed already.
    void put_stream(int number, std::string_view entries, std::string_view data, bool packed = false);

    std::string finish() &&;

private:
    void begin(int number);

    std::string out_;
    std::vector<std::size_t> places_;  // 0: never written
    int next_ = 3;
};
