/*
 * Builds the lesson panel as a tree of elements on each render: the list, or the article of the
 * lesson that `shown` points to. The list is grouped by section while the search field holds
 * nothing but white space, and comes ranked from find_lessons otherwise. Pressing a card leads
 * through link to open, which changes `shown` and notifies. `wide_` and `width` together decide
 * how many columns the cards get and how large their pictures are.
 */
#include "shell/learn/panel.h"

#include <fmt/format.h>

#include <algorithm>

#include "editor/content/demos.h"
#include "gui/kit/popover.h"
#include "text/characters.h"
#include "ui/colors.h"
#include "ui/empty_state.h"
#include "ui/looks.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

El fact(const char* symbol, std::string_view words) {
    return row().items(Center).gap(4).add(icon(symbol, 14), text_in(type::small, words));
}

El section_heading(std::string_view name, std::string_view trailing = {}) {
    return row()
        .items(Center)
        .justify(Between)
        .gap(12)
        .add(text_in(type::title, name).role(Role::heading, name))
        .add(trailing.empty() ? El() : text_in(type::small, trailing).color(colors().text_muted));
}

// As many columns of that width as there is room for, with a gap between them.
int columns(double room, double width, double gap, std::size_t most) {
    // n columns take n * width + (n - 1) * gap, so one gap is added to the room before dividing. A
    // room of 640 with columns of 200 and a gap of 16 gives 656 / 216 = 3.04, so 3. `most` has to
    // be at least 1, since clamp needs its bounds in order.
    return std::clamp(int((room + gap) / (width + gap)), 1, int(most));
}

}  // namespace

LearnPanel::LearnPanel(const Entity<Editor>& editor, bool wide) : editor_(editor), wide_(wide) {}

void LearnPanel::open(const Lesson* lesson) {
    if (lesson) {
        mark_read(*lesson);
        scrolled_.set(0);
        // Compared before `shown` changes below. Opening the lesson that is already shown keeps
        // its player; coming back to it from the list makes a new one, as `shown` was null in
        // between.
        if (lesson != shown) demo_ = demo_player(lesson->id);
    }
    shown = lesson;
    notify();
}

El LearnPanel::render(Window&) { return shown ? article(*shown) : list(); }

El LearnPanel::list() {
    El found;
    if (trim_white_space(search->text()).empty())
        found = browse();
    else if (const auto lessons = find_lessons(search->text()); !lessons.empty())
        found = cards(lessons);
    else
        found = row().add(EmptyState{
            .id = "learn-empty",
            .icon = {"search"},
            .title = tr("No guide matches that word."),
            .body = tr("Try another word, or clear the search to see every guide.")});
    if (wide_) return found;
    return col()
        .id("learn-list")
        .size(full)
        .gap(16)
        .pad(16)
        .scroll_y(scrolled_)
        .add(row().shrink(0).add(TextField{.input = search, .id = "learn-search", .leading = icon("search")}), found);
}

El LearnPanel::browse() {
    El all = col().gap(28);
    for (const Lesson& lesson : lessons()) {
        const std::vector<const Lesson*> section = section_of(lesson);
        // section_of keeps the order of lessons(), so a section is built when the loop meets its
        // first lesson and skipped at the others, even if they are not adjacent. Addresses are
        // compared, which relies on lessons() giving the same objects at each call.
        if (section[0] != &lesson) continue;
        if (!lesson.section.text().empty()) {
            all.add(col().gap(12).add(section_heading(lesson.section), cards(section)));
            continue;
        }
        const auto done = std::ranges::count_if(section, [](const Lesson* one) { return is_read(*one); });
        const std::string progress =
            fill(tr("{done} of {all} read"), {{"done", fmt::to_string(done)}, {"all", fmt::to_string(section.size())}});
        // The limit follows the number of lessons within 2 to 4. Five lessons in a width of 1000
        // get 1016 / 216 = 4 columns. Numbered cards need two columns or more; a single column
        // keeps the plain ones.
        const int across = wide_ ? columns(width, 200, 16, std::clamp<std::size_t>(section.size(), 2, 4)) : 1;
        El first = cards(section);
        if (across > 1)
            first = grid(across).gap(16).each(
                section, [&](const Lesson* one, std::size_t i) { return start_card(*one, i + 1); });
        all.add(col().gap(12).add(section_heading(tr("Start here"), progress), first));
    }
    return all;
}

El LearnPanel::cards(const std::vector<const Lesson*>& lessons) {
    constexpr double gap = 12;
    const int across = wide_ ? columns(width, 300, gap, 2) : 1;
    // Measures one card after the gaps are taken out. A width of 700 gives two columns of (700 -
    // 12) / 2 = 344, which get the larger picture; at 680 they are 334 wide and get the small one.
    const bool narrow = !wide_ || (width - (across - 1) * gap) / across < 340;
    return grid(across).gap(gap).each(lessons, [&](const Lesson* lesson) { return card(*lesson, narrow); });
}

El LearnPanel::card(const Lesson& lesson, bool narrow) {
    const El words = col().fill().min_w(0).pad_y(2).gap(4).add(
        text_in(type::body_bold, lesson.title), text_in(type::small, lesson.summary).color(colors().text_muted),
        facts_row(lesson, true));
    return link(row().id(lesson.id), lesson)
        .items(Start)
        .gap(14)
        .pad(narrow ? 8 : 10)
        .radius(10)
        .bg(colors().surface)
        .shadow(raised_shadows())
        .hover(look().shadow(floating_shadows()))
        .add(narrow ? picture(lesson, 72, 45) : picture(lesson, 112, 70), words);
}

El LearnPanel::start_card(const Lesson& lesson, std::size_t number) {
    const UiColors& c = colors();
    const El badge =
        row()
            .size(22)
            .center()
            .radius(11)
            .at({.top = 8, .left = 8})
            .bg(c.surface)
            .shadow(raised_shadows())
            .add(text_in(type::small_bold, fmt::to_string(number)));
    const El words = col().grow().pad(12).gap(4).add(
        text_in(type::body_bold, lesson.title), text_in(type::small, lesson.summary).color(c.text_muted).grow(),
        facts_row(lesson, true));
    return link(col().id(lesson.id), lesson)
        .radius(12)
        .bg(c.surface)
        .shadow(raised_shadows())
        .hover(look().shadow(floating_shadows()))
        .add(picture(lesson, 0, 0).radius(12, 12, 0, 0), words, badge);
}

El LearnPanel::link(El element, const Lesson& lesson) {
    // The press carries the lesson's address, so the lesson has to outlive the element. The cards
    // pass ones that live in lessons().
    return on_press(element, bind(&LearnPanel::open, &lesson))
        .cursor(Cursor::hand)
        .focus_ring(keyboard_ring())
        .role(Role::link, lesson.title);
}

// Without a size it is as wide as its place.
El LearnPanel::picture(const Lesson& lesson, double width, double height) {
    // Two pixels for each unit of width: 72 asks for 144, 112 for 224.
    const int pixels = width == 0 ? 640 : int(2 * width);
    const std::string name = fmt::format("{} {} {}", lesson.id, pixels, int(language()));  // its words are translated
    const Image image = pictures_.get(*this, name, [&lesson, pixels] { return picture_of(lesson, pixels); });
    // The icon stands in while there is no image. Both get the same size below, so the layout
    // holds still when one replaces the other. This `shown` is the element and hides the member of
    // that name.
    El shown = image ? gui::picture(image, Fit::cover)
                     : row().center().bg(colors().inset).color(colors().text_faint).add(icon("book-open", 20));
    shown.shrink(0).radius(6);
    // 1.6 is also the ratio of the fixed sizes that card passes, 72 by 45 and 112 by 70.
    return width == 0 ? shown.w(full).aspect(1.6) : shown.size(width, height);
}

El facts_row(const Lesson& lesson, bool with_mark) {
    const auto minutes = std::uint32_t(reading_minutes(lesson)), steps = std::uint32_t(lesson.steps.size());
    El facts = row().wrap().items(Center).gap(12, 2).color(colors().text_subtle);
    facts.add(fact("clock", tr_count("{n} min read", "{n} min read", minutes)));
    if (steps) facts.add(fact("list-ordered", tr_count("{n} step", "{n} steps", steps)));
    if (with_mark && is_read(lesson)) facts.add(fact("circle-check", tr("Read")).color(colors().success));
    return facts;
}
