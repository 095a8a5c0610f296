// How the drawing tools were last set: `tool-memory.json`.
#pragma once

#include <optional>
#include <string>

#include "json/record.h"

enum class ShapeKind : std::uint8_t { rect, round_rect, ellipse, polygon, star, line, arc, spiral, grid, polar_grid };

struct ToolMemory {
    std::optional<ShapeKind> shape;
    std::optional<std::uint32_t> polygon_sides, star_points;
    std::optional<double> corner_radius, brush_size, font_size;
    std::optional<std::string> font_family;

    bool operator==(const ToolMemory&) const = default;
    static const json::Record& record();
};

// What a file holds, within the limits of the tools; nothing when the text is damaged.
ToolMemory read_tool_memory(std::string_view text);

std::span<const std::string_view> names(ShapeKind);
