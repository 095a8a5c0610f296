#include "shell/home/cards.h"

#include <fmt/format.h>

#include <algorithm>

#include "editor/content/page_sizes.h"
#include "editor/content/tasks.h"
#include "editor/content/templates/templates.h"
#include "gui/kit/popover.h"
#include "shell/search.h"
#include "ui/colors.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

std::vector<Card> task_cards(Editor& editor) {
    std::vector<Card> cards;
    for (const Task& task : tasks())
        cards.push_back({fmt::format("task-{}", task.id), task.title, task.description, task.icon,
                         on(editor, [&task](Editor& editor) { open_task(editor, task); })});
    return cards;
}

std::vector<Card> size_cards(Editor& editor) {
    static constexpr const char* icons[] = {"pen-tool", "layout-grid", "image", "frame"};
    std::vector<Card> cards;
    for (std::size_t i = 0; i != std::size(icons); ++i) {
        const PageSize& size = page_sizes()[i];
        cards.push_back({fmt::format("preset-size-{}", i + 1), size.name, size_text(size), icons[i],
                         on(editor, [&size](Editor& editor) { open_page(editor, size); })});
    }
    return cards;
}

std::vector<Card> template_cards(Editor& editor) {
    static constexpr const char* icons[template_kinds] = {
        "pen-tool", "layout-template", "image", "layout-grid", "frame"};
    std::vector<Card> cards;
    for (const Template& one : templates())
        cards.push_back(
            {fmt::format("preset-template-{}", one.id), one.title, name_of(one.kind), icons[std::size_t(one.kind)],
             on(editor, [&one](Editor& editor) { open_template(editor, one); }), std::string(tr("template").text())});
    return cards;
}

std::vector<Card> best_matches(std::string_view query, std::vector<Card> cards) {
    std::vector<std::pair<int, Card>> found;
    for (Card& card : cards)
        if (const auto score = match_score(query, card.title, fmt::format("{} {}", card.detail.shown(), card.words)))
            found.emplace_back(*score, std::move(card));
    std::ranges::stable_sort(found, std::greater(), &std::pair<int, Card>::first);
    cards.clear();
    for (auto& [score, card] : found) cards.push_back(std::move(card));
    return cards;
}

El art_tile(std::string_view icon, double size) {
    return row()
        .size(size)
        .shrink(0)
        .center()
        .radius(12)
        .bg(hsla(Editor::first_fill))
        .color(colors().accent_foreground)
        .add(gui::icon(icon, size / 2));
}

El card_title(std::string_view title, std::string_view detail) {
    return col().min_w(0).add(text_in(type::body_bold, title), text_in(type::small, detail).color(colors().text_muted));
}

El pressable(El element, const Press& open, std::string_view title, std::string_view detail) {
    return on_press(element, open).cursor(Cursor::hand).focus_ring(keyboard_ring()).role(Role::button, title, detail);
}

El task_card(const Card& card) {
    const std::string more = fmt::format("{} {}", card.detail.shown(), tr("Opens a short guide.").text());
    return pressable(col().id(card.id), card.open, card.title, card.detail)
        .min_w(0)
        .pad({10, 14, 14, 14})
        .radius(16)
        .bg(colors().surface)
        .shadow(raised_shadows())
        .hover(look().shadow(floating_shadows()))
        .tooltip(Tip{.title = card.title, .description = more})
        .add(row().pad({.top = 4, .bottom = 12}).add(art_tile(card.icon, 48)), text_in(type::section, card.title),
             text_in(type::small, card.detail).margin({.top = 2}).color(colors().text_muted));
}

El preset_card(const Card& card, bool narrow) {
    const UiColors& c = colors();
    const El tile =
        row().size(32).shrink(0).center().radius(8).bg(c.inset).color(c.text_muted).add(gui::icon(card.icon));
    return pressable((narrow ? col() : row().items(Center)).id(card.id), card.open, card.title, card.detail)
        .min_w(0)
        .gap(10)
        .pad_x(12)
        .pad_y(10)
        .radius(12)
        .border(1, c.border)
        .hover(look().bg(c.hover))
        .pressed(look().bg(c.pressed))
        .add(tile, card_title(card.title, card.detail));
}

El result_row(const Card& card, std::size_t number) {
    return pressable(row().id({"hit", number}), card.open, card.title, card.detail)
        .h(44)
        .items(Center)
        .gap(10)
        .pad_x(8)
        .radius(6)
        .hover(look().bg(colors().hover))
        .add(gui::icon(card.icon).color(colors().text_muted), card_title(card.title, card.detail));
}
