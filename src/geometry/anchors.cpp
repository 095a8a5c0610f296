/*
 * Turns paths into anchors with optional handles, edits them in that form and writes them back.
 * segment_count and segment_at define how anchors pair up into segments, and the other functions
 * build on them, so segment indexes agree between them. Handles are absolute points; a segment
 * with neither handle is a line. Inserting or erasing an anchor shifts the indexes after it, so
 * edits of several anchors run from the last to the first.
 */
#include "geometry/anchors.h"

#include <algorithm>

#include "geometry/fit.h"

std::vector<AnchorPath> anchors_from_path(std::span<const PathElement> path) {
    std::vector<AnchorPath> result;
    for (const auto subpath : split_subpaths(path)) {
        AnchorPath& to = result.emplace_back();
        std::vector<Anchor>& anchors = to.anchors;
        const auto add_curve = [&](Point control1, Point control2, Point end) {
            if (!anchors.empty()) anchors.back().out = control1;
            anchors.push_back({control2, {}, end});
        };
        for (const PathElement& element : subpath) {
            const Point* p = element.points;
            switch (element.verb) {
                case Verb::move:
                case Verb::line: anchors.push_back({{}, {}, p[0]}); break;
                case Verb::quad: {
                    const Point from = anchors.empty() ? p[0] : anchors.back().point;
                    // The same curve as a cubic, with both controls two thirds of the way to the
                    // quadratic one: (0,0), (3,6), (6,0) gives (2,4) and (4,4).
                    add_curve(lerp(from, p[0], 2.0 / 3), lerp(p[1], p[0], 2.0 / 3), p[1]);
                    break;
                }
                case Verb::cubic: add_curve(p[0], p[1], p[2]); break;
                case Verb::close: to.closed = true; break;
            }
        }
        if (anchors.empty()) {
            result.pop_back();
        } else if (to.closed && anchors.size() > 1 && distance(anchors.back().point, anchors.front().point) < 1e-9) {
            // The last anchor repeats the first, so its incoming handle moves there before it
            // goes. Kept, it would add a closing segment of almost no length.
            anchors.front().in = anchors.back().in;
            anchors.pop_back();
        }
    }
    return result;
}

std::size_t segment_count(const AnchorPath& path) {
    const std::vector<Anchor>& anchors = path.anchors;
    // A loop leads from its only anchor back to it, by way of the handles.
    const bool has_way = anchors.size() > 1 || (anchors.size() == 1 && (anchors[0].in || anchors[0].out));
    // Three anchors give 2 segments when open and 3 when closed. has_way is false without anchors,
    // which keeps the unsigned subtraction from wrapping.
    return has_way ? anchors.size() - (path.closed ? 0 : 1) : 0;
}

Segment segment_at(const AnchorPath& path, std::size_t index) {
    // The index must be below segment_count. The modulo leads the closing segment back to the
    // first anchor.
    const Anchor &from = path.anchors[index], &to = path.anchors[(index + 1) % path.anchors.size()];
    if (!from.out && !to.in) return line(from.point, to.point);
    return cubic(from.point, from.out.value_or(from.point), to.in.value_or(to.point), to.point);
}

Path path_from_anchors(std::span<const AnchorPath> subpaths) {
    Path path;
    for (const AnchorPath& subpath : subpaths) {
        if (subpath.anchors.empty()) continue;
        path.push_back(move_to(subpath.anchors.front().point));
        for (std::size_t i = 0; i != segment_count(subpath); ++i) {
            const Segment segment = segment_at(subpath, i);
            // True just for the segment back to the first anchor, as an open path has one segment
            // fewer. A closed triangle becomes move, line, line, close; an unmarked one becomes a
            // move and three lines.
            const bool closes = i + 1 == subpath.anchors.size();
            // The close element draws a straight line back by itself.
            if (!closes || !segment.is_line() || subpath.unmarked) path.push_back(element_of(segment));
        }
        if (subpath.closed && !subpath.unmarked) path.push_back(close_path());
    }
    return path;
}

AnchorPath reversed(AnchorPath path) {
    std::ranges::reverse(path.anchors);
    for (Anchor& anchor : path.anchors) std::swap(anchor.in, anchor.out);
    return path;
}

void transform(AnchorPath& path, const Transform& by) {
    for (Anchor& anchor : path.anchors) {
        anchor.point = by * anchor.point;
        if (anchor.in) anchor.in = by * *anchor.in;
        if (anchor.out) anchor.out = by * *anchor.out;
    }
}

std::optional<std::size_t> split_segment(AnchorPath& path, std::size_t segment, double t) {
    if (segment >= segment_count(path)) return std::nullopt;
    t = std::clamp(t, 0.0, 1.0);
    const Segment whole = segment_at(path, segment);
    Anchor added;
    if (whole.is_line()) {
        added.point = lerp(whole.start(), whole.end(), t);
    } else {
        const Point* p = whole.points;
        // De Casteljau's construction. In one dimension, points 0, 2, 4, 6 with t = 0.5 give first
        // 1, middle 3 and last 5, then in 2, out 4 and the new anchor at 3. whole is a separate
        // value, so writing the handles does not disturb it.
        const Point first = lerp(p[0], p[1], t), middle = lerp(p[1], p[2], t), last = lerp(p[2], p[3], t);
        const Point in = lerp(first, middle, t), out = lerp(middle, last, t);
        path.anchors[segment].out = first;
        path.anchors[(segment + 1) % path.anchors.size()].in = last;
        added = {in, out, lerp(in, out, t)};
    }
    path.anchors.insert(path.anchors.begin() + segment + 1, added);
    return segment + 1;
}

void add_midpoint_anchors(AnchorPath& path) {
    for (std::size_t i = segment_count(path); i != 0; --i) split_segment(path, i - 1, 0.5);
}

// ---- Edits

namespace {

void remove_anchor(AnchorPath& path, std::size_t index) {
    std::vector<Anchor>& anchors = path.anchors;
    const std::size_t count = anchors.size();
    const bool at_end = !path.closed && (index == 0 || index + 1 == count);
    if (!at_end) {
        // Needs more than two anchors, so that the two neighbours differ; remove_anchors checks
        // this before the call.
        const std::size_t before = (index + count - 1) % count;
        const Segment around[] = {segment_at(path, before), segment_at(path, index)};
        Anchor &previous = anchors[before], &next = anchors[(index + 1) % count];
        if (around[0].is_line() && around[1].is_line()) {
            previous.out.reset();
            next.in.reset();
        } else {
            // The tolerance grows with the gap: neighbours 50 apart give 5.0001, and the small
            // term keeps it above zero when they coincide. If no fit is found, a straight cubic
            // takes its place.
            const double accuracy = 0.1 * distance(previous.point, next.point) + 1e-4;
            const Segment joined = fit_cubic(around, accuracy).value_or(as_cubic(line(previous.point, next.point)));
            previous.out = joined.points[1];
            next.in = joined.points[2];
        }
    }
    anchors.erase(anchors.begin() + index);
    if (at_end) {
        // No segment leads into the first anchor of an open path or out of its last, so these
        // handles go.
        anchors.front().in.reset();
        anchors.back().out.reset();
    }
}

}  // namespace

void remove_anchors(std::vector<AnchorPath>& subpaths, std::vector<AnchorRef> anchors) {
    std::ranges::sort(anchors, std::greater{});  // from the last, so that the others keep their places
    // A repeated reference would otherwise remove the anchor that moved into the freed place.
    anchors.erase(std::unique(anchors.begin(), anchors.end()), anchors.end());
    for (const AnchorRef& ref : anchors) {
        if (ref.subpath >= subpaths.size()) continue;
        AnchorPath& subpath = subpaths[ref.subpath];
        // Tested anew before each removal: when all three anchors of a subpath are chosen, the one
        // at index 2 goes and the other two stay.
        if (subpath.anchors.size() > 2 && ref.anchor < subpath.anchors.size()) remove_anchor(subpath, ref.anchor);
    }
}

std::optional<NearestSegment> nearest_segment_point(std::span<const PathElement> path, Point to) {
    std::optional<NearestSegment> best;
    const std::vector<AnchorPath> subpaths = anchors_from_path(path);
    for (std::size_t i = 0; i != subpaths.size(); ++i) {
        for (std::size_t k = 0; k != segment_count(subpaths[i]); ++k) {
            const Segment segment = segment_at(subpaths[i], k);
            const NearestPoint near = nearest_point(segment, to, 1e-6);
            const double distance = std::sqrt(near.distance_squared);
            // Strictly nearer, so the first segment wins a tie. The indexes count in the form that
            // anchors_from_path gives, so they suit split_segment on that form.
            if (!best || distance < best->distance) best = {point_at(segment, near.t), i, k, near.t, distance};
        }
    }
    return best;
}
