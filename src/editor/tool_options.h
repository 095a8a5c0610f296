// How the drawing tools are set. Most of it is kept for the next start.
#pragma once

#include "state/tool_memory.h"

struct Editor;

struct ShapeOptions {
    std::uint32_t polygon_sides = 6, star_points = 5;
    double corner_radius = 16;
    bool arc_concave = false, arc_closed = false;
    std::uint32_t spiral_turns = 3;
    double spiral_decay = 0.8;  // how much each quarter turn keeps of the radius
    bool spiral_clockwise = false;
    std::uint32_t grid_rows = 5, grid_columns = 5;
    std::uint32_t polar_rings = 5, polar_spokes = 8;
};

struct ToolOptions {
    ShapeKind shape = ShapeKind::rect;
    ShapeOptions shapes;
    double brush_size = 6;
    double font_size = 48;
    std::string font_family = "Inter";
};
ToolOptions& tool_options(const Editor& editor);
std::string font_of_new_texts(const Editor& editor);  // the one chosen last, unless it is gone since

void use_tool_memory(Editor& editor, const ToolMemory& memory);
void remember_tools(const Editor& editor);  // after a change
