#include "geometry/overlay.h"

#include <bit>
#include <utility>

#include "geometry/grid_rows.h"

// Snapped stretches are the lines of a map. Each has two sides: side 2s runs along stretch s, side 2s + 1 runs back,
// and both have their face on the left. A walk from face to face keeps count of the outlines around the place it is at.

int Cover::top(std::size_t limit) const {
    std::size_t i = std::min(words_.size(), limit / 64 + 1);
    while (i-- != 0) {
        const std::uint64_t below_limit = limit / 64 == i ? (std::uint64_t{1} << limit % 64) - 1 : ~std::uint64_t{0};
        if (const std::uint64_t word = words_[i] & below_limit; word != 0)
            return static_cast<int>(i * 64) + static_cast<int>(std::bit_width(word)) - 1;
    }
    return no_shape;
}

bool Cover::operator<(const Cover& other) const {
    for (std::size_t i = 0; i != words_.size(); ++i)
        if (const std::uint64_t apart = words_[i] ^ other.words_[i]; apart != 0) return words_[i] & apart & -apart;
    return false;
}

namespace {

constexpr int none = -1;

class Map {
public:
    Map(const GridLines& lines, std::span<const FillRule> rules)
        : corners_(lines.corners), stretches_(lines.stretches), rules_(rules) {
        sort_around_junctions();
        trace_loops();
        place_islands();
    }

    std::vector<GridRegion> regions(const std::function<int(const Cover&)>& label) {
        label_faces(label);
        find_borders();
        return trace_regions();
    }

private:
    struct Side {
        int junction = none;   // where it starts
        int clockwise = none;  // the next side around that junction
        int loop = none;
        // Several stretches can be the same edge. The first one stands for all, and its forward side leads to the
        // others' sides that run the same way.
        int same = none;
    };
    // Sides that follow each other: the outline of a face, or an island as its surroundings see it.
    struct Loop {
        int side = none;
        int face = none;         // the loop around the face that it bounds
        int next_island = none;  // in the same face
        int label = none;        // of a face
        int region = none;       // leads to the face that stands for its region
    };
    static constexpr int outside = 0;  // the face around everything: a loop without sides
    struct Edge {
        GridPoint low, high;
    };

    bool stands_for_edge(int stretch) const { return sides_[2 * stretch].clockwise != none; }
    GridPoint start(int side) const {
        const GridStretch& stretch = stretches_[side / 2];
        return corners_[side & 1 ? stretch.last : stretch.first].at;
    }
    GridPoint direction(int side) const {
        const GridStretch& stretch = stretches_[side / 2];
        const GridPoint from = start(side), to = corners_[side & 1 ? stretch.last - 1 : stretch.first + 1].at;
        return {to.x - from.x, to.y - from.y};
    }
    // Around a face, the next side is the first one clockwise from where we came.
    int next(int side) const { return sides_[side ^ 1].clockwise; }
    int face(int side) const { return loops_[sides_[side].loop].face; }
    // Twice the area between a side and the origin. Sums may overflow on the way, but come out right for a whole loop.
    std::uint64_t area(int side) const { return side & 1 ? -areas_[side / 2] : areas_[side / 2]; }

    void sort_around_junctions();
    void trace_loops();
    void place_islands();
    int loop_left_of(const GridRows& rows, GridPoint p) const;
    void cross(int over, std::vector<int>& windings, Cover& cover) const;
    void label_faces(const std::function<int(const Cover&)>& label);
    int region(int face);
    void find_borders();
    std::vector<GridRegion> trace_regions();
    GridRing ring(std::span<const int> sides) const;

    const std::vector<GridCorner>& corners_;
    const std::vector<GridStretch>& stretches_;
    const std::span<const FillRule> rules_;
    std::vector<Side> sides_;
    std::vector<Loop> loops_;
    std::vector<int> islands_;
    std::vector<std::uint64_t> areas_;  // of forward sides
    std::vector<char> borders_;         // stretches between two regions
    int junction_count_ = 0;
};

void Map::sort_around_junctions() {
    struct Start {
        std::uint64_t place;
        int side;
    };
    const auto turns_before = [&](const Start& a, const Start& b) {  // counter-clockwise, from the right
        const GridPoint p = direction(a.side), q = direction(b.side);
        const auto points_down = [](GridPoint d) { return d.y < 0 || (d.y == 0 && d.x < 0); };
        if (points_down(p) != points_down(q)) return points_down(q);
        const std::int64_t turn = side({}, p, q);
        return turn != 0 ? turn > 0 : a.side < b.side;
    };
    sides_.resize(2 * stretches_.size());
    std::vector<Start> starts(sides_.size());
    for (int side = 0; side != static_cast<int>(starts.size()); ++side) {
        const GridPoint p = start(side);
        const auto key = [](int x) { return static_cast<std::uint64_t>(x + largest_grid_coordinate); };
        starts[side] = {key(p.x) << 32 | key(p.y), side};
    }
    std::sort(starts.begin(), starts.end(), [](const Start& a, const Start& b) { return a.place < b.place; });

    for (auto start = starts.begin(); start != starts.end(); ++junction_count_) {
        const auto end = std::find_if(start, starts.end(), [&](const Start& s) { return s.place != start->place; });
        std::sort(start, end, turns_before);
        const int first = start->side;
        int before = none;
        for (; start != end; ++start) {
            Side& side = sides_[start->side];
            side.junction = junction_count_;
            if (before == none || direction(before) != direction(start->side)) {
                side.clockwise = std::exchange(before, start->side);
            } else if (before % 2 == 0) {
                side.same = std::exchange(sides_[before].same, start->side);
            }
        }
        sides_[first].clockwise = before;
    }
}

void Map::trace_loops() {
    areas_.resize(stretches_.size());
    for (std::size_t i = 0; i != stretches_.size(); ++i)
        for (int k = stretches_[i].first; k != stretches_[i].last; ++k)
            areas_[i] += static_cast<std::uint64_t>(side({}, corners_[k].at, corners_[k + 1].at));

    loops_.push_back({.face = outside});
    for (int first = 0; first != static_cast<int>(sides_.size()); ++first) {
        if (!stands_for_edge(first / 2) || sides_[first].loop != none) continue;
        const int loop = static_cast<int>(loops_.size());
        std::uint64_t doubled_area = 0;
        int side = first;
        do {
            sides_[side].loop = loop;
            doubled_area += area(side);
            side = next(side);
        } while (side != first);
        const bool is_island = static_cast<std::int64_t>(doubled_area) <= 0;
        loops_.push_back({.side = first, .face = is_island ? none : loop});
        if (is_island) islands_.push_back(loop);
    }
}

// The edge next to an island's leftmost point tells which face it lies in.
void Map::place_islands() {
    if (islands_.size() == 1) {
        loops_[islands_[0]].face = outside;
        loops_[outside].next_island = islands_[0];
        return;
    }
    std::vector<std::pair<GridPoint, int>> leftmost;
    for (const int island : islands_) {
        const int first = loops_[island].side;
        GridPoint left = start(first);
        for (int side = next(first); side != first; side = next(side)) left = std::min(left, start(side));
        leftmost.emplace_back(left, island);
    }
    std::sort(leftmost.begin(), leftmost.end());
    const GridRows rows(corners_, stretches_);
    for (const auto& [point, island] : leftmost) {
        const int face = loops_[loop_left_of(rows, point)].face;
        loops_[island].face = face;
        loops_[island].next_island = std::exchange(loops_[face].next_island, island);
    }
}

// The loop that a way to the left, a hair above the point, meets first.
int Map::loop_left_of(const GridRows& rows, GridPoint p) const {
    // Edges do not cross, so the upper one of two low ends tells which edge lies further right.
    const auto lies_right = [](const Edge& a, const Edge& b) {
        const bool a_starts_higher = a.low.y >= b.low.y;
        const auto& [from, to] = a_starts_higher ? b : a;
        const auto& [low, high] = a_starts_higher ? a : b;
        const std::int64_t turn = side(from, to, low);
        return ((turn != 0 ? turn : side(from, to, high)) < 0) == a_starts_higher;
    };
    Edge nearest;
    int loop = outside;
    rows.for_each_left_of(p, -2 * largest_grid_coordinate, [&](const GridRows::Part& part, int limit) {
        const bool rising = corners_[part.last].at.y > corners_[part.first].at.y;
        const auto begin = corners_.begin() + part.first, end = corners_.begin() + part.last + 1;
        const auto to =
            std::partition_point(begin, end, [&](const GridCorner& corner) { return (corner.at.y <= p.y) == rising; });
        if (to == begin || to == end || !stands_for_edge(part.stretch)) return limit;
        const Edge edge = rising ? Edge{to[-1].at, to->at} : Edge{to->at, to[-1].at};
        const auto& [low, high] = edge;
        if (side(low, high, p) >= 0 || (loop != outside && !lies_right(edge, nearest))) return limit;
        nearest = edge;
        loop = sides_[2 * part.stretch + (rising ? 1 : 0)].loop;
        const double way = static_cast<double>(p.y - low.y) / (high.y - low.y);
        return static_cast<int>(low.x + (high.x - low.x) * way) - 1;
    });
    return loop;
}

// Goes from the face of a side to the one behind it.
void Map::cross(int over, std::vector<int>& windings, Cover& cover) const {
    for (int side = over & ~1; side != none; side = sides_[side].same) {
        const int shape = stretches_[side / 2].shape;
        if (shape == no_shape) continue;
        int& winding = windings[shape];
        winding += (side ^ over) & 1 ? 1 : -1;
        const bool is_covered = rules_[shape] == FillRule::non_zero ? winding != 0 : winding & 1;
        if (is_covered != cover.has(shape)) cover.flip(shape);
    }
}

void Map::label_faces(const std::function<int(const Cover&)>& label) {
    std::vector<int> windings(rules_.size());
    Cover cover(rules_.size());
    struct Visit {
        int came_over;   // the side that led into the face
        int loop, side;  // where the walk around it goes on
    };
    std::vector<Visit> visits;
    const auto enter = [&](int face, int over) {
        loops_[face].label = cover.count() != 0 ? label(cover) : 0;
        visits.push_back({over, face, loops_[face].side});
    };
    enter(outside, none);
    while (!visits.empty()) {
        Visit& visit = visits.back();
        if (visit.side != none) {
            const int over = visit.side;
            visit.side = next(over) != loops_[visit.loop].side ? next(over) : none;
            if (const int behind = face(over ^ 1); loops_[behind].label == none) {
                cross(over, windings, cover);
                enter(behind, over);
            }
        } else if (const int island = loops_[visit.loop].next_island; island != none) {
            visit.loop = island;
            visit.side = loops_[island].side;
        } else {
            if (visit.came_over != none) cross(visit.came_over ^ 1, windings, cover);
            visits.pop_back();
        }
    }
}

// The face that stands for all of its region.
int Map::region(int face) {
    while (loops_[face].region != none) {
        int& up = loops_[face].region;
        if (loops_[up].region != none) up = loops_[up].region;  // a shorter way for the next time
        face = up;
    }
    return face;
}

void Map::find_borders() {
    borders_.resize(stretches_.size());
    std::vector<int> partings;  // open lines inside a region
    for (int i = 0; i != static_cast<int>(stretches_.size()); ++i) {
        if (!stands_for_edge(i)) continue;
        const int left = region(face(2 * i)), right = region(face(2 * i + 1));
        bool is_open = false;
        for (int side = 2 * i; side != none; side = sides_[side].same)
            is_open |= stretches_[side / 2].shape == no_shape;
        if (loops_[left].label != loops_[right].label) {
            borders_[i] = true;
        } else if (is_open) {
            partings.push_back(i);
        } else if (left != right) {
            loops_[left].region = right;
        }
    }
    for (const int i : partings) borders_[i] = region(face(2 * i)) != region(face(2 * i + 1));
}

std::vector<GridRegion> Map::trace_regions() {
    std::vector<GridRegion> regions;
    std::vector<int> index(loops_.size(), none);  // of a region, by the face that stands for it
    const auto add_ring = [&](std::span<const int> sides) {
        const int around = region(face(sides.front()));
        if (index[around] == none) {
            index[around] = static_cast<int>(regions.size());
            regions.push_back({loops_[around].label, {}});
        }
        auto& rings = regions[index[around]].rings;
        std::uint64_t doubled_area = 0;
        for (const int side : sides) doubled_area += area(side);
        rings.push_back(ring(sides));
        if (static_cast<std::int64_t>(doubled_area) > 0) std::swap(rings.front(), rings.back());
    };

    std::vector<char> done(sides_.size());
    std::vector<int> way, place(junction_count_, none);  // where a junction stands on the way
    const auto cut_way = [&](int from) {
        add_ring(std::span(way).subspan(from));
        for (std::size_t i = from; i != way.size(); ++i) place[sides_[way[i]].junction] = none;
        way.resize(from);
    };
    for (int first = 0; first != static_cast<int>(sides_.size()); ++first) {
        if (!borders_[first / 2] || done[first] || loops_[face(first)].label == 0) continue;
        int side = first;
        do {
            done[side] = true;
            // A way that touches itself falls apart into simple rings.
            int& here = place[sides_[side].junction];
            if (here != none) cut_way(here);
            here = static_cast<int>(way.size());
            way.push_back(side);
            side = next(side);
            while (!borders_[side / 2]) side = sides_[side].clockwise;
        } while (side != first);
        cut_way(0);
    }
    return regions;
}

GridRing Map::ring(std::span<const int> sides) const {
    std::size_t count = 0;
    for (const int side : sides) count += stretches_[side / 2].last - stretches_[side / 2].first;
    GridRing ring;
    ring.reserve(count);
    for (const int side : sides) {
        const auto& [first, last, shape] = stretches_[side / 2];
        if (side & 1) {
            for (int i = last; i != first; --i) ring.push_back({corners_[i].at, corners_[i - 1].edge});
        } else {
            ring.insert(ring.end(), corners_.begin() + first, corners_.begin() + last);
        }
    }
    return ring;
}

}  // namespace

std::optional<std::vector<GridRegion>> overlay(
    std::span<const GridPoint> points, std::span<const GridOutline> outlines, std::span<const FillRule> rules,
    const std::function<int(const Cover&)>& label, std::int64_t& work) {
    const std::optional<GridLines> lines = snap_together(points, outlines, work);
    if (!lines) return std::nullopt;
    if (lines->stretches.empty()) return std::vector<GridRegion>();
    return Map(*lines, rules).regions(label);
}
