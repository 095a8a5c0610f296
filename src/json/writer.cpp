#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/utf8.h"
#include "json/bytes.h"
#include "json/json.h"

namespace json {
namespace {

// The shortest digits that read back to `value`: plain while the exponent of the first digit lies in `low`..`high`.
template <class Float>
void append_number(std::string& out, Float value, int low, int high) {
    char text[40];
    char* at = text;
    const auto copy = [&](const char* from, int count) { at = std::copy_n(from, count, at); };
    if (std::signbit(value)) {
        *at++ = '-';
        value = -value;
    }
    if (value == 0) {
        copy("0.0", 3);
        out.append(text, at);
        return;
    }

    // "1.2345e-03" becomes the digits "12345" and the exponent -3.
    char digits[32];
    const char* end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::scientific).ptr;
    const char* e = std::find(digits, digits + (end - digits), 'e');
    int exponent = 0;
    std::from_chars(e[1] == '+' ? e + 2 : e + 1, end, exponent);
    int count = 1;
    if (digits[1] == '.') {
        count = static_cast<int>(e - digits) - 1;
        std::copy_n(digits + 2, count - 1, digits + 1);
    }

    if (exponent < low || exponent > high) {
        copy(digits, 1);
        if (count > 1) {
            *at++ = '.';
            copy(digits + 1, count - 1);
        }
        *at++ = 'e';
        *at++ = exponent < 0 ? '-' : '+';
        at = std::to_chars(at, text + sizeof text, std::abs(exponent)).ptr;
    } else if (exponent < 0) {
        copy("0.00000000", 1 - exponent);
        copy(digits, count);
    } else if (count > exponent + 1) {
        copy(digits, exponent + 1);
        *at++ = '.';
        copy(digits + exponent + 1, count - exponent - 1);
    } else {
        copy(digits, count);
        at = std::fill_n(at, exponent + 1 - count, '0');
        copy(".0", 2);
    }
    out.append(text, at);
}

template <class Integer>
void append_integer(std::string& out, Integer value) {
    char text[20];
    out.append(text, std::to_chars(text, text + sizeof text, value).ptr);
}

void append_escaped(std::string& out, char c) {
    constexpr std::string_view letters = "\"\\bfnrt", meanings = "\"\\\b\f\n\r\t";
    out += '\\';
    if (const std::size_t i = meanings.find(c); i != meanings.npos) {
        out += letters[i];
        return;
    }
    out += "u00";
    out += c < 16 ? '0' : '1';
    out += "0123456789abcdef"[c & 15];
}

}  // namespace

void Writer::integer(std::uint64_t value) { append_integer(out, value); }
void Writer::integer(std::int64_t value) { append_integer(out, value); }

void Writer::number(double value) {
    if (std::isfinite(value)) return append_number(out, value, -5, 15);
    ++not_finite;
    out += form.finite ? "0.0" : "null";
}

void Writer::number(float value) {
    if (form.wide_f32 || !std::isfinite(value)) return number(static_cast<double>(value));
    append_number(out, value, -6, 12);
}

void Writer::text(std::string_view text) {
    std::string mended;
    if (!is_utf8(text)) text = mended = mended_utf8(text);
    out += '"';
    const char* at = text.data();
    const char* end = at + text.size();
    for (;;) {
        const char* plain = at;
        while (end - at >= 8 && !mark_special(eight_bytes(at))) at += 8;
        while (at != end && !is_special(*at)) ++at;
        out.append(plain, at);
        if (at == end) break;
        append_escaped(out, *at++);
    }
    out += '"';
}

void Writer::value(const Value& value) {
    if (const auto* object = std::get_if<Object>(&value)) {
        open('{');
        for (const auto& [key, member] : object->members) {
            name(key);
            this->value(member);
        }
        close('}');
    } else if (const auto* array = std::get_if<Array>(&value)) {
        open('[');
        for (const Value& element : *array) {
            next();
            this->value(element);
        }
        close(']');
    } else if (const auto* text = std::get_if<std::string>(&value)) {
        this->text(*text);
    } else if (const auto* real = std::get_if<double>(&value)) {
        number(*real);
    } else if (const auto* natural = std::get_if<std::uint64_t>(&value)) {
        integer(*natural);
    } else if (const auto* negative = std::get_if<std::int64_t>(&value)) {
        integer(*negative);
    } else if (const auto* flag = std::get_if<bool>(&value)) {
        boolean(*flag);
    } else {
        null();
    }
}

}  // namespace json
