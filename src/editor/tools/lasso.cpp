// The tool that selects what a loop is drawn around: objects, and their points in it.
#include <unordered_set>

#include "document/bounds.h"
#include "document/hits.h"
#include "editor/canvas/picked.h"
#include "editor/editor.h"
#include "editor/tools/freehand.h"
#include "editor/tools/point_hits.h"
#include "geometry/path_bounds.h"

namespace {

void find_in_loop(const Editor& editor, std::span<const Point> points, std::vector<Id>& ids,
                  std::set<PointRef>& inside) {
    Path loop{move_to(points[0])};
    for (const Point& point : points) loop.push_back(line_to(point));
    loop.push_back(close_path());
    const auto holds = [&](Point point) { return contains(loop, FillRule::non_zero, point); };
    const Document& drawing = editor.shown()->drawing;
    const auto holds_middle = [&](Id id) {
        const auto box = node_world_bounds(drawing, id, Extent::geometric);
        return box && holds(box->center());
    };
    const auto holds_crop = [&](const Finder::Step& step) {
        const ClipGroup* group = std::get_if<ClipGroup>(&step.node->kind);
        return group && holds_middle(group->clip->id);
    };
    std::unordered_set<Id> known(ids.begin(), ids.end());
    for (const Hit& hit : editor.objects().query_rect(bounds(loop))) {
        const bool reached =
            add_points_in(drawing, hit.node, holds, inside) || holds_middle(hit.node) ||
            std::ranges::any_of(drawing.finder.way_to(drawing.layers, hit.node), holds_crop);
        const Id id = picked(editor, hit);
        if (reached && known.insert(id).second) ids.push_back(id);
    }
}

void select_in_loop(Editor& editor, const Scribble& drawn) {
    std::vector<Id> ids;
    std::set<PointRef> inside;
    if (drawn.press.shift) {
        ids = editor.selection();
        inside = editor.document()->selected_points;
    }
    if (drawn.points.size() >= 3) find_in_loop(editor, drawn.points, ids, inside);
    editor.select(std::move(ids));
    editor.document()->selected_points = std::move(inside);
}

struct Lasso final : CanvasTool {
    Drag press(Editor&, const Pointer& p) override { return freehand_loop(p, 2, select_in_loop); }
};

}  // namespace

extern const ToolKind lasso_tool{
    .id = "lasso",
    .command = "vector::ToolLasso",
    .keys = canvas("q"),
    .icon = "lasso",
    .label = tr("Loop", "tool"),
    .name = tr("Loop select"),
    .description = tr("Draw a loop to select the objects it reaches and their points inside it, ready for the Points "
                      "tool. Shift adds. Also called: Lasso."),
    .hint = tr("Draw a loop around objects or points to select them. Shift adds."),
    .make = new_tool<Lasso>,
};
