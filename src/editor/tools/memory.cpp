#include "editor/tools/memory.h"

#include "editor/editor.h"
#include "state/state_files.h"

void use_tool_memory(Editor& editor, const ToolMemory& memory) {
    const auto use = [](auto& setting, const auto& remembered) {
        if (remembered) setting = *remembered;
    };
    use(editor.shape_kind, memory.shape);
    use(editor.shape_options.polygon_sides, memory.polygon_sides);
    use(editor.shape_options.star_points, memory.star_points);
    use(editor.shape_options.corner_radius, memory.corner_radius);
    use(editor.brush_size, memory.brush_size);
    use(editor.font_size, memory.font_size);
    use(editor.font_family, memory.font_family);
}

void remember_tools(const Editor& editor) {
    const auto* files = gui::global<std::shared_ptr<StateWriter>>();
    if (!files) return;
    (*files)->save(ToolMemory{editor.shape_kind, editor.shape_options.polygon_sides, editor.shape_options.star_points,
                              editor.shape_options.corner_radius, editor.brush_size, editor.font_size,
                              editor.font_family});
}
