#include "editor/tool.h"

#include <algorithm>
#include <cassert>
#include <unordered_set>

#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/tools/select.h"
#include "ui/color_picker.h"

// Each stands in its file.
extern const ToolKind add_point_tool;
extern const ToolKind arc_tool;
extern const ToolKind blend_tool;
extern const ToolKind blob_brush_tool;
extern const ToolKind brush_tool;
extern const ToolKind bucket_tool;
extern const ToolKind convert_point_tool;
extern const ToolKind curvature_tool;
extern const ToolKind delete_point_tool;
extern const ToolKind distort_tool;
extern const ToolKind ellipse_tool;
extern const ToolKind eraser_tool;
extern const ToolKind eyedropper_tool;
extern const ToolKind gradient_tool;
extern const ToolKind grid_tool;
extern const ToolKind group_select_tool;
extern const ToolKind knife_tool;
extern const ToolKind lasso_tool;
extern const ToolKind line_tool;
extern const ToolKind magic_wand_tool;
extern const ToolKind measure_tool;
extern const ToolKind path_fix_tool;
extern const ToolKind pen_tool;
extern const ToolKind pencil_tool;
extern const ToolKind polar_grid_tool;
extern const ToolKind polygon_tool;
extern const ToolKind rect_tool;
extern const ToolKind reflect_tool;
extern const ToolKind reshape_tool;
extern const ToolKind rotate_tool;
extern const ToolKind round_rect_tool;
extern const ToolKind scale_tool;
extern const ToolKind scissors_tool;
extern const ToolKind shape_builder_tool;
extern const ToolKind shear_tool;
extern const ToolKind spiral_tool;
extern const ToolKind star_tool;
extern const ToolKind width_tool;
extern const ToolKind zoom_tool;

// In the order of the rail.
static constexpr Tool tools[] = {
    &select_tool,     &direct_tool,   &pen_tool,           &add_point_tool,  &delete_point_tool, &convert_point_tool,
    &curvature_tool,  &pencil_tool,   &brush_tool,         &rect_tool,       &round_rect_tool,   &ellipse_tool,
    &polygon_tool,    &star_tool,     &line_tool,          &arc_tool,        &spiral_tool,       &grid_tool,
    &polar_grid_tool, &text_tool,     &shape_builder_tool, &scissors_tool,   &knife_tool,        &eraser_tool,
    &rotate_tool,     &reflect_tool,  &shear_tool,         &scale_tool,      &gradient_tool,     &eyedropper_tool,
    &magic_wand_tool, &path_fix_tool, &bucket_tool,        &blob_brush_tool, &distort_tool,      &width_tool,
    &reshape_tool,    &blend_tool,    &group_select_tool,  &lasso_tool,      &measure_tool,      &artboard_tool,
    &hand_tool,       &zoom_tool,
};
std::span<const Tool> all_tools() { return tools; }

Tool tool_named(std::string_view id) {
    const auto found = std::ranges::find(tools, id, &ToolKind::id);
    assert(found != std::end(tools));
    return *found;
}

// Enter ends what was begun; where nothing was, people go on with the words of the selected text.
static void finish_tool(Editor& editor) {
    if (editor.text_edit || editor.canvas_tool().has_begun())
        editor.canvas_tool().finish(editor);
    else
        open_selected_text(editor);
    editor.notify();
}

std::span<const Action> tool_actions() {
    static const std::vector<Action> rows = [] {
        const auto choose = [](Editor& editor, const Action& row, std::size_t) {
            set_tool(editor, *std::ranges::find(tools, row.name, &ToolKind::command));
        };
        std::vector<Action> all;
        for (const Tool tool : tools) all.push_back({tool->command, tool->name, tool->keys, tool->find, choose});
        all.push_back({"vector::FinishTool", {}, canvas("enter"), {}, runs<finish_tool>, has_document});
        return all;
    }();
    return rows;
}

namespace {
struct UsedTools {
    std::unordered_set<Tool> buttons{&select_tool};
};
}  // namespace

void finish_drag(Editor& editor) {
    const Drag drag = std::move(editor.drag);
    if (!drag) return;
    drag->release(editor, drag->pointer);
    end_preview(editor);
    editor.notify();
}

void finish_moved_drag(Editor& editor) {
    if (editor.drag && !editor.drag->is_click) finish_drag(editor);
}

void set_tool(Editor& editor, Tool tool) {
    finish_drag(editor);  // quick hands press the next key a moment before the button is up
    CanvasTool& former = editor.canvas_tool();
    former.finish(editor);
    if (tool != editor.tool) former.leave(editor);
    editor.tool = tool;
    editor.canvas_tool().enter(editor);
    if (editor.document() && tool != &direct_tool) editor.document()->selected_points.clear();

    const Tool button = button_of(tool);
    if (editor.own<UsedTools>().buttons.insert(button).second) {
        ToolHint& hint = editor.own<ToolHint>();
        const auto end = [](Editor& editor) {
            editor.own<ToolHint>().end = {};
            editor.notify();
        };
        hint = {tool, hint.count + 1, gui::after(4000, on(editor, end))};
    }
    editor.focus_canvas = true;
    editor.notify();
}

void keep_begun(Editor& editor) {
    editor.canvas_tool().keep_begun(editor);
    if (editor.window) editor.window->dispatch(EndColorChoice{.applies = true});
}
