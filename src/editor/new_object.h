// How new objects look, and where they go.
#pragma once

#include <optional>
#include <span>

#include "base/result.h"
#include "document/node.h"

struct Edit;
struct Editor;
class Text;

// The chosen fill and stroke; a thin black stroke where there is neither.
Appearance new_object_look(const Editor& editor);
// One round stroke, also where only a fill is chosen: in another color where all of the line would lie on that.
Appearance new_line_look(const Editor& editor, std::span<const PathElement> drawn = {});
// The chosen fill color, unless nobody could see it at any of these places, which are as large as that.
Color ink_at(const Editor& editor, std::span<const Point> places, double size);
bool is_dark_at(const Editor& editor, Point place, double size);  // so that white is easier to see than black

// New objects get this fill until people choose another one, or look at another document.
void lend_fill(Editor& editor, const Color& color);
void take_back_fill(Editor& editor);  // when another document is shown

// Whether a layer can take new objects. Where there is none, it says so.
bool has_editable_layer(const Editor& editor);

// Into the active layer, or another that can take it.
Result<Id> add_object(Edit& e, Node object);
// The same as a step of its own, which selects the object.
void add_new_object(Editor& editor, const Text& step, Node object);
void add_new_object(Editor& editor, const Text& step, NodeKind kind);
