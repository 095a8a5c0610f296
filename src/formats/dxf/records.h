// DXF files as records of numbered groups.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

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

// Reads a file record by record. They live as long as its text.
class DxfRecords {
public:
    explicit DxfRecords(std::string_view text);

    bool read(DxfRecord& record);  // false at the end
    bool next_is(std::string_view type) const { return next_ == type; }
    bool is_damaged() const { return is_damaged_; }  // and ended there

private:
    void read_groups(DxfRecord& record);

    std::string_view text_;
    std::size_t at_ = 0;
    std::optional<std::string_view> next_;  // the type of the next record
    bool is_damaged_ = false;
};
