#include "editor/labels.h"

#include <fmt/format.h>

#include <numbers>

#include "base/numbers.h"
#include "base/overloaded.h"
#include "base/utf8.h"
#include "document/node.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"

std::string format_size(double width, double height, LengthUnit unit) {
    const double each = points_in(unit);
    return fmt::format("{} × {} {}", format_decimal(width / each, 1), format_decimal(height / each, 1), sign(unit));
}

std::string format_length(double length, LengthUnit unit) {
    return fmt::format("{} {}", format_decimal(length / points_in(unit), 2), sign(unit));
}

std::string format_angle(Point from, Point to) {
    double angle = std::atan2(from.y - to.y, to.x - from.x) * 180 / std::numbers::pi;
    if (angle < 0) angle += 360;
    return fmt::format("{:.1f}°", angle + 0.0);
}

Tr kind_name(const NodeKind& kind) {
    return std::visit(
        overloaded{
            [](const Layer&) { return tr("Layer"); },
            [](const Group&) { return tr("Group", "object"); },
            [](const PathObject& path) { return is_closed(path.path) ? tr("Shape") : tr("Line"); },
            [](const ShapeObject&) { return tr("Shape"); },
            [](const TextObject&) { return tr("Text"); },
            [](const ImageObject&) { return tr("Picture"); },
            [](const ClipGroup&) { return tr("Masked group"); },
            [](const Instance&) { return tr("Symbol"); },
        },
        kind);
}

Text missing_room(const TextObject& text) {
    if (!text_outline_paths(text)->overflowed) return {};
    return std::holds_alternative<OnPathFrame>(text.frame)
               ? tr("Some text does not fit. Make the line longer or the text smaller.")
               : tr("Some text does not fit. Make the box bigger or the text smaller.");
}

std::string caption(const Node& node) {
    if (!node.name.empty()) return shown_name(node.name);
    if (const auto* text = std::get_if<TextObject>(&node.kind))
        if (std::string words = first_chars(plain_text(*text), 32); !words.empty()) return words;
    return std::string(kind_name(node.kind).text());
}

std::string spoken(const Node& node) {
    const auto* text = std::get_if<TextObject>(&node.kind);
    std::string said = text ? first_chars(plain_text(*text), 1000) : std::string();
    if (said.empty()) said = kind_name(node.kind).text();
    return node.name.empty() ? said : fmt::format("{}, {}", shown_name(node.name), said);
}

std::string shown_name(std::string_view name) { return first_chars(name, 200); }
