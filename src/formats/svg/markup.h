// Text for XML: numbers, matrices and what needs escaping.
#pragma once

#include <string>
#include <string_view>

#include "geometry/path.h"

std::string escape_xml(std::string_view text);

// Writes numbers with so many decimals at most, and never more than they need.
struct SvgNumbers {
    int decimals = 3;

    void append(std::string& text, double number) const;
    std::string text(double number) const;
    std::string matrix(const Transform& transform) const;
    void append_path(std::string& text, std::span<const PathElement> path, const Transform& place = {}) const;
};
