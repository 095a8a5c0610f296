// Text as it is stored: frames, paragraphs, runs and their styles.
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "document/paint.h"
#include "text/style.h"

enum class ParagraphAlign : std::uint8_t { left, center, right, justify };

struct CharStyle {
    std::string family, face;
    double size = 12;
    std::optional<double> leading;  // none: the font's own
    double tracking = 0;
    double baseline_shift = 0;
    float horizontal_scale = 1, vertical_scale = 1;
    CapsStyle caps = CapsStyle::normal;
    BaselinePosition position = BaselinePosition::normal;
    bool underline = false, strikethrough = false;
    bool ligatures = true;
    std::optional<Paint> fill;
    std::optional<std::string> named;  // the id of a text style

    bool operator==(const CharStyle&) const = default;
    static const json::Record& record();
};

struct ParagraphStyle {
    ParagraphAlign align = ParagraphAlign::left;
    double indent_left = 0, indent_right = 0, indent_first = 0;
    double space_before = 0, space_after = 0;
    bool hyphenate = false;
    std::optional<std::string> named;  // the id of a text style

    bool operator==(const ParagraphStyle&) const = default;
    static const json::Record& record();
};

struct TextRun {
    std::string text;
    CharStyle style;

    bool operator==(const TextRun&) const = default;
    static const json::Record& record();
};
struct Paragraph {
    ParagraphStyle style;
    std::vector<TextRun> runs;

    bool operator==(const Paragraph&) const = default;
    static const json::Record& record();
};

struct PointFrame {
    Point origin;

    bool operator==(const PointFrame&) const = default;
    static const json::Record& record();
};
struct AreaFrame {
    Rect rect;
    std::uint32_t columns = 1;
    double gutter = 0;

    bool operator==(const AreaFrame&) const = default;
    static const json::Record& record();
};
struct ShapeFrame {
    Path path;

    bool operator==(const ShapeFrame&) const = default;
    static const json::Record& record();
};
struct OnPathFrame {
    Path path;
    double start_offset = 0;  // a fraction of the path's length
    bool flip = false;

    bool operator==(const OnPathFrame&) const = default;
    static const json::Record& record();
};
struct TextFrame : std::variant<PointFrame, AreaFrame, ShapeFrame, OnPathFrame> {
    using variant::variant;
    static const json::Tagged& record();
};

struct TextObject {
    TextFrame frame;
    std::vector<Paragraph> paragraphs;
    bool vertical = false;
    Appearance appearance;

    bool operator==(const TextObject&) const = default;
    static const json::Record& record();
};

std::span<const std::string_view> names(CapsStyle);
std::span<const std::string_view> names(BaselinePosition);
std::span<const std::string_view> names(ParagraphAlign);
