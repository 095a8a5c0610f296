/*
 * Combines shapes by the areas they cover. paths_to_contours lays the outlines on a grid, overlay
 * parts the plane along them and asks a callback to label each place from the set of shapes that
 * cover it, and CurveRestoration turns the rings of the regions back into paths. The operations
 * differ mainly in that label: 0 leaves a place out, and neighbouring places with the same label
 * join. Where pieces are made, the label less 1 is the shape that owns them.
 */
#include "geometry/combine.h"

#include <cassert>
#include <map>
#include <set>
#include <tuple>

#include "geometry/combine_work.h"
#include "geometry/contours.h"

namespace {

std::span<const FilledPath> usable(std::span<const FilledPath> shapes) {
    return shapes.first(std::min(shapes.size(), most_split_shapes));
}

// Each call starts with a full allowance of work. When overlay gives up, the result is empty, just
// as for shapes without area.
std::vector<GridRegion> find_regions(const ContourSet& contours, const std::function<int(const Cover&)>& label) {
    CombineWork work;
    return overlay(contours.points, contours.outlines, contours.rules, label, work.left)
        .value_or(std::vector<GridRegion>());
}

template <class Key>
void sort_regions(std::vector<GridRegion>& regions, Key key) {
    std::stable_sort(regions.begin(), regions.end(), [&](const GridRegion& a, const GridRegion& b) {
        return key(a.label) < key(b.label);
    });
}

// Regions that become pieces are labelled with their shape, counted from 1.
std::vector<Piece> emit_pieces(const ContourSet& contours, std::span<const GridRegion> regions) {
    CurveRestoration restoration(contours);
    std::vector<Piece> pieces;
    // Label 3 gives source 2. A label of 0 would wrap around to a huge index, so it must not get
    // this far.
    for (const GridRegion& region : regions)
        if (has_area(region, contours))
            pieces.push_back({restoration.contours_to_paths(region.rings), static_cast<std::size_t>(region.label - 1)});
    return pieces;
}

constexpr std::size_t most_seen_through = 100'000;

// Gives each distinct set of covering shapes its own label, so areas stay apart even under the
// same topmost shape. Only afterwards are these labels replaced by those of the owners.
std::vector<GridRegion> divide_faces(const ContourSet& contours, const LowestHidden& lowest_hidden = {}) {
    std::map<Cover, int> labels;
    std::vector<GridRegion> faces = find_regions(contours, [&](const Cover& cover) {
        // The size is read before the insertion, so the first set gets 1 and 0 stays free for what
        // is left out. A known set keeps its number.
        return labels.try_emplace(cover, static_cast<int>(labels.size()) + 1).first->second;
    });
    std::vector<int> rank(labels.size() + 1);
    std::vector<const Cover*> covers(labels.size() + 1);
    int count = 0;
    // Labels follow the order in which overlay met the sets; the rank replaces that by the order
    // of the sets themselves. The pointers hold because the map no longer changes.
    for (const auto& [cover, label] : labels) {
        rank[label] = count++;
        covers[label] = &cover;
    }
    sort_regions(faces, [&](int label) { return rank[label]; });
    std::vector<GridRegion> owned;
    for (const GridRegion& face : faces) {
        // Each of many sheets of glass on each other would come apart in as many faces as all of them.
        if (owned.size() > faces.size() + most_seen_through) return {};
        const Cover& cover = *covers[face.label];
        for (int owner = cover.top(); owner != no_shape;) {
            owned.push_back({owner + 1, face.rings});
            const auto shape = static_cast<std::size_t>(owner);
            // Goes on to the topmost shape below the bound. If lowest_hidden returns the shape
            // itself, a place under shapes 0 and 1 goes to 1 and then to 0. The minimum makes each
            // owner lower than the last, so the loop ends whatever the callback returns.
            owner = lowest_hidden ? cover.top(std::min(lowest_hidden(shape), shape)) : no_shape;
        }
    }
    return owned;
}

// Of very many shapes, those that join lose what lies within them before they meet all others.
std::optional<Path> combine_in_parts(CombineOp op, std::span<const FilledPath> shapes, std::size_t size,
                                     CombineWork& work, Edges edges) {
    // The subtractions keep one shape apart and unite the others in groups; the other operations
    // may be applied to groups first and then to their results. With a size of 500, minus_front
    // turns 1201 shapes into the front one and groups of 500, 500 and 200. The last call splits
    // again if there are still too many parts, and all of them draw on the same work.
    const bool cuts_first = op == CombineOp::minus_front, cuts_last = op == CombineOp::minus_back;
    std::vector<FilledPath> parts;
    if (cuts_first) parts.push_back(shapes.front());
    for (auto rest = shapes.subspan(cuts_first, shapes.size() - cuts_first - cuts_last); !rest.empty();) {
        const std::size_t count = std::min(rest.size(), size);
        auto part = try_boolean_paths(cuts_first || cuts_last ? CombineOp::unite : op, rest.first(count), work, edges);
        if (!part) return std::nullopt;
        parts.push_back({std::move(*part)});
        rest = rest.subspan(count);
    }
    if (cuts_last) parts.push_back(shapes.back());
    return try_boolean_paths(op, parts, work, edges);
}

}  // namespace

std::optional<Path> try_boolean_paths(CombineOp op, std::span<const FilledPath> shapes) {
    CombineWork work;
    return try_boolean_paths(op, shapes, work);
}

std::optional<Path> try_boolean_paths(
    CombineOp op, std::span<const FilledPath> shapes, CombineWork& work, Edges edges) {
    assert(op <= CombineOp::exclude);
    constexpr std::size_t most_at_once = 500;
    if (shapes.size() > most_at_once) return combine_in_parts(op, shapes, most_at_once, work, edges);
    const ContourSet contours = paths_to_contours(shapes, {}, edges);
    // The count includes shapes that turn out empty, so intersect finds nothing if there is one.
    // For the subtractions, a count of 1 means that the kept shape lies there alone.
    const auto is_inside = [&, count = static_cast<int>(shapes.size())](const Cover& cover) {
        switch (op) {
            case CombineOp::unite: return true;
            case CombineOp::minus_front: return cover.count() == 1 && cover.has(0);
            case CombineOp::minus_back: return cover.count() == 1 && cover.has(shapes.size() - 1);
            case CombineOp::intersect: return cover.count() == count;
            default: return cover.count() % 2 == 1;
        }
    };
    const auto regions = overlay(contours.points, contours.outlines, contours.rules, is_inside, work.left);
    if (!regions) return std::nullopt;
    CurveRestoration restoration(contours);
    Path result;
    for (const GridRegion& region : *regions) {
        const Path path = restoration.contours_to_paths(region.rings);
        result.insert(result.end(), path.begin(), path.end());
    }
    return result;
}

Path boolean_paths(CombineOp op, std::span<const FilledPath> shapes) {
    return try_boolean_paths(op, shapes).value_or(Path());
}

std::vector<Piece> divide_paths(std::span<const FilledPath> shapes, std::span<const PathElement> lines,
                                const LowestHidden& lowest_hidden) {
    const ContourSet contours = paths_to_contours(usable(shapes), lines);
    return emit_pieces(contours, divide_faces(contours, lowest_hidden));
}

std::vector<Piece> trim_paths(std::span<const FilledPath> shapes) {
    const ContourSet contours = paths_to_contours(usable(shapes));
    std::vector<GridRegion> visible = find_regions(contours, [](const Cover& cover) { return cover.top() + 1; });
    sort_regions(visible, [](int label) { return label; });
    return emit_pieces(contours, visible);
}

std::vector<Piece> merge_paths(std::span<const FilledPath> shapes, std::span<const std::uint64_t> keys) {
    shapes = usable(shapes.first(std::min(shapes.size(), keys.size())));
    std::map<std::uint64_t, int> topmost;  // shape of each key
    // Later shapes overwrite earlier ones, so each key ends up with its highest shape. With keys
    // 7, 9, 7, shapes 0 and 2 both get label 3 and shape 1 gets 2, and the sort by the negative
    // label puts the highest first.
    for (std::size_t i = 0; i != shapes.size(); ++i) topmost[keys[i]] = static_cast<int>(i);
    const ContourSet contours = paths_to_contours(shapes);
    std::vector<GridRegion> merged =
        find_regions(contours, [&](const Cover& cover) { return topmost[keys[cover.top()]] + 1; });
    sort_regions(merged, [](int label) { return -label; });
    return emit_pieces(contours, merged);
}

std::vector<Piece> crop_paths(std::span<const FilledPath> shapes) {
    shapes = usable(shapes);
    if (shapes.empty()) return {};
    const ContourSet contours = paths_to_contours(shapes);
    const std::size_t frame = shapes.size() - 1;
    // The frame covers every place that counts, so the owner is sought below it.
    std::vector<GridRegion> visible =
        find_regions(contours, [&](const Cover& cover) { return cover.has(frame) ? cover.top(frame) + 1 : 0; });
    sort_regions(visible, [](int label) { return label; });
    return emit_pieces(contours, visible);
}

std::vector<Piece> outline_paths(std::span<const FilledPath> shapes) {
    const ContourSet contours = paths_to_contours(usable(shapes));
    const std::vector<GridRegion> faces = divide_faces(contours);
    CurveRestoration restoration(contours);
    // Two faces share an edge, so each must end where the other's neighbours do.
    for (const GridRegion& face : faces)
        for (const GridRing& ring : face.rings) restoration.contour_to_runs(ring);
    std::set<std::tuple<int, GridPoint, GridPoint>> done;
    std::vector<Piece> pieces;
    for (const GridRegion& face : faces)
        for (const GridRing& ring : face.rings)
            for (const Run& run : restoration.contour_to_runs(ring, true)) {
                // The neighbouring face runs along this edge the other way, so the ends are put in
                // order before they are compared.
                const auto [low, high] = std::minmax(run.from, run.to);
                if (!done.emplace(run.segment, low, high).second) continue;
                pieces.push_back({{move_to(run.start), element_of(restoration.source_curve_piece(run))},
                                  static_cast<std::size_t>(contours.segments[run.segment].shape)});
            }
    return pieces;
}

std::vector<Path> cut_path(const FilledPath& shape, std::span<const PathElement> line) {
    const ContourSet contours = paths_to_contours({&shape, 1}, line);
    CurveRestoration restoration(contours);
    std::vector<Path> parts;
    // One label for everything would join it all, but overlay keeps areas apart where an open line
    // lies between them.
    for (const GridRegion& region : find_regions(contours, [](const Cover&) { return 1; }))
        if (has_area(region, contours)) parts.push_back(restoration.contours_to_paths(region.rings));
    return parts;
}
