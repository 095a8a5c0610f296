// The tool that smooths, erases and joins stretches of paths.
#include <algorithm>
#include <functional>

#include "editor/controls/context_bar.h"
#include "editor/edit.h"
#include "editor/tools/freehand.h"
#include "editor/tools/point_hits.h"
#include "geometry/path_bounds.h"
#include "geometry/smooth_path.h"

namespace {

enum class PathFix : std::uint8_t { smooth, erase, join };

// What the pointer passed.
struct Trail {
    Path line;
    double reach;  // to its sides

    explicit Trail(const Scribble& drawn) : line(smooth_line(drawn)), reach(8 / drawn.press.zoom) {}

    double away(Point point) const { return nearest_segment_point(line, point)->distance; }
};

// ---- Smooth

// Lets the lines flow through those of their points that the trail touches.
void smooth(Outline& outline, const Trail& trail) {
    for (AnchorPath& line : outline) {
        std::vector<PointOnCurve> points;
        for (const Anchor& anchor : line.anchors) points.push_back({anchor.point});
        if (!line.closed) points.front().corner = points.back().corner = true;
        const Outline flowing = anchors_from_path(smooth_path(points, line.closed));
        for (std::size_t i = 0; i != line.anchors.size(); ++i)
            if (trail.away(line.anchors[i].point) <= trail.reach) line.anchors[i] = flowing[0].anchors[i];
    }
}

// ---- Erase part

struct Stretch {
    std::size_t segment = 0;
    double from = 0, to = 1;

    bool is_whole() const { return from == 0 && to == 1; }
};

// The stretches of a segment that the trail does not touch. Looks closely only where its edge crosses the curve.
void keep_outside(const Segment& curve, const Stretch& part, const Trail& trail, std::vector<Stretch>& kept) {
    const Rect box = control_box(piece(curve, part.from, part.to));
    const double size = distance({box.x0, box.y0}, box.center()), away = trail.away(box.center());
    if (away + size <= trail.reach) return;
    if (away - size <= trail.reach && size > trail.reach / 100) {
        const double middle = (part.from + part.to) / 2;
        keep_outside(curve, {part.segment, part.from, middle}, trail, kept);
        keep_outside(curve, {part.segment, middle, part.to}, trail, kept);
    } else if (!kept.empty() && kept.back().segment == part.segment && kept.back().to == part.from) {
        kept.back().to = part.to;
    } else {
        kept.push_back(part);
    }
}

// What is left of a line.
Outline erase(const AnchorPath& line, const Trail& trail) {
    const std::size_t count = segment_count(line);
    std::vector<Stretch> kept;
    for (std::size_t i = 0; i != count; ++i) keep_outside(segment_at(line, i), {i}, trail, kept);
    if (kept.size() == count && std::ranges::all_of(kept, &Stretch::is_whole)) return {line};

    const auto goes_on = [&](const Stretch& a, const Stretch& b) {
        return a.to == 1 && b.from == 0 && b.segment == (a.segment + 1) % count;
    };
    if (line.closed) {  // begins behind a gap
        const auto gap = std::ranges::adjacent_find(kept, std::not_fn(goes_on));
        if (gap != kept.end()) std::ranges::rotate(kept, gap + 1);
    }
    Path path;
    for (std::size_t i = 0; i != kept.size(); ++i) {
        const Segment part = piece(segment_at(line, kept[i].segment), kept[i].from, kept[i].to);
        if (i == 0 || !goes_on(kept[i - 1], kept[i])) path.push_back(move_to(part.start()));
        path.push_back(element_of(part));
    }
    Outline left = anchors_from_path(path);
    std::erase_if(left, [&](const AnchorPath& each) {  // crumbs
        return arc_length(path_from_anchors({&each, 1}), trail.reach / 10) < trail.reach / 2;
    });
    return left;
}

void erase(Outline& outline, const Trail& trail) {
    Outline left;
    for (const AnchorPath& line : outline) std::ranges::move(erase(line, trail), std::back_inserter(left));
    outline = std::move(left);
}

// ---- Join ends

// The nearest one, but for `other`.
std::optional<PathEnd> open_end(const Editor& editor, Point at, double reach, const std::optional<PathEnd>& other) {
    std::optional<PathEnd> nearest;
    for (const Id id : paths_in(editor, grown(spanned(at, at), reach))) {
        const Outline outline = page_outline(editor.shown()->drawing, id);
        for (std::size_t i = 0; i != outline.size(); ++i)
            for (const bool last : {false, true}) {
                const std::vector<Anchor>& anchors = outline[i].anchors;
                const double away = distance(at, (last ? anchors.back() : anchors.front()).point);
                const PathEnd end{id, i, last};
                if (outline[i].closed || anchors.size() < 2 || end == other || away > reach) continue;
                if (nearest && away == reach) continue;
                nearest = end;
                reach = away;
            }
    }
    return nearest;
}

// ---- The tool

void join(Editor& editor, const Scribble& drawn, double reach) {
    const auto from = open_end(editor, drawn.points.front(), reach, {});
    const auto to = open_end(editor, drawn.points.back(), reach, from);
    if (from && to)
        edit(editor, tr("Join ends"), [&](Edit& e) { e.selection = connect_ends(e.drawing(), *from, *to); });
}

void change_outlines(Editor& editor, Text step, const Trail& trail, void (*change)(Outline&, const Trail&)) {
    const std::vector<Id> ids = paths_in(editor, grown(bounds(trail.line), trail.reach));
    edit(editor, std::move(step), [&](Edit& e) {
        std::vector<Id> gone;
        for (const Id id : ids) {
            const auto from_page = inverse(find_node(e.drawing(), id)->world);
            Outline outline = outline_on_page(e.drawing(), id);
            const Outline before = outline;
            change(outline, trail);
            if (outline.empty()) gone.push_back(id);
            if (outline.empty() || outline == before || !from_page) continue;
            for (AnchorPath& line : outline) transform(line, *from_page);
            edit_outline(*find_node_mut(e.drawing(), id), [&](Outline& own) { own = std::move(outline); });
        }
        remove_nodes(e.drawing(), gone);
    });
}

void fix(Editor& editor, const Scribble& drawn) {
    const Trail trail(drawn);
    switch (editor.own<PathFix>()) {
        case PathFix::smooth: return change_outlines(editor, tr("Smooth", "a path"), trail, smooth);
        case PathFix::erase: return change_outlines(editor, tr("Erase part"), trail, erase);
        case PathFix::join: return join(editor, drawn, trail.reach);
    }
}

struct FixPaths final : CanvasTool {
    Drag press(Editor&, const Pointer& p) override { return freehand(p, 1.5, fix); }
    void options(Editor& editor, ContextBar& bar) const override {
        const auto choose = [](Editor& editor, PathFix fix) {
            editor.own<PathFix>() = fix;
            editor.notify();
        };
        bar.add(Choices<PathFix>{
            .id = "path-fix",
            .choices = {{tr("Smooth", "a path"), PathFix::smooth},
                        {tr("Erase part"), PathFix::erase},
                        {tr("Join ends"), PathFix::join}},
            .value = editor.own<PathFix>(),
            .on_change = on(editor, choose),
            .full_width = false});
    }
};

}  // namespace

extern const ToolKind path_fix_tool{
    .id = "path-fix",
    .command = "vector::ToolPathFix",
    .icon = "spline-pointer",
    .label = tr("Fix", "tool"),
    .name = tr("Fix paths"),
    .description = tr(
        "Smooth a bumpy stretch of a path, erase part of it, or join two open ends by dragging across them. Works on "
        "the selected paths, or on all when nothing is selected. Also called: Smooth, Path Eraser and Join tools."),
    .hint = tr("Drag along a path to smooth or erase that stretch, or from one open end to another to join them."),
    .make = new_tool<FixPaths>,
};
