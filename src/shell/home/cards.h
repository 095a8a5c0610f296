// What the start screen offers to begin with: cards on its pages, and rows of what a search finds.
#pragma once

#include <string>
#include <vector>

#include "editor/editor.h"
#include "ui/looks.h"

struct Card {
    std::string id;
    Text title, detail;
    std::string icon;
    Press open;
    std::string words = {};  // more to find it by
};
std::vector<Card> task_cards(Editor& editor);
std::vector<Card> size_cards(Editor& editor);
std::vector<Card> template_cards(Editor& editor);

std::vector<Card> best_matches(std::string_view query, std::vector<Card> cards);  // the best first

gui::El task_card(const Card& card);
gui::El preset_card(const Card& card, bool narrow);
gui::El result_row(const Card& card, std::size_t number);

gui::El art_tile(std::string_view icon, double size);
gui::El card_title(std::string_view title, std::string_view detail);

// A press, the looks of the keyboard and the pointer, and what assistive technology says.
gui::El pressable(gui::El element, const Press& open, std::string_view title, std::string_view detail = {});
