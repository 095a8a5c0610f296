// One lesson, from its title to the way to its neighbours.
#include <fmt/format.h>

#include "gui/kit/controls.h"
#include "shell/learn/markup.h"
#include "shell/learn/panel.h"
#include "ui/colors.h"
#include "ui/looks.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

El steps_list(const Lesson& lesson) {
    return col().gap(12).each(lesson.steps, [](const Tr& step, std::size_t i) {
        const El number =
            row()
                .size(22)
                .shrink(0)
                .center()
                .margin({.top = 1})
                .radius(11)
                .bg(colors().accent_tint)
                .color(colors().accent_text)
                .add(text_in(type::small_bold, fmt::to_string(i + 1)));
        return row().items(Start).gap(12).add(
            number, col().fill().min_w(0).add(with_type_style(marked_text(step), type::article)));
    });
}

El good_to_know(const Lesson& lesson) {
    return row()
        .items(Start)
        .gap(10)
        .pad_x(14)
        .pad_y(12)
        .radius(10)
        .bg(colors().info_tint)
        .add(icon("lightbulb").color(colors().info),
             col().fill().min_w(0).gap(2).add(
                 text_in(type::body_bold, tr("Good to know")), with_type_style(marked_text(lesson.note), type::body)));
}

El body(const Lesson& lesson) {
    El all = col().w(full).gap(16);
    for (const Tr& paragraph : lesson.paragraphs) all.add(marked_text(paragraph).font(14, 22));
    return all.add(steps_list(lesson), good_to_know(lesson));
}

Tr section_name(const Lesson& lesson) { return *lesson.section.english ? lesson.section : tr("Start here"); }

}  // namespace

El LearnPanel::article(const Lesson& lesson) {
    if (!wide_)
        return col()
            .id("learn-article")
            .size(full)
            .pad(16)
            .gap(16)
            .scroll_y(scrolled_)
            .add(header(lesson), heading(lesson), practice(lesson), body(lesson), neighbours(lesson));
    if (width < 760)
        return col()
            .id("learn-article")
            .w(full)
            .gap(20)
            .add(header(lesson), heading(lesson), practice(lesson), body(lesson), section_list(lesson),
                 neighbours(lesson));
    const El main = col().fill().min_w(0).max_w(640).gap(24).add(heading(lesson), body(lesson), neighbours(lesson));
    const El side = col().w(264).shrink(0).gap(24).add(practice(lesson), section_list(lesson));
    return col().id("learn-article").w(full).gap(20).add(header(lesson), row().items(Start).gap(40).add(main, side));
}

El LearnPanel::header(const Lesson& lesson) {
    const std::string place =
        fill(tr("Guide {n} of {all}"),
             {{"n", fmt::to_string(&lesson - lessons().data() + 1)}, {"all", fmt::to_string(lessons().size())}});
    const El back =
        on_press(row().id("learn-back"), bind(&LearnPanel::open, nullptr))
            .h(28)
            .items(Center)
            .gap(4)
            .pad_x(8)
            .margin({.left = -8})
            .radius(6)
            .cursor(Cursor::hand)
            .hover(look().bg(colors().hover))
            .focus_ring(keyboard_ring())
            .role(Role::button, tr("All guides"))
            .add(icon("chevron-left"), text_in(type::body, tr("All guides")));
    return row().items(Center).justify(Between).gap(8).add(
        back, text_in(type::small, place).color(colors().text_subtle));
}

El LearnPanel::heading(const Lesson& lesson) {
    return col().gap(8).add(
        text_in(type::small_bold, section_name(lesson)).color(colors().accent_text),
        text_in(wide_ ? type::large_heading : type::heading, lesson.title).role(Role::heading, lesson.title),
        text_in(type::article, lesson.summary).color(colors().text_muted), facts_row(lesson, false).margin({.top = 4}));
}

El LearnPanel::practice(const Lesson& lesson) {
    El all = col().w(full).gap(wide_ ? 12 : 16).add(demo_);
    all.add(picture(lesson, 0, 0).shadow(wide_ ? raised_shadows() : Shadows()));
    if (!lesson.show_me) return all;
    const El button = row().add(Button{
        .id = "learn-show-me",
        .label = tr("Show me"),
        .icon = {"play"},
        .kind = ButtonKind::primary,
        .on_click = bind(&LearnPanel::show_me)});
    if (!wide_) return all.add(button);
    const Tr hint = tr("Opens a file to practise on and shows where to begin.");
    return all.add(col().gap(6).add(button, text_in(type::small, hint).color(colors().text_muted)));
}

void LearnPanel::show_me() {
    const auto editor = editor_.lock();
    if (editor && shown) ::show_me(*editor, *shown);
}

El LearnPanel::section_list(const Lesson& lesson) {
    const UiColors& c = colors();
    const auto entry = [&](const Lesson* other) {
        El one =
            link(row().id("aside-" + std::string(other->id)), *other)
                .items(Center)
                .gap(8)
                .pad_x(8)
                .pad_y(6)
                .radius(6)
                .add(icon(is_read(*other) ? "circle-check" : "circle", 14).color(c.text_subtle),
                     text_in(type::body, other->title).min_w(0));
        return other == &lesson ? one.bg(c.surface).shadow(raised_shadows()) : one.hover(look().bg(c.hover));
    };
    return col().gap(2).add(
        text_in(type::small_bold, section_name(lesson)).color(c.accent_text).pad_x(8).margin({.bottom = 4}),
        col().gap(2).each(section_of(lesson), entry));
}

El LearnPanel::neighbours(const Lesson& lesson) {
    const auto cell = [&](const char* id, Tr label, const Lesson* other, bool is_next) {
        if (!other) return col();
        const El arrow = icon(is_next ? "chevron-right" : "chevron-left", 14);
        El way = row().items(Center).gap(4).color(colors().text_muted);
        const El words = text_in(type::small, label);
        is_next ? way.add(words, arrow) : way.add(arrow, words);
        return link(col().id(id), *other)
            .items(is_next ? End : Start)
            .gap(2)
            .pad_x(14)
            .pad_y(10)
            .radius(10)
            .border(1, colors().border)
            .hover(look().bg(colors().hover))
            .add(way, text_in(type::body_bold, other->title).text_align(is_next ? End : Start));
    };
    const Lesson* first = lessons().data();
    const Lesson* last = first + lessons().size() - 1;
    return grid(width < 420 ? 1 : 2)
        .gap(12)
        .add(cell("learn-previous", tr("Previous"), &lesson == first ? nullptr : &lesson - 1, false),
             cell("learn-next", tr("Next"), &lesson == last ? nullptr : &lesson + 1, true));
}
