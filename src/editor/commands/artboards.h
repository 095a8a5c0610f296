// Artboards: what new ones are called, and all that changes them.
#pragma once

#include <optional>
#include <string>

#include "base/units.h"

struct Editor;
struct Rect;

std::string artboard_name(std::size_t number);  // the first is 1
constexpr double between_artboards = 60;
// In drawings in pixels. What is sharp on a screen shall be so in each picture of it.
Rect on_whole_pixels(const Rect& box, LengthUnit units);

// The artboard where new content goes and that most commands mean.
void choose_artboard(Editor& editor, std::size_t index);
void show_artboard(Editor& editor, std::size_t index);  // and fits it into the view
bool is_artboard_seen(const Editor& editor);            // the active one, once the view has come to rest
// Who has scrolled on until another one stands in the middle, and the active one out of sight, means that.
void turn_to_seen_artboard(Editor& editor);

void add_artboard(Editor& editor);                    // as large as the active one, beside all others
void add_artboard(Editor& editor, const Rect& rect);  // and chooses it
void duplicate_artboard(Editor& editor);              // with what lies on it
void delete_artboard(Editor& editor);                 // what lies on it stays
enum class Towards : std::uint8_t { start, end };
void move_artboard(Editor& editor, Towards end);  // in the order of the document
void fit_artboard_to_art(Editor& editor);
void fit_artboard_to_selection(Editor& editor);
void resize_artboard(Editor& editor, std::optional<double> width, std::optional<double> height);  // points
