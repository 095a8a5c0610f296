#include "ui/checklist.h"

#include <algorithm>

#include "gui/kit/popover.h"
#include "ui/colors.h"
#include "ui/text_button.h"
#include "ui/type_scale.h"

using namespace gui;

El Checklist::header() const {
    const UiColors& c = colors();
    El header = row().items(Center).gap(8).add(text_in(type::body_bold, title).fill().color(c.text));
    if (!on_close) return header;
    const Text name = tr("Close the guide");
    return header.add(
        on_press(row().id("close").size(28).shrink(0).center().radius(6), on_close)
            .color(c.text_muted)
            .cursor(Cursor::hand)
            .hover(look().color(c.text).bg(c.hover))
            .focus_ring(keyboard_ring())
            .role(Role::button, name)
            .tooltip(Tip{.title = name, .binding = "escape"})
            .add(icon("x")));
}

El Checklist::step(std::size_t index, bool is_current) const {
    const UiColors& c = colors();
    const ChecklistStep& step = steps[index];
    El marker = with_type_style(row(), type::small_bold).size(20).shrink(0).center().radius(10);
    if (is_current)
        marker.border(2, c.text).color(c.text);
    else
        marker.bg(c.inset).color(c.text_muted);
    if (step.done)
        marker.add(icon("check", 12));
    else
        marker.add(std::to_string(index + 1));

    El words = col().fill().gap(2).add(text_in(type::body, step.title).color(step.done ? c.text_muted : c.text));
    if (is_current && !hint.empty()) words.add(text_in(type::small, hint).color(c.text_muted));
    return row().items(Start).gap(10).pad_y(5).add(marker, words);
}

El Checklist::render(Window&) const {
    const auto current = std::ranges::find(steps, false, &ChecklistStep::done);
    El card =
        col()
            .id(id)
            .occlude()
            .w(288)
            .max_w(full)
            .pad(14)
            .gap(6)
            .radius(12)
            .bg(colors().surface)
            .shadow(floating_shadows())
            .add(header());
    for (auto at = steps.begin(); at != steps.end(); ++at)
        card.add(step(std::size_t(at - steps.begin()), at == current));
    if (current == steps.end() && on_close)
        card.add(row()
                     .pad({.top = 6})
                     .justify(End)
                     .add(TextButton{.id = id.text() + "-done", .label = tr("Done"), .on_click = on_close}));
    return card;
}
