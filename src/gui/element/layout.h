// Gives elements their sizes and places: flexbox without baselines, orders or reversed directions; equal grids.
#pragma once

#include <vector>

#include "gui/element/node.h"

namespace gui {

class Layout {
public:
    // The size that the element wants, with its padding and border. `width` and `height` are known where the parent
    // has fixed them. `room` is how wide it may get before its texts wrap; 0 asks for the narrowest.
    Extent measure(Element& element, float width, float height, float room);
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
    // The children of one element while it is laid out. Axes are along its direction and across it.
    struct Flexbox;

    Extent lay_out(Element& element, float width, float height, float room, bool place);
    Extent text_size(Element& element, float width, float room);
    Extent lay_out_grid(Element& element, float width, float height, float room, bool place);
    Extent lay_out_flexbox(Element& element, float width, float height, float room, bool place);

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
