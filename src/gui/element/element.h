// Elements: what a view is made of. They are built anew for each frame and valid until the next one.
//
//     row().items(Center).gap(8).add(text("Width").w(88), icon("lock")).on_click(bind(&Panel::lock))
#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "gui/core/action.h"
#include "gui/core/entity.h"
#include "gui/core/event.h"
#include "gui/core/style.h"
#include "gui/element/arena.h"

namespace raster {
class Picture;
}

namespace gui {

class Window;
class Painter;
struct El;
struct Element;

// A view: an entity that describes itself.
struct View : Object {
    virtual El render(Window& window) = 0;
};

// Any record that describes itself can be a child. Its fields own their texts, because they are read later.
template <class T>
concept Component = std::copy_constructible<T> && requires(T component, Window& window) {
    { component.render(window) } -> std::same_as<El>;
};

// "undo", or {"doc-tab", 2}, which tests write as "doc-tab#2". Ids are unique among the elements around them.
class ElementId {
public:
    ElementId() = default;
    ElementId(const char* name) : name_(name) {}
    ElementId(std::string_view name) : name_(name) {}
    ElementId(std::string name) : name_(std::move(name)) {}
    ElementId(std::integral auto number) : number_(std::int64_t(number)), numbered_(true) {}
    ElementId(std::string_view name, std::integral auto number) : ElementId(number) { name_ = name; }

    bool empty() const { return name_.empty() && !numbered_; }
    ElementId operator+(std::string_view suffix) const;  // "color" + "-popover"
    std::string text() const;
    std::uint64_t hash() const;
    bool operator==(const ElementId&) const = default;

private:
    std::string name_;
    std::int64_t number_ = 0;
    bool numbered_ = false;
};

// Something that can hold the keyboard focus.
struct Focus {
    std::uint64_t key = 0;

    explicit operator bool() const { return key; }
    bool operator==(const Focus&) const = default;
};
Focus new_focus();  // for a view to keep; elements take theirs from Window::focus_handle

// A value that outlives frames. Handlers hold copies, which all see the same value.
template <class T>
class State {
public:
    State() : value_(std::make_shared<T>()) {}
    explicit State(T initial) : value_(std::make_shared<T>(std::move(initial))) {}
    explicit State(std::shared_ptr<T> value) : value_(std::move(value)) {}

    const T& operator*() const { return *value_; }
    const T* operator->() const { return value_.get(); }
    operator const T&() const { return *value_; }

    void set(T value) const;                // and draws one more frame, if it differs
    T& quietly() const { return *value_; }  // changes draw no frame

private:
    std::shared_ptr<T> value_;
};

enum class Role : std::uint8_t {
    none,
    button,
    check_box,
    toggle,
    radio_group,
    radio,
    slider,
    text_field,
    drop_down,
    link,
    menu,
    menu_item,
    tab_list,
    tab,
    list,
    list_item,
    tree,
    tree_item,
    dialog,
    heading,
    picture,
    status,
    group,
};

// Parts of a title bar that the view draws itself. The desktop acts on them.
enum class Area : std::uint8_t { none, drag, minimize, maximize, close };

// A point of the parent at which a popover sits, outside of it.
enum class Anchor : std::uint8_t { top_left, top, top_right, right, bottom_right, bottom, bottom_left, left };

enum class Fit : std::uint8_t { contain, cover, stretch, none };
using Image = std::shared_ptr<const raster::Picture>;

// Another weight or color for a part of a text, in bytes.
struct TextMark {
    std::size_t from = 0, to = 0;
    std::uint16_t weight = 0;  // 0: the text's own
    std::optional<Hsla> color{}, background{};
};

namespace detail {

enum class Hears : std::uint8_t { click, mouse_down, hover, wheel, pinch, key, key_up, action, drag, drop };

struct Listener {
    Hears hears;
    Phase phase = Phase::bubble;
    MouseButton button = MouseButton::left;
    TypeId type = nullptr;  // of the action or the dragged value
    void (*run)(void* handler, void* event, Window& window) = nullptr;
    void* handler = nullptr;
    Listener* next = nullptr;
};

// A component, a view or a preview, rendered once the ids around it are known.
struct Lazy {
    El (*render)(void* object, Window& window);
    void* object;
    std::uint64_t entity = 0;
};

template <Component C>
Lazy lazy(C component);

struct Drop {
    const void* value;
    Mouse& mouse;
};

// What a drag carries: the value, and how to draw it beside the pointer.
struct Dragged {
    TypeId type = nullptr;
    std::shared_ptr<void> value;
    El (*preview)(void* value, Window& window) = nullptr;
};

}  // namespace detail

// A handle on an element. Every call changes the element and returns it.
struct El {
    Element* element = nullptr;

    explicit operator bool() const { return element; }

    El id(ElementId id);

    // Children: elements, texts, components, views; empty ones are left out.
    El add(El child);
    El add(std::string_view text);
    El add(const char* text) { return add(std::string_view(text)); }
    El add(const std::string& text) { return add(std::string_view(text)); }
    template <Component C>
    El add(C component) {
        return add_lazy(detail::lazy(std::move(component)));
    }
    template <std::derived_from<View> V>
    El add(const Entity<V>& view) {
        return view ? add_view(view) : *this;
    }
    template <class T>
    El add(const std::optional<T>& child) {
        return child ? add(*child) : *this;
    }
    template <class A, class B, class... More>
    El add(A&& a, B&& b, More&&... more) {
        add(std::forward<A>(a));
        return add(std::forward<B>(b), std::forward<More>(more)...);
    }
    // One child for each item: f(item), or f(item, index).
    template <std::ranges::input_range Items, class F>
    El each(Items&& items, F f) {
        std::size_t index = 0;
        for (auto&& item : items) add(call(f, item, index++));
        return *this;
    }

    // Layout, as in CSS: boxes include their padding and border, and shrink unless told otherwise.
    El size(Length both);
    El size(Length width, Length height);
    El w(Length width);
    El h(Length height);
    El min_w(Length width);
    El max_w(Length width);
    El min_h(Length height);
    El max_h(Length height);
    El grow(double share = 1);
    El shrink(double share);
    El basis(Length size);
    El fill();  // takes the free space: grows and shrinks from nothing
    El pad(double all);
    El pad(Edges edges);
    El pad_x(double each);
    El pad_y(double each);
    El margin(Edges edges);
    El gap(double between);
    El gap(double x, double y);
    El items(Align across);  // the children, across the direction of the row or column
    El justify(Align along);
    El center();           // both ways
    El align(Align self);  // itself, in place of what the parent's `items` says
    El wrap();
    El aspect(double width_to_height);
    El at(Edges insets);  // absolute: out of the flow, placed in the parent
    El cover();           // absolute, as large as the parent
    El clip();
    El scroll_y();                      // when its content grows, what lies under the pointer stays there
    El scroll_y(State<double> offset);  // the view can set how far it is scrolled

    // Drawn above everything else and laid out last; `at` then counts from the window. Higher orders lie on top.
    El late(int order = 0);
    // A late layer at its parent, or at a point of the window. Moves or flips to stay inside the window.
    El anchor(Anchor side, double gap = 4);
    El anchor(Point at);
    El modal();  // late: keeps Tab to itself, and feels the pointer everywhere in the window

    // Looks.
    El bg(Background background);
    El color(Hsla text);
    El border(double width, Hsla color);
    El border(Edges widths, Hsla color);
    El radius(double corners);
    El radius(double top_left, double top_right, double bottom_right, double bottom_left);
    El shadow(Shadows shadows);
    El opacity(double opacity);
    El invisible(bool on = true);  // keeps its place, but is neither seen nor touched
    El font(double size, double line, int weight = 400);
    El font(const FontStyle& font);
    El weight(int weight);
    El monospaced();
    El even_digits();  // numbers stay in place while they change
    El text_align(Align align);
    El nowrap();
    El ellipsis();  // one line, cut with "…"
    El cursor(Cursor cursor);
    El hover(Look look);
    El pressed(Look look);
    El focus_ring(Look look);  // while focused, when the focus came by keyboard
    El group(std::string_view name);
    El group_hover(std::string_view name, Look look);  // while the pointer is in the group around it
    template <class T>
    El drag_over(Look look) {
        return drag_over(type_id<T>(), look);
    }
    // Plays once for each id: f(El, progress), progress from 0 to 1.
    template <class F>
    El animate(ElementId id, double milliseconds, F f) {
        call(f, *this, progress(std::move(id), milliseconds));
        return *this;
    }

    // Input. Handlers may leave out arguments, also the window, which comes last.
    template <Handler<Click&, Window&> F>
    El on_click(F f) {
        return listen<Click>({detail::Hears::click}, std::move(f));
    }
    template <Handler<Mouse&, Window&> F>
    El on_mouse_down(F f) {
        return on_mouse_down(MouseButton::left, std::move(f));
    }
    template <Handler<Mouse&, Window&> F>
    El on_mouse_down(MouseButton button, F f) {
        return listen<Mouse>({.hears = detail::Hears::mouse_down, .button = button}, std::move(f));
    }
    template <Handler<bool, Window&> F>  // whether the pointer is inside now
    El on_hover(F f) {
        return listen<bool>({detail::Hears::hover}, std::move(f));
    }
    template <Handler<Wheel&, Window&> F>
    El on_wheel(F f) {
        return listen<Wheel>({detail::Hears::wheel}, std::move(f));
    }
    template <Handler<Pinch&, Window&> F>
    El on_pinch(F f) {
        return listen<Pinch>({detail::Hears::pinch}, std::move(f));
    }
    template <Handler<Key&, Window&> F>
    El on_key(F f) {
        return listen<Key>({detail::Hears::key}, std::move(f));
    }
    template <Handler<Key&, Window&> F>
    El on_key_capture(F f) {
        return listen<Key>({.hears = detail::Hears::key, .phase = Phase::capture}, std::move(f));
    }
    template <Handler<Key&, Window&> F>
    El on_key_up(F f) {
        return listen<Key>({detail::Hears::key_up}, std::move(f));
    }
    template <ActionType Action, Handler<const Action&, Window&> F>
    El on(F f) {
        return listen<const Action>({.hears = detail::Hears::action, .type = type_id<Action>()}, std::move(f));
    }
    // A drag that starts here carries the value. If it is a component, it follows the pointer.
    template <class T>
    El on_drag(T value) {
        detail::Dragged dragged{type_id<T>(), std::make_shared<T>(std::move(value))};
        if constexpr (Component<T>)
            dragged.preview = [](void* value, Window& window) -> El { return static_cast<T*>(value)->render(window); };
        return on_drag(std::move(dragged));
    }
    template <class T, Handler<const T&, Mouse&, Window&> F>
    El on_drop(F f) {
        return listen<detail::Drop>(
            {.hears = detail::Hears::drop, .type = type_id<T>()},
            [f = std::move(f)](detail::Drop& drop, Window& window) mutable {
                call(f, *static_cast<const T*>(drop.value), drop.mouse, window);
            });
    }
    El occlude();  // nothing behind it feels the pointer
    El focusable(bool tab_stop = true);
    El focusable(Focus focus, bool tab_stop = true);
    El pane();  // F6 leads from one to the next, Shift and F6 back
    El key_context(std::string_view name);
    El area(Area area);
    El tooltip(std::string_view text);
    template <Component C>
    El tooltip(C content) {
        return tooltip(detail::lazy(std::move(content)));
    }

    // For assistive technology. With another occasion, people hear the same words once more. While one lasts, they hear
    // only the sentences from the first new one on.
    El role(Role role, std::string_view name = {}, std::string_view description = {}, std::uint64_t occasion = 0);
    El checked(bool on);
    El value(std::string_view text);  // of a field or a slider

    El add_lazy(detail::Lazy child);

private:
    template <class E, class F>
    El listen(detail::Listener listener, F f) {
        if constexpr (requires { f == nullptr; })
            if (f == nullptr) return *this;
        listener.handler = frame_arena().make<F>(std::move(f));
        listener.run = [](void* handler, void* event, Window& window) {
            call(*static_cast<F*>(handler), *static_cast<E*>(event), window);
        };
        return listen(listener);
    }
    El listen(detail::Listener listener);
    El add_view(Entity<View> view);
    El on_drag(detail::Dragged dragged);
    El drag_over(TypeId type, Look look);
    El tooltip(detail::Lazy content);
    double progress(ElementId id, double milliseconds);
};

template <Component C>
detail::Lazy detail::lazy(C component) {
    return {[](void* object, Window& window) -> El { return static_cast<C*>(object)->render(window); },
            frame_arena().make<C>(std::move(component))};
}

El row();
El col();
El grid(int columns);  // of equal width
El text(std::string_view text);
El text(std::string_view text, std::vector<TextMark> marks);
El icon(std::string_view name, double size = 16);  // in the text's color
El picture(Image image, Fit fit = Fit::contain);
// A scroll area of rows of equal height that builds the visible ones alone: f(index).
El list(std::size_t count, double row_height, Fn<El(std::size_t)> f);
// Runs `measured` with its bounds in the window after each layout, then `paint`.
El canvas(Fn<void(Rect, Window&)> measured, Fn<void(Rect, Painter&)> paint = {});

// An icon as a component's field.
struct Icon {
    std::string name{};

    explicit operator bool() const { return !name.empty(); }
    El render(Window&) const { return icon(name); }
};

// A handler that sends the action from the focused element.
template <ActionType Action>
auto dispatch(Action action);

}  // namespace gui
