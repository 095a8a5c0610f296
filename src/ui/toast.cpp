#include "ui/toast.h"

#include "gui/core/app.h"
#include "gui/element/window.h"
#include "ui/colors.h"
#include "ui/easing.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

struct ToastState {
    int count = 0;  // the number of the latest
    std::optional<Toast> current;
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

}  // namespace

void show_toast(Toast toast) {
    constexpr double shown_for = 8000;
    ToastState& toasts = state();
    const int number = ++toasts.count;
    const bool sticky = toast.sticky;
    toasts.current = std::move(toast);
    refresh_windows();
    if (sticky) return;
    after(shown_for, [number] {
        if (state().count == number) dismiss_toast();
    }).detach();
}

void dismiss_toast() {
    if (!state().current) return;
    state().current.reset();
    refresh_windows();
}

El toast_view(Window& window) {
    const ToastState& toasts = state();
    if (!toasts.current) return {};
    const UiColors& c = colors();
    const Toast& toast = *toasts.current;
    const El symbol = toast.symbol ? icon(toast.symbol.name)
                                   : icon("circle-alert").color(toast.sticky ? c.inverse_danger : c.inverse_text);
    const double risen = ease_decelerate(window.progress({"toast", toasts.count}, reduced_motion() ? 80 : 160));

    El notice = with_type_style(row(), type::body)
                    .id("toast")
                    .items(Center)
                    .gap(12)
                    .pad({8, 8, 8, 14})
                    .min_w(0)
                    .max_w(560)
                    .radius(10)
                    .bg(c.inverse_surface)
                    .color(c.inverse_text)
                    .shadow(covering_shadows())
                    .opacity(risen)
                    .occlude()
                    .role(Role::status, toast.message)
                    .add(symbol, text(toast.message).min_w(0));
    if (toast.action)
        notice.add(toast_button("toast-action",
                                [run = toast.action->run](Window& window) {
                                    dismiss_toast();
                                    if (run) run(window);
                                })
                       .pad_x(10)
                       .nowrap()
                       .role(Role::button, toast.action->label)
                       .add(text_in(type::body_medium, toast.action->label)));
    notice.add(toast_button("toast-close", [] { dismiss_toast(); })
                   .w(28)
                   .role(Role::button, tr("Dismiss"))
                   .tooltip(Tip{.title = tr("Dismiss")})
                   .add(icon("x", 14)));
    const double below = reduced_motion() ? 0 : (1 - risen) * 12;
    return row().at({.right = 0, .bottom = 20 - below, .left = 0}).pad_x(16).justify(Center).add(notice);
}
