// Live shapes: outlines that keep the numbers they were made from.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <utility>
#include <variant>

#include "geometry/path.h"
#include "json/record.h"

enum class CornerKind : std::uint8_t { round, inverted_round, chamfer };

struct Corner {
    double radius = 0;
    CornerKind kind = CornerKind::round;

    bool operator==(const Corner&) const = default;
    static const json::Record& record();
};

// Top left (smallest x and y), top right, bottom right, bottom left.
using Corners = std::array<Corner, 4>;

struct RectShape {
    Rect rect;
    Corners corners;

    bool operator==(const RectShape&) const = default;
    static const json::Record& record();
};
struct EllipseShape {
    Rect rect;
    std::optional<std::array<double, 2>> pie;  // start and end angle

    bool operator==(const EllipseShape&) const = default;
    static const json::Record& record();
};
struct PolygonShape {
    Point center;
    double radius = 0;
    std::uint32_t sides = 3;
    double rotation = 0;
    double corner_radius = 0;

    bool operator==(const PolygonShape&) const = default;
    static const json::Record& record();
};
struct StarShape {
    Point center;
    double outer = 0, inner = 0;
    std::uint32_t points = 5;
    double rotation = 0;

    bool operator==(const StarShape&) const = default;
    static const json::Record& record();
};
struct LineShape {
    Point from, to;

    bool operator==(const LineShape&) const = default;
    static const json::Record& record();
};
struct ArcShape {
    Point from, to;
    bool concave = false, closed = false;

    bool operator==(const ArcShape&) const = default;
    static const json::Record& record();
};
struct SpiralShape {
    Point center;
    double radius = 0, decay = 0;
    std::uint32_t segments = 0;
    bool clockwise = false;

    bool operator==(const SpiralShape&) const = default;
    static const json::Record& record();
};

struct LiveShape : std::variant<RectShape, EllipseShape, PolygonShape, StarShape, LineShape, ArcShape, SpiralShape> {
    using variant::variant;
    static const json::Tagged& record();
};

// Start points, directions and which outlines close are fixed: points, dashes and arrowheads follow them.
Path shape_path(const LiveShape& shape);
// A closed polygon of three corners or more, each cut by a circle that touches both edges.
Path round_polygon_corners(std::span<const Point> corners, double radius);

std::span<const std::string_view> names(CornerKind);
