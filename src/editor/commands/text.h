// Changes to the characters of texts.
#pragma once

#include <string>
#include <vector>

#include "document/text/text_styles.h"
#include "gui/core/fn.h"

struct Editor;

// The text being typed and the selected ones.
std::vector<Id> target_texts(const Editor& editor);
// What is selected in the text being typed; none when nothing is.
std::optional<EditedRange> selected_characters(const Editor& editor);
// The style that the only one of these texts begins with.
std::optional<CharStyle> shown_text_style(const Editor& editor);

// Only the selected characters, or all of the texts.
void restyle_texts(Editor& editor, const gui::Fn<void(CharStyle&)>& change);

// These also hold for new texts.
void set_font_family(Editor& editor, const std::string& family);
void set_font_size(Editor& editor, double size);
