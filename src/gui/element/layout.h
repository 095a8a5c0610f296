// Gives elements their sizes and places: flexbox without baselines, orders or reversed directions; equal grids.
#pragma once

#include <vector>

#include "gui/element/element_parts.h"

namespace gui {

// An element is measured in three ways, each remembered: with all the room it wants, as narrow as it gets, and how high
// it is at a width. So the time for a tree grows with its elements, not with its depth.
class Layout {
public:
    // Places all that is in an element whose size is final.
    void arrange(Element& element);
    // For elements out of the flow.
    Extent absolute_size(const Element& parent, Element& child);
    void place_absolute(const Element& parent, Element& child);

    int passes = 0;  // through an element's children

private:
    struct Item {
        Element* element;
        float main, cross;    // outer sizes, without margins
        float least, most;    // of the main size
        float before, after;  // margins along the main axis
        float over, under;    // and across
        bool frozen = false;

        float taken() const { return main + before + after; }
    };
    struct Line {
        std::size_t first, last;
        float cross = 0;
    };
    // The children of one element while it is laid out.
    struct Flexbox;

    Extent natural_size(Element& element);
    float least_width(Element& element);
    float least_as_child(Element& child);
    float width_within(Element& element, float room);
    float height_at(Element& element, float width);

    // `width` and `height` are unknown where the content decides.
    Extent lay_out(Element& element, float width, float height, bool place);
    Extent lay_out_text(Element& element, float width);
    Extent lay_out_grid(Element& element, float width, float height, bool place);
    Extent lay_out_flexbox(Element& element, float width, float height, bool place);

    std::vector<Item> items_;  // of all elements that are being laid out, each after its parent's
};

// Pixels, or unknown. Shares need a parent of known size.
inline float resolved(Length length, float parent) {
    if (length.unit == Length::Unit::pixels) return length.value;
    return length.unit == Length::Unit::share ? length.value * parent : unknown;
}
inline float bounded(float value, float least, float most) {
    if (known(most)) value = std::min(value, most);
    return std::max(value, known(least) ? std::max(least, 0.f) : 0.f);
}

}  // namespace gui
