#include "ui/toast.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "gui/core/job.h"
#include "gui/window/window.h"
#include "ui/colors.h"
#include "ui/easing.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

struct ToastState {
    int count = 0;  // the number of the latest
    int sticky = 0;
    std::optional<Toast> current;
    Text said;                  // by readers: also the one before, which a key has cut off
    bool must_be_said = false;  // else people wouldn't know what they can take back
    int told = 0;               // how often readers began to say one
    double told_at = 0;         // the last time
    bool is_cut = false;        // by the next key

    void tell() {
        ++told;
        told_at = now();
        is_cut = false;
    }
};

ToastState& state() {
    if (!global<ToastState>()) set_global(ToastState{});
    return *global<ToastState>();
}

El toast_button(ElementId id, Press press) {
    const UiColors& c = colors();
    return on_press(row().id(id).h(28).shrink(0).center().radius(6), std::move(press))
        .cursor(Cursor::hand)
        .hover(look().bg(c.inverse_hover))
        .pressed(look().bg(c.inverse_pressed))
        .focus_ring(keyboard_ring());
}

El notice(ElementId id, const Text& message, int told = 0) {
    const UiColors& c = colors();
    return with_type_style(row(), type::body)
        .id(id)
        .items(Center)
        .gap(12)
        .pad({8, 8, 8, 14})
        .min_w(0)
        .max_w(560)
        .radius(10)
        .bg(c.inverse_surface)
        .color(c.inverse_text)
        .shadow(covering_shadows())
        .occlude()
        .role(Role::status, message, {}, static_cast<std::uint64_t>(told));
}

El word_button(ElementId id, const Text& label, Press press) {
    return toast_button(id, std::move(press))
        .pad_x(10)
        .nowrap()
        .role(Role::button, label)
        .add(text_in(type::body_medium, label));
}

El toast_notice(const ToastState& toasts, double risen) {
    const UiColors& c = colors();
    const Toast& toast = *toasts.current;
    const El symbol = toast.symbol ? icon(toast.symbol.name)
                                   : icon("circle-alert").color(toast.sticky ? c.inverse_danger : c.inverse_text);
    El all = notice("toast", toasts.said, toasts.told).opacity(risen).add(symbol, text(toast.message).min_w(0));
    if (toast.action)
        all.add(word_button("toast-action", toast.action->label, [run = toast.action->run](Window& window) {
            dismiss_toast();
            if (run) run(window);
        }));
    return all.add(
        toast_button("toast-close", [] { dismiss_toast(); })
            .w(28)
            .role(Role::button, tr("Dismiss"))
            .tooltip(Tip{.title = tr("Dismiss")})
            .add(icon("x", 14)));
}

El job_notice(std::size_t index, const std::shared_ptr<RunningJob>& job) {
    constexpr double width = 96;
    const UiColors& c = colors();
    El all = notice({"job", index}, job->name).add(text(job->name).min_w(0).ellipsis());
    if (const auto part = job->progress.part())
        all.add(row()
                    .id("job-part")
                    .size(width, 4)
                    .shrink(0)
                    .radius(2)
                    .clip()
                    .bg(c.inverse_pressed)
                    .add(row().size(width * std::clamp(*part, 0.0, 1.0), 4).bg(c.inverse_text)));
    if (!job->can_stop) return all.add(row().w(2));
    return all.add(word_button("job-stop", tr("Cancel"), [job] {
        job->progress.stop();
        refresh_windows();
    }));
}

Toast joined(const Toast& open, Toast added) {
    const std::string_view before = open.message, words = added.message;
    added.message = before.contains(words) ? std::string(before) : fmt::format("{} {}", before, words);
    added.sticky |= open.sticky;
    if (!added.action) added.action = open.action;
    return added;
}

// What is over sooner needs no notice.
bool takes_long(const RunningJob& job) { return now() - job.since >= 1000 && !job.progress.stopped(); }

}  // namespace

// But not before readers have said what a key has cut off.
static void dismiss_later(int number) {
    constexpr double shown_for = 8000;
    after(shown_for, [number] {
        if (!state().current || state().count != number) return;
        if (state().is_cut) return dismiss_later(number);
        dismiss_toast();
    }).detach();
}

void show_toast(Toast toast) {
    ToastState& toasts = state();
    const int number = ++toasts.count;
    if (toast.joins && toasts.current && toasts.current->joins) toast = joined(*toasts.current, std::move(toast));
    const bool sticky = toast.sticky;
    toasts.sticky += sticky;
    const auto cuts = [&](const Window* window) { return window->has_cut_off(toasts.said, toasts.told_at); };
    const bool adds =
        toasts.current && (toasts.is_cut || (toasts.must_be_said && std::ranges::any_of(windows(), cuts)));
    toasts.said = adds ? Text(fmt::format("{} {}", toasts.said.shown(), toast.message.shown())) : toast.message;
    toasts.must_be_said = adds || toast.action;
    toasts.current = std::move(toast);
    toasts.tell();
    refresh_windows();
    if (!sticky) dismiss_later(number);
}

void dismiss_toast() {
    if (!state().current) return;
    state().current.reset();
    refresh_windows();
}

int sticky_toasts() { return state().sticky; }

// Whoever types on, perhaps with letters meant for a text that they have deleted, hears as soon as they pause what they
// can take back. Gives how long that takes, or 0.
static double tell_again(ToastState& toasts, const Window& window) {
    toasts.is_cut |= toasts.must_be_said && window.has_cut_off(toasts.said, toasts.told_at);
    const double left = toasts.is_cut ? window.until_pause() : 0;
    if (toasts.is_cut && left == 0) toasts.tell();
    return left;
}

El toast_view(Window& window) {
    struct NextLook {
        Subscription timer, pause;
    };
    El all = col().items(Center).gap(8);
    std::set<std::string_view> named;  // a file that is saved again and again has one notice
    int room = 5;                      // more would cover the drawing: the next ones show when these are done
    for (std::size_t i = 0; i != running_jobs().size() && room != 0; ++i) {
        const std::shared_ptr<RunningJob>& job = running_jobs()[i];
        if (!takes_long(*job) || (!job->can_stop && !named.insert(job->name).second)) continue;
        all.add(job_notice(i, job));
        --room;
    }
    const bool waits = !running_jobs().empty();
    window.own<NextLook>().timer = waits ? after(100, refresh_windows) : Subscription();

    double below = 0;
    ToastState& toasts = state();
    if (toasts.current && toasts.current->holds && !toasts.current->holds()) toasts.current.reset();
    if (toasts.current) {
        const double left = tell_again(toasts, window);
        window.own<NextLook>().pause = left > 0 ? after(left, refresh_windows) : Subscription();
        const double risen = ease_decelerate(window.progress({"toast", toasts.count}, reduced_motion() ? 80 : 160));
        if (!reduced_motion()) below = (1 - risen) * 12;
        all.add(toast_notice(toasts, risen));
    } else if (!waits) {
        return {};
    }
    return row().at({.right = 0, .bottom = 20 - below, .left = 0}).pad_x(16).justify(Center).add(all);
}
