// Decimal numbers in texts: read to the nearest value, written so that they read back the same. No locale.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

constexpr bool is_digit(char c) { return static_cast<unsigned char>(c - '0') < 10; }
constexpr int hex_digit(char c) {  // in any letter case; -1 for all others
    if (is_digit(c)) return c - '0';
    const char lower = static_cast<char>(c | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// Digits gathered from a text: their value, how many there were, and how many of them behind the point.
struct Decimal {
    std::uint64_t digits = 0;
    std::ptrdiff_t count = 0, decimals = 0;

    void scan(const char*& at, const char* end) {
        const char* first = at;
        while (at != end && is_digit(*at)) digits = digits * 10 + static_cast<std::uint64_t>(*at++ - '0');
        count += at - first;
    }
    void scan_decimals(const char*& at, const char* end) {
        const std::ptrdiff_t before = count;
        scan(at, end);
        decimals += count - before;
    }
    // The nearest double, when a single division finds it: whole numbers up to 2^53 and powers up to 10^22 are exact.
    std::optional<double> quick_value() const;
};

// The nearest double to a number such as "-12.5e3"; infinite where it is too large.
double parse_number(std::string_view number);

// Reads a number from the front of a text: sign, digits, point, exponent. Gives false when there is none.
bool scan_number(const char*& at, const char* end, double& value);

// The fewest digits that read back to the same value, never with an exponent.
char* print_plain(char* at, double value);
inline constexpr std::size_t longest_plain_number = 345;

// As people read it: at most so many decimals, without trailing zeros, and never "-0".
std::string format_decimal(double value, int decimals);
