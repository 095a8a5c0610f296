// Curves through any map of the plane: bent, twisted, poured into an outline, seen in perspective.
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "geometry/path.h"

using PlaneMap = std::function<Point(Point)>;

// Each curve goes through the map as a whole, and is halved where it would be further off than this. Lines that stay
// straight stay lines.
Path bent(std::span<const PathElement> path, const PlaneMap& map, double accuracy);

// What comes nearest to the map around a rectangle, for what can be slanted but not bent.
Transform unbent(const PlaneMap& map, const Rect& box);

// Takes the corners of a rectangle to any others, in the order top left, top right, bottom right, bottom left. Straight
// lines stay straight.
class Perspective {
public:
    // None where the corners don't go around an area, or three of them come close to a line: what lies between them
    // would be torn apart.
    static std::optional<Perspective> between(const Rect& box, const std::array<Point, 4>& corners);
    Point operator()(Point p) const;

private:
    double depth(Point p) const;  // 0 on the horizon
    Point seen(Point p) const;    // in front of it

    Rect box_;
    double a_ = 0, b_ = 0, c_ = 0, d_ = 0, e_ = 0, f_ = 0, g_ = 0, h_ = 0;
    double least_depth_ = 0;
};
