// What one step of the history holds: the drawing with its settings, swatches and styles.
#pragma once

#include "base/units.h"
#include "document/node.h"

enum class GuideAxis : std::uint8_t { vertical, horizontal };

struct Guide {
    GuideAxis axis = GuideAxis::vertical;
    double at = 0;

    bool operator==(const Guide&) const = default;
    static const json::Record& record();
};

struct DocumentSettings {
    LengthUnit units = LengthUnit::pixels;
    double grid = 72;
    std::uint32_t subdivisions = 8;
    std::vector<Guide> guides;
    bool guides_locked = false;
    double bleed = 0, safe = 0;
    json::Object extra;

    bool operator==(const DocumentSettings&) const = default;
    static const json::Record& record();
};

struct Swatch {
    std::string name;
    Color color;
    bool global = false;
    std::string group;
    json::Object extra;

    bool operator==(const Swatch&) const = default;
    static const json::Record& record();
};

struct GraphicStyle {
    std::string name;
    Appearance appearance;
    std::vector<Effect> effects;
    std::optional<Rect> made_for;  // the box of the object that had this look, if that has fades
    json::Object extra;

    bool operator==(const GraphicStyle&) const = default;
    static const json::Record& record();
};

struct TextStyle {
    std::string id, name;
    bool is_paragraph = false;  // else a character style
    CharStyle chars;
    ParagraphStyle paragraph;
    json::Object extra;

    bool operator==(const TextStyle&) const = default;
    static const json::Record& record();
};

struct DocumentState {
    Document drawing;
    json::Object extra;
    Shared<DocumentSettings> settings;
    Shared<std::vector<Swatch>> swatches;
    Shared<std::vector<GraphicStyle>> styles;
    Shared<std::vector<TextStyle>> text_styles;

    // Default settings, the seven default swatches and no styles.
    explicit DocumentState(Document drawing = {});
    bool operator==(const DocumentState&) const = default;
};

std::span<const std::string_view> names(GuideAxis);
