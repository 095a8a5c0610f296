/*
 * Describes the remembered tool settings for JSON and brings loaded values into the range that the
 * tools accept. Damaged text gives a memory with nothing set, while a number out of range is
 * corrected on its own.
 */
#include "state/tool_memory.h"

#include <algorithm>

// In the order of ShapeKind: "Spiral" has index 7, as ShapeKind::spiral does. A new shape goes
// into both at the same place.
std::span<const std::string_view> names(ShapeKind) {
    static constexpr std::string_view all[] = {
        "Rect", "RoundRect", "Ellipse", "Polygon", "Star", "Line", "Arc", "Spiral", "Grid", "PolarGrid"};
    return all;
}

const json::Record& ToolMemory::record() {
    using json::always;
    static constexpr json::Member members[] = {
        always<&ToolMemory::shape>("shape"),
        always<&ToolMemory::polygon_sides>("polygon_sides"),
        always<&ToolMemory::star_points>("star_points"),
        always<&ToolMemory::corner_radius>("corner_radius"),
        always<&ToolMemory::brush_size>("brush_size"),
        always<&ToolMemory::font_size>("font_size"),
        always<&ToolMemory::font_family>("font_family"),
    };
    static constexpr json::Record record{"struct ToolMemory", members};
    return record;
}

ToolMemory read_tool_memory(std::string_view text) {
    ToolMemory memory = json::read<ToolMemory>(text).value_or(ToolMemory{});
    // Leaves an unset value unset. The limits must have the value's own type for std::clamp, hence
    // 3u for the counts and 0.0 for the lengths.
    const auto limit = [](auto& value, auto least, auto most) {
        if (value) *value = std::clamp(*value, least, most);
    };
    limit(memory.polygon_sides, 3u, 100u);
    limit(memory.star_points, 3u, 100u);
    limit(memory.corner_radius, 0.0, 100000.0);
    limit(memory.brush_size, 0.1, 1000.0);
    limit(memory.font_size, 0.5, 5000.0);
    // Also true of an empty name, in which nothing is found either.
    if (memory.font_family && memory.font_family->find_first_not_of(" \t\r\n") == std::string::npos)
        memory.font_family.reset();
    return memory;
}
