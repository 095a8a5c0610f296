// What an element holds: the wishes of the view, then what layout made of them. Lives in the arena of its frame.
#pragma once

#include <array>
#include <cmath>
#include <limits>

#include "gui/element/element.h"

namespace gui {

struct Label;

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
constexpr float unlimited = std::numeric_limits<float>::infinity();
inline bool known(float value) { return !std::isnan(value); }

// Sizes and places during layout. Narrower than Rect, because there are thousands.
struct Extent {
    float w = 0, h = 0;
};
struct Box {
    float x = 0, y = 0, w = 0, h = 0;

    float right() const { return x + w; }
    float bottom() const { return y + h; }
    bool empty() const { return !(w > 0 && h > 0); }
    bool holds(Point p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < bottom(); }
    bool operator==(const Box&) const = default;
};
inline Box intersected(Box a, Box b) {
    const float x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {
        x, y, std::max(0.f, std::min(a.right(), b.right()) - x), std::max(0.f, std::min(a.bottom(), b.bottom()) - y)};
}
inline Rect rect(Box b) { return {b.x, b.y, b.right(), b.bottom()}; }
inline Box box(Rect r) { return {float(r.x0), float(r.y0), float(r.width()), float(r.height())}; }

enum class Flow : std::uint8_t { row, column, grid };
enum class Clips : std::uint8_t { no, yes, scrolls };

// Which parts of the text style an element sets itself; the others come from its parent.
struct TextSet {
    bool size : 1 = false, weight : 1 = false, family : 1 = false, wrapping : 1 = false, align : 1 = false;
};

struct LookWhen {
    enum Kind : std::uint8_t { hovered, pressed, focused, group_hovered, dragged_over } kind;
    std::uint64_t what = 0;  // the group, or the type that is dragged
    Look look;
    LookWhen* next = nullptr;
};

struct Accessible {
    Role role = Role::none;
    std::string_view name, description;
    std::uint64_t occasion = 0;
    std::optional<bool> checked;
    std::optional<std::string_view> value;
};

// What only few elements have.
struct Rare {
    detail::Listener *first_listener = nullptr, *last_listener = nullptr;
    LookWhen *first_look = nullptr, *last_look = nullptr;
    Shadows shadows;
    const detail::Dragged* dragged = nullptr;
    const detail::Lazy* tooltip = nullptr;
    const Fn<void(Rect, Window&)>* measured = nullptr;
    const Fn<void(Rect, Painter&)>* paint = nullptr;
    const Image* image = nullptr;
    Fit fit = Fit::contain;
    std::string_view icon;
    const std::vector<TextMark>* marks = nullptr;
    std::optional<State<double>> scroll;
    bool keeps_offset = false;  // by itself; no view sets it
    std::uint64_t group = 0;
    std::string_view context;
    Focus focus;
    bool focusable = false, tab_stop = false, pane = false;
    bool occludes = false, modal = false;
    Area area = Area::none;
    std::optional<Cursor> cursor;
    std::optional<Anchor> anchor;
    std::optional<Point> anchor_point;
    float anchor_gap = 0;
    int late_order = 0;
    std::array<float, 4> corners{};  // where they differ
    Accessible accessible;

    bool feels_pointer() const {
        return first_listener || first_look || group || focusable || occludes || modal || dragged || tooltip ||
               cursor || scroll || area != Area::none;
    }
};

struct Element {
    Element *parent = nullptr, *first = nullptr, *last = nullptr, *next = nullptr;
    const detail::Lazy* lazy = nullptr;
    Rare* rare = nullptr;
    std::string_view id;
    std::uint64_t id_hash = 0;
    std::uint64_t scope = 0;  // of the ids from the root down to here
    std::uint64_t key = 0;    // the same element in the next frame has the same key

    std::string_view text;
    bool is_text = false;
    FontStyle font;
    TextSet text_set;
    bool one_line = false, cut = false;  // no wrapping; ends with an ellipsis
    Align text_align = Start;

    Flow flow = Flow::row;
    Clips clips = Clips::no;
    bool wraps = false, absolute = false, late = false, invisible = false;
    Align items = Stretch, justify = Start;
    std::optional<Align> align;
    int columns = 1;
    float grow = 0, shrink = 1, aspect = 0;
    Length basis, width, height, min_width, min_height, max_width, max_height;
    Edges margin, insets;
    std::array<float, 4> padding{}, border{};  // top, right, bottom, left
    float gap_x = 0, gap_y = 0;

    std::optional<Background> background;
    std::optional<Hsla> color;
    Hsla border_color;
    float radius = 0, opacity = 1;

    // Made by layout.
    Box at;                    // in the parent
    Box window_at, shown;      // in the window; the part that is not clipped
    float content_height = 0;  // of a scroll area
    const Label* label = nullptr;
    Extent natural{unknown, unknown};  // with all the room it wants
    float least = unknown;             // width, below which its content sticks out
    struct {
        float width = unknown, height = 0;
    } measured[2];               // the latest heights for given widths
    bool follows_width = false;  // its height depends on its width beyond the wrapping of text

    float frame_x() const { return padding[1] + padding[3] + border[1] + border[3]; }
    float frame_y() const { return padding[0] + padding[2] + border[0] + border[2]; }
};

inline bool hears(const Element& element, detail::Hears kind, TypeId type = nullptr) {
    if (element.rare)
        for (const detail::Listener* l = element.rare->first_listener; l; l = l->next)
            if (l->hears == kind && l->type == type) return true;
    return false;
}

// The handle of a scroll area's bar. Empty where there is nothing to scroll.
inline Box scroll_bar(const Element& element) {
    const Box& at = element.window_at;
    if (element.clips != Clips::scrolls || element.content_height <= at.h + 0.5f || at.h < 24) return {};
    const float height = std::max(20.f, (at.h - 4) * at.h / element.content_height);
    const double part = *element.rare->scroll.value() / (element.content_height - at.h);
    return {at.right() - 8, at.y + 2 + float(part) * (at.h - 4 - height), 6, height};
}

// A key that nothing else may have, also of addresses that lie close together and small numbers.
inline std::uint64_t mixed(std::uint64_t a, std::uint64_t b) {
    a = (a * 0x9e3779b97f4a7c15ull ^ b) * 0xff51afd7ed558ccdull;
    return a ^ a >> 32;
}
constexpr std::uint64_t hash_text(std::string_view text) {
    std::uint64_t hash = 0xcbf29ce484222325ull;
    for (const char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3ull;
    return hash;
}

}  // namespace gui
