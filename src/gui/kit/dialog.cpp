#include "gui/kit/dialog.h"

#include <algorithm>

#include "gui/kit/controls.h"
#include "gui/kit/popover.h"
#include "gui/kit/theme.h"
#include "gui/window/window_parts.h"

namespace gui {

namespace {

constexpr double free_room = 32;  // between a large dialog and the edges of its window

struct Dialog {
    Entity<View> view;
    double width;
    Fn<void()> on_dismiss;
    Window::DialogPlace place;
    Focus before;  // has the focus again when the dialog goes
    Focus focus = new_focus();
    bool drawn = false;
    std::optional<double> top;  // as it opened; what its choices add or remove, they do below
    double room = 0;            // the window's height then
};

// The last one is in front.
struct Dialogs {
    std::vector<Dialog> open;
    bool shown = false;       // in the window's layers
    double answered = -1000;  // when a question was
};

bool is_inside(const Element* element, Focus dialog) {
    for (; element; element = element->parent)
        if (element->rare && element->rare->focus == dialog) return true;
    return false;
}

Element* default_button(Window& window, Focus dialog) {
    Element* const button = window.parts().frame.find_focus(window.own<DefaultButton>().focus);
    return is_inside(button, dialog) ? button : nullptr;
}

void dismiss(Window& window) {
    const Fn<void()> on_dismiss = window.own<Dialogs>().open.back().on_dismiss;
    window.close_dialog();
    if (on_dismiss) on_dismiss();
}

void press_key(Key& key, Window& window) {
    const Focus dialog = window.own<Dialogs>().open.back().focus;
    if (key.key == "escape") {
        key.stop();
        dismiss(window);
    } else if (key.key == "enter" && !focus_takes_enter(window)) {
        if (!default_button(window, dialog)) return;
        key.stop();
        // A field hands over what was typed at the end of this turn, before the button acts on it.
        defer([dialog, &window] {
            if (Element* button = default_button(window, dialog)) window.parts().input.click(*button, {});
        });
    }
}

El layer(Window& window) {
    std::vector<Dialog>& open = window.own<Dialogs>().open;
    if (open.empty()) return {};
    const Size room = window.size();
    El all = row();
    for (std::size_t i = 0; i < open.size(); ++i) {
        Dialog& dialog = open[i];
        // Forms stay when a click slips; what has no button to end it goes.
        const auto click_outside = [focus = dialog.focus](Window& window) {
            if (!default_button(window, focus)) dismiss(window);
        };
        if (!std::exchange(dialog.drawn, true))
            defer([focus = dialog.focus, &window] {
                if (window.focus_inside(focus)) return;
                window.focus(focus);
                window.focus_next();
            });
        if (std::exchange(dialog.room, room.height) != room.height) dialog.top.reset();
        const auto opened_at = [i](Rect at, Window& window) {
            std::optional<double>& top = window.own<Dialogs>().open[i].top;
            if (!top) top = at.y0;
        };
        const bool beside = dialog.place == Window::DialogPlace::beside;
        all.add(
            col()
                .id({"layer", dialog.focus.key})  // readers would take one that follows another for the same
                .late(int(100 + i))
                .cover()
                .modal()
                .items(beside ? End : Center)
                .pad(free_room / 2)
                .bg(beside ? transparent : theme().overlay)
                .on_click(click_outside)
                .add(
                    dialog.top ? row().h(*dialog.top - free_room / 2) : row().fill(),
                    floating_panel()
                        .id({"dialog", i})
                        .w(std::min(dialog.width, room.width - free_room))
                        .max_h(room.height - free_room)
                        .shrink(0)
                        .radius(12)
                        .occlude()
                        .focusable(dialog.focus, false)
                        .role(Role::dialog)
                        .on_key(press_key)
                        .add(canvas(opened_at).cover(), col().min_h(0).scroll_y().pad(dialog_padding).add(dialog.view)),
                    row().fill()));
    }
    return all;
}

struct Prompt final : View {
    Text message, detail;
    std::vector<Text> answers;
    Fn<void(std::size_t)> f;
    bool drawn = false;
    // Of one that comes up while people may be at work: when it did, or their last key came.
    std::optional<double> last_key{};

    // What was meant for the drawing answers nothing. Once people have paused, they have seen the question.
    bool is_unseen() const { return last_key && now() - *last_key < 500; }
    void hear_first(Key& key, Window&) {
        if (!is_unseen()) return last_key.reset();
        last_key = now();
        key.stop();
    }
    void choose(std::size_t answer, Window& window) {
        // A double click answers one question, and not the next one as well.
        double& answered = window.own<Dialogs>().answered;
        if (is_unseen() || now() - answered < 500) return;
        answered = now();
        window.close_dialog();
        f(answer);
    }

    El render(Window& window) override {
        if (!std::exchange(drawn, true)) defer([&window] { window.focus(window.own<DefaultButton>().focus); });
        El words = col().gap(6).add(text(message).font(15, 20, 600).role(Role::heading, message));
        if (!detail.empty()) words.add(text(detail).font(13, 18).color(theme().muted_foreground));
        // The first answer is the one to expect, and stands where every dialog has it: last.
        El buttons = row().wrap().gap(8).justify(End);
        for (std::size_t i = answers.size(); i-- != 0;)
            buttons.add(Button{
                .id = {"answer", i},
                .label = answers[i],
                .kind = i == 0 ? ButtonKind::primary : ButtonKind::normal,
                .on_click = bind(&Prompt::choose, i)});
        return col().gap(20).on_key_capture(bind(&Prompt::hear_first)).add(words, buttons);
    }
};

}  // namespace

double dialog_room(Window& window) { return window.size().height - free_room - 2 * dialog_padding; }

bool focus_takes_enter(Window& window) {
    const Element* element = window.parts().frame.find_focus(window.focused());
    if (!element || !hears(*element, detail::Hears::click)) return false;
    const Role role = element->rare->accessible.role;
    return role != Role::check_box && role != Role::toggle;
}

void Window::open_dialog(Entity<View> view, double width, Fn<void()> on_dismiss, DialogPlace place) {
    Dialogs& dialogs = own<Dialogs>();
    if (!std::exchange(dialogs.shown, true)) add_layer(layer);
    dialogs.open.push_back({std::move(view), width, std::move(on_dismiss), place, parts_->input.drawn_focus()});
    refresh();
}

void Window::close_dialog(const View* view) {
    std::vector<Dialog>& open = own<Dialogs>().open;
    const auto found = std::ranges::find_if(
        open.rbegin(), open.rend(), [&](const Dialog& one) { return !view || one.view.get() == view; });
    if (found == open.rend()) return;
    const Dialog closed = std::move(*found);
    const auto above = open.erase(std::next(found).base());
    if (above == open.end())
        focus(closed.before);
    else
        above->before = closed.before;
    refresh();
}

bool Window::dialog_open() const { return !const_cast<Window*>(this)->own<Dialogs>().open.empty(); }

void Window::prompt(Text message, Text detail, std::vector<Text> answers, Fn<void(std::size_t)> f) {
    const auto prompt = make<Prompt>();
    prompt->message = std::move(message);
    prompt->detail = std::move(detail);
    prompt->answers = std::move(answers);
    prompt->f = std::move(f);
    if (app().runs_late()) prompt->last_key = now();
    open_dialog(prompt, 420, [f = prompt->f, last = prompt->answers.size() - 1] { f(last); });
}

}  // namespace gui
