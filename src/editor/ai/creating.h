// Tools that add objects.
#pragma once

#include "editor/ai/tool.h"

struct ShapeArgs {
    std::string kind;
    double x = 0, y = 0, width = 0, height = 0;
    std::optional<std::string> fill, stroke;
    std::optional<double> stroke_width;
    std::optional<std::uint32_t> count;
    std::optional<double> corner_radius;
    std::optional<json::Size> artboard;
    std::optional<std::string> name;

    static const json::Record& record();
};
ToolOutcome create_shape(Editor& editor, const ShapeArgs& args);

struct TextArgs {
    std::string text;
    double x = 0, y = 0;
    std::optional<double> size;
    std::optional<std::string> font, fill, align;
    std::optional<double> width;
    std::optional<json::Size> artboard;

    static const json::Record& record();
};
ToolOutcome create_text(Editor& editor, const TextArgs& args);

struct MakeSymbolArgs {
    std::optional<std::vector<Id>> ids;
    std::optional<std::string> name;

    static const json::Record& record();
};
ToolOutcome make_symbol(Editor& editor, const MakeSymbolArgs& args);

struct PlaceSymbolArgs {
    Id symbol = 0;
    double x = 0, y = 0;
    std::optional<json::Size> artboard;

    static const json::Record& record();
};
ToolOutcome place_symbol(Editor& editor, const PlaceSymbolArgs& args);
