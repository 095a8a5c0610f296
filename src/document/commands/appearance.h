// Changing how objects look: fills, strokes, colors, styles. A change to a group reaches all that it holds, but no
// clips, masks and symbols.
#pragma once

#include <functional>
#include <unordered_set>

#include "document/effects/effects.h"
#include "document/state.h"
#include "document/tree.h"

// Every path, shape and text in the object, and the object itself.
void update_appearances(Node& node, const std::function<void(Appearance&)>& edit);
void update_appearances(Node& node, const std::function<void(Appearance&, const Node& owner)>& edit);
// The same for many, on several threads. The scale is how long a point of the owner is on the page.
void update_appearances(Document& document, std::span<const Id> ids,
                        const std::function<void(Appearance&, double scale)>& edit);
double page_scale(const Transform& world);                           // how long a point of an object is on the page
LengthScale effect_scale(const Node& node, const Transform& world);  // the same for its effects
// An effect that is as large on the page as it says.
void insert_effect(Node& node, const Transform& world, const Effect& effect);

// Changes what objects are filled with. Letters of a text that have a fill of their own come as a text that looks like
// them.
using ChangeFill = std::function<void(Node& owner)>;
void update_fills(Document& document, std::span<const Id> ids, const ChangeFill& change);  // on several threads
// Of the letters between two places of a text, which get a fill of their own.
void update_fills(Node& text, std::size_t start, std::size_t end, const ChangeFill& change);
// How letters look: their own fill is all that they have. Without one they look like their text.
Appearance look_of_letters(const TextObject& text, const CharStyle& letters);

// Nothing but one fill, or one stroke that is a point wide.
Appearance plain_fill(const Color& color);
Appearance plain_stroke(const Color& color);

Paint& paint_of(PaintItem& item);
const Paint& paint_of(const PaintItem& item);

// The lowest one that can be seen, or null.
const Fill* first_visible_fill(const Appearance& appearance);
const Stroke* first_visible_stroke(const Appearance& appearance);
Stroke* stroke_to_change(Appearance& appearance);  // the first visible one, else a hidden one; null where there is none
// The lowest fill gets the paint and is shown. None removes it.
void set_fill(Appearance& appearance, std::optional<Paint> paint);
void set_fill(Node& owner, std::optional<Paint> paint);  // of all letters of a text, whatever fill they had
// How an object looks, or the topmost thing in it that can be seen: a path without an outline, which stands where the
// object does. None without any look.
std::optional<Node> visible_look(const Node& node);
// Swaps their paints. The new stroke is a plain one, a point wide on the page.
void swap_fill_and_stroke(Appearance& appearance, double scale);

// These also change locked and hidden objects.
void set_selection_fill(Document& document, std::span<const Id> ids, const std::optional<Color>& color);
void set_selection_stroke(Document& document, std::span<const Id> ids, const std::optional<Color>& color);
void set_selection_stroke_width(Document& document, std::span<const Id> ids, double width);  // as long on the page
void set_selection_opacity(Document& document, std::span<const Id> ids, float opacity);

using ColorMap = std::function<Color(const Color&)>;
// Solid paints and gradients; others stay.
void map_colors(Node& node, const ColorMap& map);
void recolor_selection(Document& document, std::span<const Id> ids, const ColorMap& map);  // only what can be edited

// The distinct colors of objects in the order in which they were met, compared with eight bits a component.
class ColorList {
public:
    explicit ColorList(std::size_t most = 256) : most_(most) {}

    void collect(const Node& node);
    void add(const Color& color);
    const std::vector<Color>& colors() const { return colors_; }

private:
    std::size_t most_;
    std::vector<Color> colors_;
    std::unordered_set<std::uint32_t> packed_;
};

std::vector<Color> selection_colors(const Document& document, std::span<const Id> ids);

// What a style gives to an object with this box: fades reach as far across it as across the one that had the style
// first.
Appearance styled_look(const GraphicStyle& style, const std::optional<Rect>& box);
// Its lines and effects are as large on the page wherever the object is. `world` leads there from the object.
void apply_style(const Document& document, Node& node, const Transform& world, const GraphicStyle& style);
// With the look and the effects of an object; none when it has no look of its own.
std::optional<GraphicStyle> style_of(const Document& document, const Node& node, const Transform& world,
                                     std::string name);
// No effects, and one grey fill. What a group holds stays as it is.
void clear_look(Node& node);

// With its dashes.
void scale_stroke(StrokeShape& stroke, double factor);
// Also the lengths of effects. `around` is for those of the object's own that are measured where it stands.
void scale_strokes(Node& node, double factor, double around);
