// The frame of a window: the tree that its view described, where everything lies, and what it keeps from frame to
// frame.
#pragma once

#include <unordered_map>
#include <vector>

#include "gui/element/element_parts.h"
#include "gui/element/label.h"
#include "gui/element/layout.h"
#include "gui/window/window.h"

namespace gui {

class Input;

struct Frame {
    explicit Frame(Window& window) : window(window) {}

    Window& window;
    static Frame& building();  // the one in which elements are being made

    Arena arena;
    Element* root = nullptr;  // holds the view, then the layers above it
    Size size;

    // What the pointer can meet, in the order of painting: later ones lie in front.
    struct Hit {
        Box at;
        Element* element;
    };
    std::vector<Hit> hits;
    std::vector<Element*> late;  // in the order of painting

    // Window-wide listeners of this frame. Those added while painting go when it is painted again.
    struct WindowListener {
        Phase phase;
        Fn<void(Mouse&, Window&)> f;
    };
    std::vector<WindowListener> listeners;
    std::size_t listeners_of_layout = 0;
    std::weak_ptr<TextClient*> text_client;
    Rect text_area{};

    void build(View& view, const Input& input);
    void lay_out();
    Element* find(std::uint64_t key) const;  // null where it is not drawn any more
    Element* find_focus(Focus focus) const;
    std::shared_ptr<void> kept(std::uint64_t id, TypeId type, const std::function<std::shared_ptr<void>()>& make);
    double progress(std::uint64_t id, double milliseconds);
    int layout_passes() const { return layout_.passes; }
    bool plays() const { return plays_; }  // an animation that wants another frame

    std::uint64_t scope = 0;           // of the component that renders
    const Element* current = nullptr;  // whose canvas runs
    Labels labels;
    std::vector<Fn<El(Window&)>> layers;

private:
    void expand(Element& element, std::uint64_t scope, std::uint64_t key);
    Element* render(const detail::Lazy& lazy, std::uint64_t& scope);
    void inherit(const Element& parent, Element& child);
    void note_places(const Input& input);
    float shift_below_pointer(Element& area) const;
    void place(Element& element, float x, float y, Box clip, int late_order);
    void place_late(Element& element);
    Box anchored(const Element& element, Extent size) const;
    void add_layers(const Input& input);
    void attach(Element& parent, El late, std::uint64_t scope);

    struct Kept {
        std::shared_ptr<void> value;
        std::uint32_t seen;
    };
    struct Animation {
        double start;
        std::uint32_t seen;
    };
    struct Late {
        Element* element;
        int order;
    };
    // What lay in the scroll area below the pointer, the nearest first.
    struct Place {
        std::uint64_t key;
        float top;   // in the area's content
        float away;  // from the pointer
    };
    std::uint64_t pointed_area_ = 0;
    std::vector<Place> places_;
    std::unordered_map<std::uint64_t, Kept> kept_;
    std::unordered_map<std::uint64_t, Animation> animations_;
    std::vector<Late> waiting_;
    std::uint32_t number_ = 0;
    bool plays_ = false;
    Layout layout_;
};

// What the kit adds to every window.

// A tooltip of words alone, in the look of the kit's.
struct PlainTooltip {
    std::string text;
    El render(Window& window) const;
};

// Around a window that has no frame of the desktop's, so that it doesn't melt into what lies behind.
El window_edge(Window& window);

}  // namespace gui
