#include "shell/home/welcome.h"

#include "base/version.h"
#include "shell/home/cards.h"
#include "shell/settings/pages.h"
#include "ui/colors.h"
#include "ui/text_button.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

El answer(const char* id, const char* symbol, const Text& title, const Text& detail, bool selected, Press choose) {
    const UiColors& c = colors();
    const El tile = row().size(40).shrink(0).center().radius(12).bg(c.inset).color(c.text_muted).add(icon(symbol, 20));
    El card =
        pressable(row().id(id), choose, title, detail)
            .role(Role::radio, title, detail)
            .checked(selected)
            .w(full)
            .items(Start)
            .gap(14)
            .pad(14)
            .radius(12)
            .border(1, selected ? c.accent : c.border)
            .add(tile, card_title(title, detail).fill().gap(2));
    return selected ? card.bg(c.accent_tint) : card.hover(look().bg(c.hover));
}

El question(const Text& words, El control) {
    return col().fill().min_w(0).gap(6).add(text_in(type::small_bold, words).color(colors().text_muted), control);
}

El skip_button(const Press& skip) {
    const UiColors& c = colors();
    return pressable(row().id("welcome-skip"), skip, tr("Skip"))
        .h(28)
        .shrink(0)
        .items(Center)
        .pad_x(10)
        .radius(6)
        .color(c.text_muted)
        .hover(look().bg(c.hover).color(c.text))
        .tooltip(Tip{.title = tr("Skip"), .binding = "escape"})
        .add(text_in(type::body, tr("Skip")));
}

El header(const std::string& title, const Press& skip) {
    return row()
        .items(Center)
        .gap(14)
        .margin({.bottom = 18})
        .add(art_tile("pen-tool", 40),
             col().fill().min_w(0).add(
                 text_in(type::heading, title),
                 text_in(type::body, tr("Two quick questions and you are ready.")).color(colors().text_muted)),
             skip_button(skip));
}

El answers(bool advanced, const Fn<void(bool advanced)>& choose) {
    return col()
        .gap(10)
        .role(Role::radio_group, tr("How do you want to start?"))
        .add(answer("new", "compass", fill(tr("I am new to {craft}"), {{"craft", tr("drawing and design")}}),
                    tr("Simple mode with labelled tools, a short tour and step-by-step guides. Switch any time."),
                    !advanced, [choose] { choose(false); }),
             answer("pro", "sliders-horizontal", tr("I have used apps like this before"),
                    tr("Advanced mode with every tool and panel. Switch any time in the title bar."), advanced,
                    [choose] { choose(true); }));
}

El language_and_appearance() {
    return row()
        .gap(16)
        .margin({.top = 18})
        .add(question(tr("Language"), language_control("welcome-language")),
             question(tr("Appearance"), appearance_control("welcome-appearance", false)));
}

}  // namespace

El Welcome::render(Window& window) const {
    const UiColors& c = colors();
    const auto end = [finish = finish](bool start) {
        return [finish, start](Window& window) { finish(start, window); };
    };
    const auto key = [end](Key& key, Window& window) {
        if (key.key != "escape" || key.repeat) return;
        key.stop();
        end(false)(window);
    };
    const El start =
        row()
            .justify(End)
            .margin({.top = 24})
            .add(TextButton{.id = "welcome-start",
                            .label = tr("Start", "button"),
                            .on_click = end(true),
                            .size = ButtonSize::large});
    const std::string title = fill(tr("Welcome to {app}"), {{"app", app_name}});

    const Focus focus = window.focus_handle("welcome-sheet");
    const auto arrived = window.state<bool>("welcome-sheet");
    if (!*arrived && !window.dialog_open()) {
        arrived.quietly() = true;
        window.focus(focus);
    }
    return row().id("welcome").late().cover().modal().center().pad(16).bg(c.scrim).on_key(key).add(
        col()
            .id("welcome-sheet")
            .w(580)
            .max_w(full)
            .pad(28)
            .radius(16)
            .bg(c.surface)
            .color(c.text)
            .shadow(covering_shadows())
            .occlude()
            .focusable(focus, false)
            .role(Role::dialog, title, tr("Two quick questions and you are ready."))
            .add(header(title, end(false)),
                 text_in(type::small_bold, tr("How do you want to start?")).margin({.bottom = 8}).color(c.text_muted),
                 answers(advanced, choose), language_and_appearance(), start));
}
