// Changes to the characters and paragraphs of texts.
#pragma once

#include <string>
#include <vector>

#include "document/text/text_styles.h"
#include "gui/core/fn.h"

struct Edit;
struct Editor;

// What a change of text is for: the characters selected while a text is typed, else the whole of all these texts.
// For changes of paragraphs, a caret alone stands for the paragraph that it is in.
struct TextTarget {
    std::vector<Id> texts;             // the one being typed and the selected ones
    std::optional<EditedRange> typed;  // empty at a caret
};
TextTarget text_target(const Editor& editor);
// Some of the text being typed, but not all of it.
std::optional<EditedRange> selected_letters(const Editor& editor);
// Each change gets the scale of its text.
void restyle_characters(Edit& e, const TextTarget& target, const gui::Fn<void(CharStyle&, double scale)>& change);
void restyle_paragraphs(Edit& e, const TextTarget& target, const gui::Fn<void(ParagraphStyle&, double scale)>& change);

// What stands for a text in the controls: where its selection starts while it is typed, else its beginning.
struct ShownText {
    std::size_t paragraph = 0;
    ParagraphStyle lines;
    CharStyle characters{.family = "Inter"};
};
ShownText shown_text(const Editor& editor, const Node& node);
// The style that the only one of the texts begins with, as large as on the page.
std::optional<CharStyle> shown_text_style(const Editor& editor);

// These also hold for new texts.
void set_font_family(Editor& editor, const std::string& family);
void set_font_size(Editor& editor, double size);
void keep_font_size(Editor& editor, double size);  // for new texts alone
