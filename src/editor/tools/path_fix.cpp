// The tool that smooths, erases and joins stretches of paths.
#include <algorithm>

#include "editor/controls/context_bar.h"
#include "editor/edit.h"
#include "editor/tools/line_parts.h"
#include "editor/tools/point_hits.h"
#include "geometry/smooth_path.h"

namespace {

enum class PathFix : std::uint8_t { smooth, erase, join };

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

void smooth(Editor& editor, const Trail& trail) {
    edit(editor, tr("Smooth", "a path"), [&](Edit& e) {
        for (const Id id : paths_in(editor, trail.box())) {
            const auto from_page = inverse(find_node(e.drawing(), id)->world);
            Outline outline = outline_on_page(e.drawing(), id);
            const Outline before = outline;
            smooth(outline, trail);
            if (outline == before || !from_page) continue;
            for (AnchorPath& line : outline) transform(line, *from_page);
            edit_outline(*find_node_mut(e.drawing(), id), [&](Outline& own) { own = std::move(outline); });
        }
    });
}

void erase(Editor& editor, const Trail& trail) {
    edit(editor, tr("Erase part"), [&](Edit& e) {
        for (const Id id : paths_in(editor, trail.box())) {
            const auto parts = parts_beside(e.drawing(), id, trail);
            if (!parts) continue;
            const std::vector<Id> left = keep_parts(e.drawing(), id, *parts);
            if (std::erase(e.selection, id)) std::ranges::copy(left, std::back_inserter(e.selection));
        }
    });
}

void fix(Editor& editor, const Scribble& drawn) {
    const Trail trail(drawn, 8 / drawn.press.zoom);
    switch (editor.own<PathFix>()) {
        case PathFix::smooth: return smooth(editor, trail);
        case PathFix::erase: return erase(editor, trail);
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
    .shapes_only = true,
    .make = new_tool<FixPaths>,
};
