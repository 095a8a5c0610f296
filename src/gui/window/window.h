// A window: draws its view, keeps what outlives frames, and sends input to the elements.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "gui/element/element.h"
#include "gui/window/app.h"

namespace gui {

struct TextClient;

// What pens tell beyond the pointer's position. Readers take samples out.
struct PenInput {
    std::deque<PenSample> samples;  // the latest 1024, oldest first
    std::optional<bool> inverted;
};

class Window {
public:
    Window(WindowOptions options, Entity<View> view);
    ~Window();
    Window(const Window&) = delete;

    Size size() const;     // of the content, in logical pixels
    double scale() const;  // device pixels in one of them
    std::string_view title() const;
    void title(std::string_view title);
    bool active() const;
    bool maximized() const;
    void minimize();
    void zoom();                                   // maximizes, or restores
    void activate(const std::string& token = {});  // to the front, with the desktop's leave where it gave one
    bool full_screen() const;
    void full_screen(bool on);
    void close();
    Rect frame_on_screen() const;              // to open it there again, as before it filled the screen
    Subscription on_active(Fn<void()> f);      // when it becomes active or inactive
    Subscription on_appearance(Fn<void()> f);  // when the desktop turns light or dark
    // Asked before the person closes the window; false keeps it open.
    void on_close(Fn<bool()> may_close);

    // One more frame, also when called while painting.
    void refresh();

    // While a component or view renders, for the element that it draws under this id:
    // a value that is kept as long as the element is drawn; `initial` is the value, or makes it,
    template <class T, class Initial = T>
    State<T> state(const ElementId& id, Initial&& initial = {});
    // what can hold its focus, and how far an animation is, from 0 to 1, that began when it was first asked for.
    Focus focus_handle(const ElementId& id);
    double progress(const ElementId& id, double milliseconds);

    Focus focused() const;
    void focus(Focus focus);
    bool focus_inside(Focus focus) const;                  // on the element or one inside it
    bool shows_focus(Focus focus) const;                   // it has the focus, and by keyboard
    bool focus_in_field() const;                           // keys type into a text field
    bool focus_in_modal() const;                           // a popover or dialog has it
    Subscription on_focus(Focus focus, Fn<void(bool)> f);  // at once when it comes (true) or goes
    void focus_next();
    void focus_previous();

    // From the focused element up to the root, or from another one.
    void dispatch(const AnyAction& action);
    void dispatch(const AnyAction& action, Focus from);
    bool handles(const AnyAction& action) const;  // whether a listener waits for it

    // During layout or painting, for this frame alone: presses, moves and releases anywhere: f(Mouse&, Window&).
    void listen(Phase phase, Fn<void(Mouse&, Window&)> f);
    // The same for whoever takes typed text, over the area where it appears.
    void accept_text(Rect area, TextClient& client);
    PenInput& pen();
    Point pointer() const;
    bool drags() const;       // a button is held
    double last_key() const;  // when one was pressed, on the clock of `now`
    // Screen readers fall silent at every key. How long it takes until nobody types any more, and whether somebody did
    // while readers said these words, which they began then.
    double until_pause() const;
    bool has_cut_off(std::string_view words, double began) const;

    // Inside the callbacks of a canvas: the font around it, and scrolling the area around it until the canvas stands at
    // the top. The latter after layout alone.
    FontStyle font() const;
    void scroll_here();

    // Layers that are drawn above the view in every frame; an empty element is left out.
    void add_layer(Fn<El(Window&)> layer);
    // A value of each type that belongs to this window.
    template <class T>
    T& own();

    // Dialogs and prompts, one on top of the other. Those beside what they change stand at the right and dim nothing.
    enum class DialogPlace : std::uint8_t { middle, beside };
    void open_dialog(Entity<View> view, double width, Fn<void()> on_dismiss = {},
                     DialogPlace place = DialogPlace::middle);
    void close_dialog(const View* view = nullptr);  // the one in front, or the one with this view
    bool dialog_open() const;
    // f gets the index of the chosen answer; the first is the one most people want. Escape gives the last one.
    void prompt(Text message, Text detail, std::vector<Text> answers, Fn<void(std::size_t)> f);

    // For this layer alone: what stands behind a window.
    struct Parts;
    Parts& parts() const { return *parts_; }

private:
    std::shared_ptr<void> kept(std::uint64_t id, TypeId type, const std::function<std::shared_ptr<void>()>& make);
    std::shared_ptr<void>& own(TypeId type);

    std::unique_ptr<Parts> parts_;
};

// Takes typed text and answers an input method. Offsets count UTF-16 units.
struct TextClient {
    struct Range {
        std::size_t start = 0, end = 0;
        bool operator==(const Range&) const = default;
    };
    struct Selection : Range {
        bool reversed = false;  // the caret stands at its start
    };

    TextClient();
    virtual ~TextClient();
    TextClient(const TextClient&) = delete;

    virtual std::optional<Selection> selected_range() = 0;
    virtual std::optional<Range> marked_range() = 0;  // what is being composed
    // `adjusted` is the range whose text this is, without half characters.
    virtual std::optional<std::string> text_for_range(Range range, Range& adjusted) = 0;
    // Without a range: the marked text, else the selection.
    virtual void replace_text(std::optional<Range> range, std::string_view text) = 0;
    virtual void replace_and_mark_text(std::optional<Range> range, std::string_view text,
                                       std::optional<Range> selected) = 0;
    virtual void unmark_text() = 0;
    virtual std::optional<Rect> bounds_for_range(Range range, Rect area) = 0;
    virtual std::optional<std::size_t> character_index_for_point(Point point) = 0;
    virtual void hand_over() {}  // what was typed counts now: the person turns to something else

private:
    friend class Window;
    std::shared_ptr<TextClient*> alive_;  // so that a window never asks one that is gone
};

float text_width(std::string_view text, const FontStyle& font);  // on one line
// Where the caret stands before each byte and at the end.
std::vector<float> caret_places(std::string_view text, const FontStyle& font);

template <class T>
void State<T>::set(T value) const {
    if constexpr (std::equality_comparable<T>)
        if (*value_ == value) return;
    *value_ = std::move(value);
    refresh_windows();
}

template <class T, class Initial>
State<T> Window::state(const ElementId& id, Initial&& initial) {
    return State<T>(std::static_pointer_cast<T>(kept(id.hash(), type_id<T>(), [&]() -> std::shared_ptr<void> {
        if constexpr (std::is_invocable_v<Initial&>)
            return std::make_shared<T>(initial());
        else
            return std::make_shared<T>(std::forward<Initial>(initial));
    })));
}

template <class T>
T& Window::own() {
    std::shared_ptr<void>& value = own(type_id<T>());
    if (!value) value = std::make_shared<T>();
    return *static_cast<T*>(value.get());
}

template <ActionType Action>
auto dispatch(Action action) {
    return [action = std::move(action)](Window& window) { window.dispatch(action); };
}

}  // namespace gui
