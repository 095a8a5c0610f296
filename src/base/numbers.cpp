/*
 * Reads and writes decimal numbers with a quick way for common ones and the standard library for
 * the rest. scan_number gathers digits in a Decimal and takes its quick value if there is one,
 * else it gives the same characters to parse_number. print_plain likewise tries six decimals
 * before it turns to to_chars.
 */
#include "base/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

// Whether a number is too large for a double, not too small; only for one that is out of range.
bool is_huge(std::string_view number) {
    const std::size_t e = std::min(number.find_first_of("eE"), number.size());
    const std::size_t point = std::min(number.find('.'), e);
    const std::size_t first = std::min(number.find_first_of("123456789"), e);
    // Roughly the power of ten of the first digit that is not zero. "0.001e400" gives 1 - 4 + 400
    // = 397, huge; "1e-400" gives 1 - 0 - 400 = -399, tiny.
    const auto magnitude = static_cast<double>(point) - static_cast<double>(first);
    // A double, so that an exponent of very many digits cannot overflow.
    double exponent = 0;
    for (char c : number.substr(e))
        if (is_digit(c)) exponent = exponent * 10 + (c - '0');
    if (e + 1 < number.size() && number[e + 1] == '-') exponent = -exponent;
    return magnitude + exponent > 0;
}

}  // namespace

std::optional<double> Decimal::quick_value() const {
    constexpr double powers[] = {
        1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
        1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
    // Nineteen digits always fit into 64 bits; with more, the sum may have wrapped around.
    if (count > 19 || digits > std::uint64_t{1} << 53 || decimals > 22) return {};
    return static_cast<double>(digits) / powers[decimals];
}

double parse_number(std::string_view number) {
    // from_chars does not accept a plus sign.
    if (number.starts_with('+')) number.remove_prefix(1);
    double value = 0;
    const auto read = std::from_chars(number.data(), number.data() + number.size(), value);
    // Out of range leaves the value unset and does not say in which direction, so is_huge decides.
    // Text that is no number gives 0.
    if (read.ec != std::errc::result_out_of_range) return value;
    value = is_huge(number) ? std::numeric_limits<double>::infinity() : 0;
    return number.starts_with('-') ? -value : value;
}

// Moves `at` behind the number. When it gives false, `at` may already have passed a sign or a
// point.
bool scan_number(const char*& at, const char* end, double& value) {
    const char* from = at;
    if (at != end && (*at == '-' || *at == '+')) ++at;
    Decimal decimal;
    decimal.scan(at, end);
    if (at != end && *at == '.') decimal.scan_decimals(++at, end);
    // Digits on either side of the point are enough: "5." and ".5" are numbers, "-." is not.
    if (!decimal.count) return false;
    if (at != end && (*at == 'e' || *at == 'E')) {
        // Without a digit behind it, the letter belongs to what follows.
        const char* exponent = at + 1;
        if (exponent != end && (*exponent == '-' || *exponent == '+')) ++exponent;
        if (exponent != end && is_digit(*exponent)) {
            while (exponent != end && is_digit(*exponent)) ++exponent;
            // Only now does `at` pass the exponent: in "12em" it stays in front of the "e" and the
            // value is 12.
            at = exponent;
            value = parse_number({from, at});
            return true;
        }
    }
    if (const auto quick = decimal.quick_value())
        value = *from == '-' ? -*quick : *quick;
    else
        value = parse_number({from, at});
    return true;
}

// Needs room for longest_plain_number characters and gives the end of what it wrote, without a
// closing zero byte.
char* print_plain(char* at, double value) {
    // The usual coordinate has up to six decimals: when they divide back to the value, no fewer digits do.
    const double scaled = std::abs(value) * 1e6;
    // Below this limit the scaled number is a whole number that a double holds exactly. NaN fails
    // the comparison and goes to to_chars.
    if (scaled < 1e15) {
        const auto whole = static_cast<std::uint64_t>(scaled + 0.5);
        if (static_cast<double>(whole) / 1e6 == std::abs(value)) {
            if (std::signbit(value)) *at++ = '-';
            at = std::to_chars(at, at + 20, whole / 1000000).ptr;
            auto rest = static_cast<unsigned>(whole % 1000000);
            if (!rest) return at;
            *at++ = '.';
            // Writes zeros in front but none behind: for 0.05 the rest is 50000, which gives "0",
            // then "5", and the loop ends.
            for (unsigned place = 100000; rest; rest %= place, place /= 10)
                *at++ = static_cast<char>('0' + rest / place);
            return at;
        }
    }
    return std::to_chars(at, at + longest_plain_number, value, std::chars_format::fixed).ptr;
}

std::string format_decimal(double value, int decimals) {
    std::string text(longest_plain_number + static_cast<std::size_t>(decimals), '\0');
    text.resize(static_cast<std::size_t>(
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, decimals).ptr -
        text.data()));
    // Without a point the zeros count, as in "100". Otherwise "2.00" becomes "2." and then "2".
    if (text.find('.') != text.npos) text.resize(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    // With two decimals -0.001 is first "-0.00" and reaches this line as "-0".
    return text == "-0" ? "0" : text;
}
