#include "editor/tools/drawn_shape.h"

#include <cassert>
#include <numbers>

#include "geometry/arc.h"

using std::numbers::pi;

namespace {

Point line_end(const ShapeDrag& drag) {
    return drag.line_end.value_or(drag.regular ? in_steps(drag.start, drag.end, 45) : drag.end);
}

Path line_path(Point from, Point to) { return {move_to(from), line_to(to)}; }

}  // namespace

Point in_steps(Point from, Point to, double degrees) {
    const double step = degrees * pi / 180, angle = std::atan2(to.y - from.y, to.x - from.x);
    const double nearest = std::round(angle / step) * step;
    return from + distance(from, to) * Point{std::cos(nearest), std::sin(nearest)};
}

Rect drawn_box(ShapeKind kind, const ShapeDrag& drag) {
    if (is_grid(kind)) return spanned(drag.start, drag.end);
    if (kind == ShapeKind::line) return spanned(drag.start, line_end(drag));
    Point reach = drag.end - drag.start;
    if (drag.regular) {
        const double side = std::max(std::abs(reach.x), std::abs(reach.y));
        reach = {std::copysign(side, reach.x), std::copysign(side, reach.y)};
    }
    return spanned(drag.centered ? drag.start - reach : drag.start, drag.start + reach);
}

LiveShape drawn_shape(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options) {
    assert(!is_grid(kind));
    if (kind == ShapeKind::line) return LineShape{drag.start, line_end(drag)};

    const Rect box = drawn_box(kind, drag);
    const double radius = std::min(box.width(), box.height()) / 2;
    const Point center = box.center();
    switch (kind) {
        case ShapeKind::round_rect: {
            RectShape rounded{box, {}};
            rounded.corners.fill({std::min(options.corner_radius, radius)});
            return rounded;
        }
        case ShapeKind::ellipse: return EllipseShape{box, {}};
        case ShapeKind::polygon: return PolygonShape{center, radius, std::clamp(options.polygon_sides, 3u, 100u), 0, 0};
        case ShapeKind::star:
            return StarShape{center, radius, 0.45 * radius, std::clamp(options.star_points, 3u, 100u), 0};
        case ShapeKind::arc:
            return ArcShape{{box.x0, box.y1}, {box.x1, box.y0}, options.arc_concave, options.arc_closed};
        case ShapeKind::spiral:
            return SpiralShape{center, radius, std::clamp(options.spiral_decay, 0.05, 0.99),
                               4 * std::clamp(options.spiral_turns, 1u, 25u), options.spiral_clockwise};
        default: return RectShape{box, {}};
    }
}

std::vector<Path> drawn_grid(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options) {
    const Rect box = drawn_box(kind, drag);
    std::vector<Path> lines;
    if (kind == ShapeKind::grid) {
        lines.push_back(shape_path(RectShape{box, {}}));
        const std::uint32_t columns = std::clamp(options.grid_columns, 1u, 200u);
        for (std::uint32_t i = 1; i < columns; ++i) {
            const double x = box.x0 + i * box.width() / columns;
            lines.push_back(line_path({x, box.y0}, {x, box.y1}));
        }
        const std::uint32_t rows = std::clamp(options.grid_rows, 1u, 200u);
        for (std::uint32_t i = 1; i < rows; ++i) {
            const double y = box.y0 + i * box.height() / rows;
            lines.push_back(line_path({box.x0, y}, {box.x1, y}));
        }
        return lines;
    }
    const Arc outer{box.center(), box.width() / 2, box.height() / 2, 0, 2 * pi};
    const std::uint32_t rings = std::clamp(options.polar_rings, 1u, 100u);
    for (std::uint32_t i = 1; i <= rings; ++i) {
        Arc ring = outer;
        ring.rx *= double(i) / rings;
        ring.ry *= double(i) / rings;
        Path& path = lines.emplace_back(Path{move_to(point_at(ring, 0))});
        append_arc(path, ring, 0.1);
        path.push_back(close_path());
    }
    const std::uint32_t spokes = std::min(options.polar_spokes, 360u);
    for (std::uint32_t i = 0; i < spokes; ++i)
        lines.push_back(line_path(outer.center, point_at(outer, 2 * pi * i / spokes)));
    return lines;
}
