#include "geometry/grid_snap.h"

#include <cmath>

#include "geometry/grid_rows.h"

// Snap rounding: every corner and every crossing makes its grid point hot, and each edge that passes through the square
// around a hot point is led through the point itself. However bad the input, no new crossings come of it.

namespace {

// Stretches end where the outline turns back in x or y.
GridLines split_at_turns(std::span<const GridPoint> points, std::span<const GridOutline> outlines) {
    GridLines lines;
    lines.corners.reserve(points.size() + outlines.size());
    int start = 0;
    for (const GridOutline& outline : outlines) {
        const int count = outline.end - start;
        bool right = false, left = false, up = false, down = false;  // directions so far
        int first = static_cast<int>(lines.corners.size());
        for (int i = 0; i < count + (outline.shape == no_shape ? 0 : 1); ++i) {
            const int edge = start + (i == count ? 0 : i);
            const GridPoint at = points[static_cast<std::size_t>(edge)];
            if (i != 0) {
                const GridPoint before = lines.corners.back().at;
                if (at == before) {
                    lines.corners.back().edge = edge;
                    continue;
                }
                if ((at.x > before.x ? left : at.x < before.x && right) ||
                    (at.y > before.y ? down : at.y < before.y && up)) {
                    const int turn = static_cast<int>(lines.corners.size()) - 1;
                    lines.stretches.push_back({first, turn, outline.shape});
                    first = turn;
                    right = left = up = down = false;
                }
                right |= at.x > before.x;
                left |= at.x < before.x;
                up |= at.y > before.y;
                down |= at.y < before.y;
            }
            lines.corners.push_back({at, edge});
        }
        if (const int last = static_cast<int>(lines.corners.size()) - 1; last > first)
            lines.stretches.push_back({first, last, outline.shape});
        start = outline.end;
    }
    return lines;
}

bool within(int value, int a, int b) { return a < b ? value >= a && value <= b : value >= b && value <= a; }
bool boxes_touch(GridPoint a, GridPoint b, GridPoint c, GridPoint d) {
    const auto [ax0, ax1] = std::minmax(a.x, b.x);
    const auto [ay0, ay1] = std::minmax(a.y, b.y);
    const auto [cx0, cx1] = std::minmax(c.x, d.x);
    const auto [cy0, cy1] = std::minmax(c.y, d.y);
    return ax0 <= cx1 && cx0 <= ax1 && ay0 <= cy1 && cy0 <= ay1;
}

class Snapping {
public:
    explicit Snapping(GridLines lines) : lines_(std::move(lines)), rows_(lines_), hot_(lines_.corners.size()) {}

    GridLines run() {
        for (const GridStretch& stretch : lines_.stretches) hot_[stretch.first] = hot_[stretch.last] = true;
        rows_.for_each_pair([&](GridRows::Row row, const GridRows::Part& a, const GridRows::Part& b) {
            meet(row, a.first, a.last, b.first, b.last);
        });
        std::sort(crossings_.begin(), crossings_.end());
        crossings_.erase(std::unique(crossings_.begin(), crossings_.end()), crossings_.end());
        for (const GridPoint p : crossings_)
            rows_.for_each_left_of(p, p.x, [&](const GridRows::Part& part, int limit) {
                lead_through(p, part.first, part.last);
                return limit;
            });
        return cut();
    }

private:
    struct Cut {
        std::uint64_t order;  // by edge, then along the edge
        GridPoint at;
    };

    GridPoint at(int corner) const { return lines_.corners[static_cast<std::size_t>(corner)].at; }

    // Finds where edges of two stretches touch or cross in a row. Halves them until their boxes lie apart.
    void meet(GridRows::Row row, int a, int a_end, int b, int b_end) {
        if (!boxes_touch(at(a), at(a_end), at(b), at(b_end))) return;
        if (a_end - a == 1 && b_end - b == 1) return meet_edges(row, a, b);
        if (a_end - a >= b_end - b) {
            const int middle = (a + a_end) / 2;
            meet(row, a, middle, b, b_end);
            meet(row, middle, a_end, b, b_end);
        } else {
            const int middle = (b + b_end) / 2;
            meet(row, a, a_end, b, middle);
            meet(row, a, a_end, middle, b_end);
        }
    }

    void meet_edges(GridRows::Row row, int s, int t) {
        const GridPoint a = at(s), b = at(s + 1), c = at(t), d = at(t + 1);
        const std::int64_t a_side = side(c, d, a), b_side = side(c, d, b);
        const std::int64_t reach = std::int64_t{std::abs(d.x - c.x)} + std::abs(d.y - c.y);
        if ((a_side > reach && b_side > reach) || (a_side < -reach && b_side < -reach)) return;
        const std::int64_t c_side = side(a, b, c), d_side = side(a, b, d);
        if (row.has(a)) pass(s, t, a_side);
        if (row.has(b)) pass(s + 1, t, b_side);
        if (row.has(c)) pass(t, s, c_side);
        if (row.has(d)) pass(t + 1, s, d_side);
        const auto apart = [](std::int64_t x, std::int64_t y) { return (x > 0 && y < 0) || (x < 0 && y > 0); };
        if (!apart(a_side, b_side) || !apart(c_side, d_side)) return;
        if (const GridPoint p = crossing(a, b, a_side, b_side); row.has(p)) crossings_.push_back(p);
    }

    // Rounds exactly; halves go up, as of the square around a grid point only the lower sides belong to it.
    static GridPoint crossing(GridPoint a, GridPoint b, std::int64_t a_side, std::int64_t b_side) {
        const auto part_of = [&](int from, int to) {
            const double guess =
                static_cast<double>(to - from) *
                (static_cast<double>(a_side) / (static_cast<double>(a_side) - static_cast<double>(b_side)));
            const double rounded = std::floor(guess + 0.5);
            if (std::abs(std::abs(guess - rounded) - 0.5) > 1e-5) return from + static_cast<int>(rounded);
            __int128 whole = __int128{a_side} - b_side, part = __int128{to - from} * a_side;
            if (whole < 0) whole = -whole, part = -part;
            const __int128 doubled = 2 * part + whole;
            return from + static_cast<int>(doubled / (2 * whole)) - (doubled < 0 && doubled % (2 * whole) != 0);
        };
        return {part_of(a.x, b.x), part_of(a.y, b.y)};
    }

    // Whether an edge passes through the square around a point, of which the lower sides belong to it.
    static bool passes(GridPoint a, GridPoint b, GridPoint p, std::int64_t p_side) {
        if (!within(p.x, a.x, b.x) || !within(p.y, a.y, b.y)) return false;
        const int dx = b.x - a.x, dy = b.y - a.y;
        const std::int64_t away = 2 * std::abs(p_side) - std::abs(std::int64_t{dx}) - std::abs(std::int64_t{dy});
        return away < 0 || (away == 0 && (dx > 0) != (dy > 0) && (p_side > 0) == (dx > 0));
    }

    void pass(int corner, int edge, std::int64_t corner_side) {
        if (!passes(at(edge), at(edge + 1), at(corner), corner_side)) return;
        hot_[corner] = true;
        lead_through(at(corner), edge);
    }

    void lead_through(GridPoint p, int edge) {
        const GridPoint a = at(edge), b = at(edge + 1);
        if (p == a) {
            hot_[edge] = true;
        } else if (p == b) {
            hot_[edge + 1] = true;
        } else {
            const std::uint64_t along =
                static_cast<std::uint64_t>(std::abs(std::int64_t{p.x - a.x}) + std::abs(std::int64_t{p.y - a.y}));
            cuts_.push_back({static_cast<std::uint64_t>(edge) << 32 | along, p});
        }
    }

    void lead_through(GridPoint p, int first, int last) {
        const GridPoint a = at(first), b = at(last);
        if (!within(p.x, a.x, b.x) || !within(p.y, a.y, b.y)) return;
        if (last - first == 1) {
            if (passes(a, b, p, side(a, b, p))) lead_through(p, first);
            return;
        }
        const int middle = (first + last) / 2;
        lead_through(p, first, middle);
        lead_through(p, middle, last);
    }

    GridLines cut() {
        std::sort(cuts_.begin(), cuts_.end(), [](const Cut& a, const Cut& b) { return a.order < b.order; });
        GridLines result;
        result.corners.reserve(lines_.corners.size() + lines_.stretches.size() + cuts_.size());
        result.stretches.reserve(lines_.stretches.size() + cuts_.size());
        auto cut = cuts_.begin();
        for (const GridStretch& stretch : lines_.stretches) {
            int first = static_cast<int>(result.corners.size());
            const auto add = [&](GridPoint p, int edge, bool hot) {
                result.corners.push_back({p, edge});
                const int last = static_cast<int>(result.corners.size()) - 1;
                if (!hot || last == first) return;
                result.stretches.push_back({first, last, stretch.shape});
                first = last;
            };
            add(at(stretch.first), lines_.corners[stretch.first].edge, true);
            for (int i = stretch.first; i != stretch.last; ++i) {
                for (; cut != cuts_.end() && cut->order >> 32 == static_cast<std::uint64_t>(i); ++cut)
                    if (cut->at != result.corners.back().at) add(cut->at, lines_.corners[i].edge, true);
                add(at(i + 1), lines_.corners[i + 1].edge, hot_[i + 1]);
            }
        }
        return result;
    }

    const GridLines lines_;
    const GridRows rows_;
    std::vector<char> hot_;  // corners that something else passes
    std::vector<GridPoint> crossings_;
    std::vector<Cut> cuts_;
};

}  // namespace

GridLines snap_together(std::span<const GridPoint> points, std::span<const GridOutline> outlines) {
    GridLines lines = split_at_turns(points, outlines);
    if (lines.stretches.empty()) return lines;
    return Snapping(std::move(lines)).run();
}
