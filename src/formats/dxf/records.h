// DXF files as records of numbered groups.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "geometry/point.h"

struct DxfRecord {
    struct Group {
        int code = 0;
        std::string_view value;
    };
    std::string_view type;
    std::vector<Group> groups;  // in the order of the file

    std::optional<std::string_view> text(int code) const;  // of the first such group
    std::optional<long long> integer(int code) const;
    double number(int code, double otherwise = 0) const;
    std::vector<double> numbers(int code) const;
    std::vector<Point> points(int x_code, int y_code) const;
};

std::optional<long long> dxf_integer(std::string_view value);
std::optional<double> dxf_number(std::string_view value);  // a finite one
// The records live as long as the text.
Result<std::vector<DxfRecord>> read_dxf_records(std::string_view text);
