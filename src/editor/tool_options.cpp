#include "editor/tool_options.h"

#include "editor/editor.h"
#include "state/state_files.h"
#include "text/fonts.h"

ToolOptions& tool_options(const Editor& editor) { return editor.own<ToolOptions>(); }

std::string font_of_new_texts(const Editor& editor) {
    const std::string& chosen = tool_options(editor).font_family;
    return has_font_family(chosen) ? chosen : ToolOptions().font_family;
}

void use_tool_memory(Editor& editor, const ToolMemory& memory) {
    const auto use = [](auto& setting, const auto& remembered) {
        if (remembered) setting = *remembered;
    };
    ToolOptions& options = tool_options(editor);
    use(options.shape, memory.shape);
    use(options.shapes.polygon_sides, memory.polygon_sides);
    use(options.shapes.star_points, memory.star_points);
    use(options.shapes.corner_radius, memory.corner_radius);
    use(options.brush_size, memory.brush_size);
    use(options.font_size, memory.font_size);
    use(options.font_family, memory.font_family);
}

void remember_tools(const Editor& editor) {
    const auto* files = gui::global<std::shared_ptr<StateWriter>>();
    if (!files) return;
    const ToolOptions& now = tool_options(editor);
    (*files)->save(ToolMemory{now.shape, now.shapes.polygon_sides, now.shapes.star_points, now.shapes.corner_radius,
                              now.brush_size, now.font_size, now.font_family});
}
