#include "document/commands/swatches.h"

#include <unordered_set>

#include "document/create.h"
#include "document/paints.h"
#include "document/tree.h"
#include "raster/color_code.h"

namespace {

template <class SomePaint, class F>
void visit_colors(SomePaint& paint, F f) {
    if (auto* solid = std::get_if<Solid>(&paint)) f(solid->color);
    if (auto* fade = std::get_if<Gradient>(&paint))
        for (auto& stop : fade->stops) f(stop.color);
    if (auto* fade = std::get_if<FreeformGradient>(&paint))
        for (auto& point : fade->points) f(point.color);
}

// Paints all that has one color with another. Objects that don't have it stay shared.
class Repainting {
public:
    Repainting(const Color& from, const Color& to) : from_(from), to_(to) {}

    void repaint(DocumentState& state) const {
        repaint(state.drawing.layers);
        repaint_definitions(state.drawing.symbols);
        repaint_definitions(state.drawing.patterns);
        for (GraphicStyle& style : state.styles.edit())
            for (PaintItem& item : style.appearance.items) repaint(paint_of(item));
        for (TextStyle& style : state.text_styles.edit())
            if (style.chars.fill) repaint(*style.chars.fill);
    }

private:
    bool concerns(const Paint& paint) const {
        bool found = false;
        visit_colors(paint, [&](const Color& color) { found = found || same_color(color, from_); });
        return found;
    }
    bool concerns(const Nodes& nodes) const {
        return std::ranges::any_of(nodes, [this](const Shared<Node>& node) { return concerns(*node); });
    }
    bool concerns(const Node& node) const {
        bool found = false;
        visit_paints(node, [&](const Paint& paint) { found = found || concerns(paint); });
        const ClipGroup* group = std::get_if<ClipGroup>(&node.kind);
        const Nodes* inside = children(node);
        return found || (group && concerns(*group->clip)) || (inside && concerns(*inside));
    }

    template <class Definition>
    void repaint_definitions(List<Definition>& all) const {
        for (auto at = all.begin(); at != all.end(); ++at)
            if (concerns((*at)->children)) repaint(all.edit(at.place).edit().children);
    }
    void repaint(Nodes& nodes) const {
        for (auto at = nodes.begin(); at != nodes.end(); ++at)
            if (concerns(**at)) repaint(nodes.edit(at.place).edit());
    }
    void repaint(Node& node) const {
        visit_paints(node, [this](Paint& paint) { repaint(paint); });
        if (ClipGroup* group = std::get_if<ClipGroup>(&node.kind); group && concerns(*group->clip))
            repaint(group->clip.edit());
        if (Nodes* inside = children(node)) repaint(*inside);
    }
    void repaint(Paint& paint) const {
        if (!concerns(paint)) return;
        visit_colors(paint, [this](Color& color) {
            if (same_color(color, from_))
                color = to_;
            else if (same_color({color.r, color.g, color.b, from_.a}, from_))
                color = {to_.r, to_.g, to_.b, color.a};  // where a fade becomes clear
        });
    }

    Color from_, to_;
};

std::unordered_set<std::uint32_t> colors_in_use(const Document& document) {
    std::unordered_set<std::uint32_t> colors;
    const auto add_paint = [&](const Paint& paint) {
        visit_colors(paint, [&](const Color& color) { colors.insert(color_to_packed_rgba(color)); });
    };
    const auto add_all = [&](const Nodes& nodes) {
        for (const Shared<Node>& node : nodes)
            visit_all(*node, [&](const Node& inner) { visit_paints(inner, add_paint); });
    };
    add_all(document.layers);
    for (const Shared<Symbol>& symbol : document.symbols) add_all(symbol->children);
    for (const Shared<PatternDef>& pattern : document.patterns) add_all(pattern->children);
    return colors;
}

}  // namespace

void add_swatch(DocumentState& state, const Color& color) {
    const auto is_same = [&](const Swatch& swatch) { return same_color(swatch.color, color); };
    if (std::ranges::none_of(*state.swatches, is_same)) add_swatch_group(state, {}, {&color, 1});
}

void change_swatch(DocumentState& state, std::size_t at, const std::string& name, const Color& color, bool global) {
    if (at >= state.swatches->size()) return;
    Swatch& swatch = state.swatches.edit()[at];
    if (swatch.global && global && !same_color(swatch.color, color)) Repainting(swatch.color, color).repaint(state);
    swatch.name = name;
    swatch.color = color;
    swatch.global = global;
}

void remove_swatch(DocumentState& state, std::size_t at) {
    if (at >= state.swatches->size()) return;
    std::vector<Swatch>& swatches = state.swatches.edit();
    swatches.erase(swatches.begin() + static_cast<std::ptrdiff_t>(at));
}

void remove_unused_swatches(DocumentState& state) {
    const auto used = colors_in_use(state.drawing);
    std::erase_if(state.swatches.edit(), [&](const Swatch& swatch) {
        return !used.contains(color_to_packed_rgba(swatch.color));
    });
}
