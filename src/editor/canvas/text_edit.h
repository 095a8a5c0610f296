// Typing into a text of the drawing: caret and selection, keys, input methods.
#pragma once

#include <array>

#include "document/text/text_object.h"
#include "geometry/point.h"
#include "gui/core/event.h"
#include "gui/kit/input_method.h"

struct CanvasOverlay;
struct Editor;
struct History;

// While a text is edited, `Editor::text_edit` holds one of these, and it takes the canvas's keys and typed text.
class TextEdit final : public gui::ComposedText {
public:
    TextEdit(Editor& editor, Id text);

    const Id text;
    // Offsets in its plain text. What lies between them is selected.
    std::size_t anchor = 0, caret = 0;

    const TextObject* object() const;                           // as shown; null once it is gone
    bool is_from_template() const;                              // nobody has changed its words
    std::size_t offset_at(Point page) const;                    // the nearest place for the caret
    std::array<Point, 2> caret_line(std::size_t offset) const;  // on the page
    bool is_at(Point page, double distance) const;              // whether the pointer means this text there
    void overlay(CanvasOverlay& overlay) const;
    void select(std::size_t new_anchor, std::size_t new_caret);
    void select_word();  // around the caret, or all words of a template
    void resume();       // after an undo or redo, where the text changed

    // False: the key is for others, or types a character that comes as text.
    bool press(const gui::Key& key);
    void type(std::string_view words);  // in the place of the selection

    std::optional<Rect> bounds_for_range(Range range, Rect area) override;
    std::optional<std::size_t> character_index_for_point(Point point) override;

private:
    std::optional<std::string> composed_text() const override;
    Caret caret_in_text() const override { return {anchor, caret}; }
    void place_caret(Caret place) override { select(place.anchor, place.at); }
    void insert_text(std::string_view words) override { type(words); }

    std::string words() const;
    void turn_to(std::size_t new_anchor, std::size_t new_caret);  // by keys
    void replace(std::size_t start, std::size_t end, std::string_view words);
    void erase(std::size_t start, std::size_t end);  // by keys
    bool command(const gui::Key& key, const std::string& words);

    Editor& editor_;
    std::uint32_t document_;
    std::size_t behind_caret_ = 0;  // bytes, when it was placed
    bool erases_ = false;           // did so with the last change
    Point canvas_origin_;           // in the window
    gui::Subscription changes_;
};

// Selects the text, with the caret nearest to a point of the page, or at the end.
void edit_text(Editor& editor, Id text, std::optional<Point> at = {});
// The same after a double click or Enter, which select the words of a template: they are there to be typed over.
void open_text(Editor& editor, Id text, std::optional<Point> at);
// While a text is typed, the menus' commands for editing mean its characters, as their keys do. False: nobody types, or
// objects are to be pasted.
bool edit_characters(Editor& editor, std::string_view key);
// A text without words goes.
void end_text_edit(Editor& editor);
// The current step made the selected text, in which nobody has written yet.
bool awaits_words(const History& history);
