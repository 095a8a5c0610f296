// Paths as short texts, so that tests can say what they expect.
#pragma once

#include <fmt/format.h>

#include <charconv>
#include <string>
#include <string_view>

#include "geometry/path.h"

// "M0,0 L10,0 Z", with at most four decimals.
inline std::string text_of(std::span<const PathElement> path) {
    std::string text;
    const auto number = [](double value) {
        std::string digits = fmt::format("{:.4f}", value);
        digits.erase(digits.find_last_not_of('0') + 1);
        if (digits.back() == '.') digits.pop_back();
        return digits == "-0" ? "0" : digits;
    };
    for (const PathElement& element : path) {
        if (!text.empty()) text += ' ';
        text += "MLQCZ"[static_cast<int>(element.verb)];
        for (int i = 0; i != point_count(element.verb); ++i)
            text += (i ? " " : "") + number(element.points[i].x) + "," + number(element.points[i].y);
    }
    return text;
}

inline Path path_of(std::string_view text) {
    Path path;
    const char *at = text.data(), *end = at + text.size();
    const auto number = [&] {
        while (at != end && (*at == ' ' || *at == ',')) ++at;
        double value = 0;
        at = std::from_chars(at, end, value).ptr;
        return value;
    };
    while (at != end) {
        const char letter = *at++;
        if (letter == ' ') continue;
        PathElement element{static_cast<Verb>(std::string_view("MLQCZ").find(letter)), {}};
        for (int i = 0; i != point_count(element.verb); ++i) {
            const double x = number();
            element.points[i] = {x, number()};
        }
        path.push_back(element);
    }
    return path;
}
