#include "editor/tools/point_hits.h"

#include <algorithm>
#include <unordered_set>

#include "document/bounds.h"
#include "document/commands/transform.h"
#include "document/hits.h"
#include "editor/canvas/overlay.h"
#include "editor/canvas/picked.h"
#include "editor/preferences.h"

namespace {

constexpr double point_reach = 7, segment_reach = 5;  // pixels

// f(PointRef, const Anchor&) for each point on the page, until it gives true.
template <class F>
bool any_point(const Document& drawing, Id id, F f) {
    const Outline outline = page_outline(drawing, id);
    for (std::size_t subpath = 0; subpath != outline.size(); ++subpath)
        for (std::size_t point = 0; point != outline[subpath].anchors.size(); ++point)
            if (f(PointRef{id, subpath, point}, outline[subpath].anchors[point])) return true;
    return false;
}

}  // namespace

Outline page_outline(const Document& drawing, Id id) {
    return is_locked_or_hidden(drawing, id) ? Outline() : outline_on_page(drawing, id);
}

Anchor* anchor_at(Outline& outline, const PointRef& point) {
    const bool is_there = point.subpath < outline.size() && point.point < outline[point.subpath].anchors.size();
    return is_there ? &outline[point.subpath].anchors[point.point] : nullptr;
}

std::optional<Id> object_under(const Editor& editor, const Pointer& p, double pixels) {
    const auto hit = editor.objects().query_point(p.at, pixels / p.zoom);
    return hit ? std::optional(picked(editor, *hit)) : std::nullopt;
}

std::vector<Id> paths_in(const Editor& editor, const Rect& rect) {
    const Document& drawing = editor.shown()->drawing;
    const std::unordered_set<Id> selected(editor.selection().begin(), editor.selection().end());
    std::vector<Id> paths;
    for (const Hit& hit : editor.objects().query_rect(rect)) {
        const auto way = drawing.finder.way_to(drawing.layers, hit.node);
        const bool is_wanted =
            selected.empty() ||
            std::ranges::any_of(way, [&](const Finder::Step& step) { return selected.contains(step.node->id); });
        if (is_wanted && has_points(*way.back().node)) paths.push_back(hit.node);
    }
    return paths;
}

std::optional<PointHit> hit_point_or_handle(const Editor& editor, const Pointer& p) {
    std::optional<PointHit> hit;
    const auto near = [&](const std::optional<Point>& at) { return at && p.pixels(*at, p.at) <= point_reach; };
    const auto test = [&](const PointRef& point, const Anchor& anchor) {
        const bool shows_handles = editor.document()->selected_points.contains(point);
        if (shows_handles && near(anchor.in))
            hit = {point, PointPart::in};
        else if (shows_handles && near(anchor.out))
            hit = {point, PointPart::out};
        else if (near(anchor.point))
            hit = {point, PointPart::point};
        return hit.has_value();
    };
    const std::vector<Id>& selection = editor.selection();
    const Document& drawing = editor.shown()->drawing;
    std::find_if(selection.rbegin(), selection.rend(), [&](Id id) { return any_point(drawing, id, test); });
    return hit;
}

std::optional<PointRef> hit_anchor(const Editor& editor, const Pointer& p, std::span<const Id> ids) {
    std::optional<PointRef> hit;
    const auto test = [&](const PointRef& point, const Anchor& anchor) {
        if (p.pixels(anchor.point, p.at) <= point_reach) hit = point;
        return hit.has_value();
    };
    const Document& drawing = editor.shown()->drawing;
    std::find_if(ids.rbegin(), ids.rend(), [&](Id id) { return any_point(drawing, id, test); });
    return hit;
}

bool add_points_in(const Document& drawing, Id id, const std::function<bool(Point)>& area, std::set<PointRef>& points) {
    bool any = false;
    any_point(drawing, id, [&](const PointRef& point, const Anchor& anchor) {
        if (area(anchor.point)) {
            points.insert(point);
            any = true;
        }
        return false;
    });
    return any;
}

void transform_points(Edit& e, const std::set<PointRef>& points, const Transform& by) {
    std::set<Id> ids;
    for (const PointRef& point : points) ids.insert(point.node);
    std::vector<Id> wholes;  // all of whose points move: their fades and live corners go along
    for (const Id id : ids) {
        const auto stays = [&](const PointRef& point, const Anchor&) { return !points.contains(point); };
        if (!any_point(e.drawing(), id, stays)) {
            wholes.push_back(id);
            continue;
        }
        const auto found = find_node(e.drawing(), id);
        const auto from_page = found ? inverse(found->world) : std::nullopt;
        if (!from_page) continue;
        const Transform own = *from_page * by * found->world;
        edit_outline(*find_node_mut(e.drawing(), id), [&](Outline& outline) {
            Outline moved = outline;
            for (AnchorPath& subpath : moved) transform(subpath, own);
            for (auto point = points.lower_bound({id}); point != points.end() && point->node == id; ++point)
                if (Anchor* anchor = anchor_at(outline, *point)) *anchor = *anchor_at(moved, *point);
        });
    }
    transform_selection(e.drawing(), wholes, by, pattern_preference(), 1);
}

std::optional<SegmentHit> hit_segment(const Editor& editor, const Pointer& p, std::span<const Id> ids) {
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        const auto nearest = nearest_segment_point(path_from_anchors(page_outline(editor.shown()->drawing, *id)), p.at);
        if (nearest && p.pixels(nearest->point, p.at) <= segment_reach)
            return SegmentHit{*id, nearest->subpath, nearest->segment, nearest->t};
    }
    return {};
}

bool shows_points(const Editor& editor) {
    constexpr std::size_t most = 300;  // objects: with more, nobody could make out their points
    return editor.selection().size() <= most;
}

void show_points(const Editor& editor, CanvasOverlay& overlay) {
    if (!shows_points(editor)) return;
    for (const Id id : editor.selection())
        any_point(editor.shown()->drawing, id, [&](const PointRef& point, const Anchor& anchor) {
            const bool selected = editor.document()->selected_points.contains(point);
            CanvasOverlay::AnchorMark& mark = overlay.anchors.emplace_back(anchor.point, selected);
            if (mark.selected)
                for (const auto& handle : {anchor.in, anchor.out})
                    if (handle) mark.handles.push_back(*handle);
            return false;
        });
}
