#include "geometry/grid_snap.h"

#include <bit>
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

bool within(int value, int a, int b, int margin = 0) {
    return a < b ? value >= a - margin && value <= b + margin : value >= b - margin && value <= a + margin;
}
bool boxes_touch(GridPoint a, GridPoint b, GridPoint c, GridPoint d) {
    const auto [ax0, ax1] = std::minmax(a.x, b.x);
    const auto [ay0, ay1] = std::minmax(a.y, b.y);
    const auto [cx0, cx1] = std::minmax(c.x, d.x);
    const auto [cy0, cy1] = std::minmax(c.y, d.y);
    return ax0 <= cx1 && cx0 <= ax1 && ay0 <= cy1 && cy0 <= ay1;
}

class Snapping {
public:
    Snapping(GridLines lines, std::int64_t& budget)
        : lines_(std::move(lines)), hot_(lines_.corners.size()), budget_(budget) {
        find_equals();
    }

    std::optional<GridLines> run() {
        for (const GridStretch& stretch : lines_.stretches) hot_[stretch.first] = hot_[stretch.last] = true;
        const GridRows rows(lines_.corners, distinct_);
        for (std::size_t i = 0; i != rows.size(); ++i) {
            const GridRows::Row row = rows[i];
            for_each_pair(row, budget_, [&](const GridRows::Part& a, const GridRows::Part& b) {
                meet(row, a.first, a.last, b.first, b.last);
            });
        }
        if (budget_ >= 0) lead_neighbours();
        return budget_ >= 0 ? cut() : std::nullopt;
    }

private:
    // A place on an edge where another one touches, crosses or nearly touches it. At a hot one the edge is cut.
    struct Meeting {
        std::uint64_t place;  // the edge, then how far along it
        GridPoint at;
        int other;
        bool is_hot;
    };
    static constexpr int none = -1;
    // Comparing two edges costs 1. The whole is a few seconds' work, and less than a gigabyte.
    static constexpr std::int64_t cost_of_meeting = 400;

    GridPoint at(int corner) const { return lines_.corners[corner].at; }

    // Where many shapes share an outline, the first one stands for all.
    void find_equals() {
        const auto& [corners, stretches] = lines_;
        const auto equal = [&](const GridStretch& a, const GridStretch& b) {
            return std::equal(
                corners.begin() + a.first, corners.begin() + a.last + 1, corners.begin() + b.first,
                corners.begin() + b.last + 1, [](const GridCorner& c, const GridCorner& d) { return c.at == d.at; });
        };
        std::vector<int> table(std::bit_ceil(2 * stretches.size()), none);
        for (int i = 0; i != static_cast<int>(stretches.size()); ++i) {
            const GridStretch& stretch = stretches[i];
            std::uint64_t hash = 0;
            for (int k = stretch.first; k <= stretch.last; ++k)
                hash = (hash ^ static_cast<std::uint64_t>(at(k).x) ^ static_cast<std::uint64_t>(at(k).y) << 32) *
                       0x9E3779B97F4A7C15;
            std::size_t slot = hash >> 32;
            while (table[slot &= table.size() - 1] != none && !equal(stretches[table[slot]], stretch)) ++slot;
            if (table[slot] == none) {
                table[slot] = i;
                distinct_.push_back(stretch);
            }
            same_as_.push_back(table[slot]);
        }
    }

    // Finds where edges of two stretches meet in a row. Halves the stretches until their boxes lie apart.
    void meet(const GridRows::Row& row, int a, int a_end, int b, int b_end) {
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

    void meet_edges(const GridRows::Row& row, int s, int t) {
        const GridPoint a = at(s), b = at(s + 1), c = at(t), d = at(t + 1);
        const std::int64_t a_side = side(c, d, a), b_side = side(c, d, b), near = 2 * reach(t);
        if (std::min(a_side, b_side) > near || std::max(a_side, b_side) < -near) return;
        const std::int64_t c_side = side(a, b, c), d_side = side(a, b, d);
        const auto apart = [](std::int64_t x, std::int64_t y) { return (x > 0 && y < 0) || (x < 0 && y > 0); };
        const bool crosses = apart(a_side, b_side) && apart(c_side, d_side);
        if (crosses)
            if (const GridPoint p = crossing(a, b, a_side, b_side); row.has(p)) {
                cut_at(p, s, t);
                cut_at(p, t, s);
            }
        const auto touch = [&](int corner, std::int64_t corner_side, int edge, int other) {
            const GridPoint p = at(corner);
            if (p.y < row.y0 - 2 || p.y > row.y1 + 2 || !is_near(edge, p, corner_side)) return;
            if (passes(edge, p, corner_side)) {
                hot_[corner] = true;
                cut_at(p, edge, none);
            }
            if (crosses) return;
            add_meeting(p, edge, other, false);
            add_meeting(p, other, edge, false);
        };
        touch(s, a_side, t, s);
        touch(s + 1, b_side, t, s);
        touch(t, c_side, s, t);
        touch(t + 1, d_side, s, t);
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
            if (whole < 0) {
                whole = -whole;
                part = -part;
            }
            const __int128 doubled = 2 * part + whole;
            return from + static_cast<int>(doubled / (2 * whole)) - (doubled < 0 && doubled % (2 * whole) != 0);
        };
        return {part_of(a.x, b.x), part_of(a.y, b.y)};
    }

    // Whether an edge passes through the square around a point, of which the lower sides belong to it.
    bool passes(int edge, GridPoint p, std::int64_t p_side) const {
        const GridPoint a = at(edge), b = at(edge + 1);
        if (!within(p.x, a.x, b.x) || !within(p.y, a.y, b.y)) return false;
        const std::int64_t away = 2 * std::abs(p_side) - reach(edge);
        const bool rises_right = b.x > a.x;
        return away < 0 || (away == 0 && rises_right != (b.y > a.y) && (p_side > 0) == rises_right);
    }

    bool is_near(int edge, GridPoint p, std::int64_t p_side) const {
        const GridPoint a = at(edge), b = at(edge + 1);
        return std::abs(p_side) <= 2 * reach(edge) && within(p.x, a.x, b.x, 2) && within(p.y, a.y, b.y, 2);
    }

    std::int64_t reach(int edge) const {
        const GridPoint a = at(edge), b = at(edge + 1);
        return std::int64_t{std::abs(b.x - a.x)} + std::abs(b.y - a.y);
    }

    void add_meeting(GridPoint p, int edge, int other, bool is_hot) {
        const GridPoint a = at(edge);
        const std::int64_t along = std::int64_t{std::abs(p.x - a.x)} + std::abs(p.y - a.y);
        const std::uint64_t place = static_cast<std::uint64_t>(edge) << 32 | static_cast<std::uint64_t>(along);
        meetings_.push_back({place, p, other, is_hot});
        budget_ -= cost_of_meeting;
    }
    void cut_at(GridPoint p, int edge, int other) {
        if (p == at(edge)) hot_[edge] = true;
        if (p == at(edge + 1)) hot_[edge + 1] = true;
        add_meeting(p, edge, other, true);
    }

    // Where two edges come near each other, each may also pass the hot points that the other is led through.
    void lead_neighbours() {
        const auto is_before = [](const Meeting& a, const Meeting& b) { return a.place < b.place; };
        std::sort(meetings_.begin(), meetings_.end(), is_before);
        const std::size_t count = meetings_.size();
        std::vector<Meeting> crossings;  // on the present edge, each point once
        for (std::size_t first = 0, last = 0; first != count && budget_ >= 0; first = last) {
            const int edge = static_cast<int>(meetings_[first].place >> 32);
            crossings.clear();
            for (last = first; last != count && static_cast<int>(meetings_[last].place >> 32) == edge; ++last)
                if (const Meeting& m = meetings_[last];
                    m.is_hot && m.other != none && (crossings.empty() || crossings.back().at != m.at))
                    crossings.push_back(m);
            auto here = crossings.begin();
            for (std::size_t i = first; i != last; ++i) {
                const auto [place, p, other, is_hot] = meetings_[i];
                while (here != crossings.end() && here->place < place) ++here;
                if (other == none || crossings.empty()) continue;
                const std::uint64_t near = common_way(edge, other);
                const auto lead = [&](GridPoint q) {
                    if (q != p && passes(other, q, side(at(other), at(other + 1), q))) cut_at(q, other, none);
                };
                auto after = here, before = here;
                for (; after != crossings.end() && after->place - place <= near; ++after) lead(after->at);
                for (; before != crossings.begin() && place - before[-1].place <= near; --before) lead(before[-1].at);
                budget_ -= after - before;
            }
        }
        std::sort(meetings_.begin() + count, meetings_.end(), is_before);
        std::inplace_merge(meetings_.begin(), meetings_.begin() + count, meetings_.end(), is_before);
    }

    // How far from their meeting two edges can both pass the same points.
    std::uint64_t common_way(int s, int t) const {
        const GridPoint a = at(s), b = at(s + 1), c = at(t), d = at(t + 1);
        const double turn =
            std::abs(static_cast<double>(b.x - a.x) * (d.y - c.y) - static_cast<double>(b.y - a.y) * (d.x - c.x));
        const double way = 4.0 * static_cast<double>(reach(s)) * static_cast<double>(reach(t));
        return way < turn * 4e9 ? static_cast<std::uint64_t>(way / turn) + 8 : std::uint64_t{1} << 32;
    }

    std::optional<GridLines> cut() {
        GridLines result;
        result.corners.reserve(lines_.corners.size() + lines_.stretches.size() + meetings_.size());
        result.stretches.reserve(lines_.stretches.size() + meetings_.size());
        std::vector<int> starts;  // of what became of each stretch
        for (int i = 0; i != static_cast<int>(lines_.stretches.size()) && budget_ >= 0; ++i) {
            const GridStretch& stretch = lines_.stretches[i];
            starts.push_back(static_cast<int>(result.stretches.size()));
            if (const int same = same_as_[i]; same != i) {
                budget_ -= cost_of_meeting * (starts[same + 1] - starts[same]);
                for (int k = starts[same]; k != starts[same + 1]; ++k) {
                    const auto [first, last, shape] = result.stretches[k];
                    result.stretches.push_back({first, last, stretch.shape});
                }
                continue;
            }
            int first = static_cast<int>(result.corners.size());
            const auto add = [&](GridPoint p, int edge, bool is_hot) {
                result.corners.push_back({p, edge});
                const int last = static_cast<int>(result.corners.size()) - 1;
                if (!is_hot || last == first) return;
                result.stretches.push_back({first, last, stretch.shape});
                first = last;
            };
            add(at(stretch.first), lines_.corners[stretch.first].edge, true);
            const auto edge_of = [](const Meeting& meeting) { return static_cast<int>(meeting.place >> 32); };
            auto cut = std::lower_bound(
                meetings_.begin(), meetings_.end(), stretch.first,
                [&](const Meeting& meeting, int edge) { return edge_of(meeting) < edge; });
            for (int edge = stretch.first; edge != stretch.last; ++edge) {
                for (; cut != meetings_.end() && edge_of(*cut) == edge; ++cut)
                    if (cut->is_hot && cut->at != result.corners.back().at && cut->at != at(edge + 1))
                        add(cut->at, lines_.corners[edge].edge, true);
                add(at(edge + 1), lines_.corners[edge + 1].edge, hot_[edge + 1]);
            }
        }
        if (budget_ < 0) return std::nullopt;
        return result;
    }

    const GridLines lines_;
    std::vector<GridStretch> distinct_;
    std::vector<int> same_as_;  // for each stretch, the one that stands for it
    std::vector<char> hot_;     // corners that something else passes
    std::vector<Meeting> meetings_;
    std::int64_t& budget_;
};

}  // namespace

std::optional<GridLines> snap_together(
    std::span<const GridPoint> points, std::span<const GridOutline> outlines, std::int64_t& work) {
    GridLines lines = split_at_turns(points, outlines);
    if (lines.stretches.empty()) return lines;
    return Snapping(std::move(lines), work).run();
}
