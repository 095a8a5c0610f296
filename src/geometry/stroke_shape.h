// How a stroke runs along its path. Its paint is not geometry and stands elsewhere.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "geometry/path.h"
#include "json/record.h"

enum class StrokeCap : std::uint8_t { butt, round, square };
enum class StrokeJoin : std::uint8_t { miter, round, bevel };
enum class StrokeAlign : std::uint8_t { center, inside, outside };
enum class ArrowKind : std::uint8_t { triangle, open, circle, square, bar, diamond };

struct Arrowhead {
    ArrowKind kind = ArrowKind::triangle;
    double scale = 1;

    bool operator==(const Arrowhead&) const = default;
    static const json::Record& record();
};

// Pairs of a position along the stroke and the width's factor there.
struct WidthProfile {
    std::vector<std::array<double, 2>> points;

    bool operator==(const WidthProfile&) const = default;
    static const json::Record& record();
};

struct StrokeShape {
    double width = 1;
    StrokeCap cap = StrokeCap::butt;
    StrokeJoin join = StrokeJoin::miter;
    double miter_limit = 10;
    std::vector<double> dashes;  // dash and gap in turn; empty: solid
    double dash_offset = 0;
    StrokeAlign align = StrokeAlign::center;
    std::optional<WidthProfile> profile;
    std::optional<Arrowhead> start_arrow, end_arrow;

    bool operator==(const StrokeShape&) const = default;
};

std::span<const std::string_view> names(StrokeCap);
std::span<const std::string_view> names(StrokeJoin);
std::span<const std::string_view> names(StrokeAlign);
std::span<const std::string_view> names(ArrowKind);
