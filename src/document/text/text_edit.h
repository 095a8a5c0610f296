// Changes to the words of a text object. They see it as one text whose paragraphs are divided by line feeds, and count
// its bytes. Offsets that lie inside a character or behind the end are moved back.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "document/text/text_object.h"
#include "text/layout.h"

std::string plain_text(const TextObject& text);
// A part of that for others, who don't know its styles: raised and lowered digits are signs of their own.
std::string copied_text(const TextObject& text, std::size_t start = 0, std::size_t end = std::string::npos);
// What people type or paste without what cannot be part of a text, and with one kind of line end.
std::string typed_text(std::string_view words);
TextPosition position_of_offset(const TextObject& text, std::size_t offset);
std::size_t offset_of_position(const TextObject& text, TextPosition position);

// The style that typed text takes: that of the character before it, or of the first one of the paragraph.
CharStyle style_at(const TextObject& text, std::size_t offset);

// Puts words in the place of all between two offsets, which may come in any order. Gives the offset behind them.
// New paragraphs take the style of the one that they were split from, joined ones that of the first.
std::size_t replace_range(TextObject& text, std::size_t a, std::size_t b, std::string_view words);

// Other programs set exponents as smaller letters above or below the line. This is the style of that line, or of a run
// that is on the line itself.
const CharStyle& line_of(std::span<const TextRun> runs, std::size_t run);
// Changes the style of a paragraph's characters. When all get the same size, such exponents keep their share of it.
void restyle_runs(std::span<TextRun> runs, const std::function<void(CharStyle&)>& change);
// The same for the characters between two offsets, and for the empty paragraphs there. Exponents without their
// line change like all others.
void edit_runs_in_range(TextObject& text, std::size_t start, std::size_t end,
                        const std::function<void(CharStyle&)>& change);

// How high one point of a text's letters stands on the page.
double text_scale(const Transform& world);
// All that is measured in points: sizes, space between lines and paragraphs, indents.
void scale_lengths(CharStyle& style, double factor);
void scale_lengths(Paragraph& paragraph, double factor);
