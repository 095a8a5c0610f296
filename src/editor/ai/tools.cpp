#include "editor/ai/tool.h"

// Each stands in its file.
extern const AiTool add_effect_tool;
extern const AiTool align_objects_tool;
extern const AiTool app_status_tool;
extern const AiTool combine_shapes_tool;
extern const AiTool create_shape_tool;
extern const AiTool create_text_tool;
extern const AiTool export_drawing_tool;
extern const AiTool list_artboards_tool;
extern const AiTool list_layers_tool;
extern const AiTool list_objects_tool;
extern const AiTool list_symbols_tool;
extern const AiTool make_symbol_tool;
extern const AiTool place_symbol_tool;
extern const AiTool remove_effects_tool;
extern const AiTool select_objects_tool;
extern const AiTool set_style_tool;
extern const AiTool trace_tool;

// In the order in which assistants see them.
static constexpr const AiTool* tools[] = {
    &app_status_tool,     &list_artboards_tool, &list_layers_tool,  &list_objects_tool,  &select_objects_tool,
    &create_shape_tool,   &create_text_tool,    &set_style_tool,    &align_objects_tool, &combine_shapes_tool,
    &list_symbols_tool,   &make_symbol_tool,    &place_symbol_tool, &trace_tool,         &add_effect_tool,
    &remove_effects_tool, &export_drawing_tool,
};
std::span<const AiTool* const> ai_tools() { return tools; }
