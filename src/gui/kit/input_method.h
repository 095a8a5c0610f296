// What input methods ask of a text that people type. They count UTF-16 units, and our texts bytes.
#pragma once

#include "gui/window/window.h"

namespace gui {

class ComposedText : public TextClient {
public:
    std::optional<Selection> selected_range() final;
    std::optional<Range> marked_range() final;
    std::optional<std::string> text_for_range(Range range, Range& adjusted) final;
    void replace_text(std::optional<Range> range, std::string_view text) final;
    void replace_and_mark_text(std::optional<Range> range, std::string_view text, std::optional<Range> selected) final;
    void unmark_text() final { marked_ = {}; }

protected:
    struct Caret {
        std::size_t anchor = 0, at = 0;  // what lies between them is selected
    };
    virtual std::optional<std::string> composed_text() const = 0;  // none: it is gone
    virtual Caret caret_in_text() const = 0;
    virtual void place_caret(Caret caret) = 0;
    virtual void insert_text(std::string_view text) = 0;  // in the place of the selection

    static std::size_t units(std::string_view text, std::size_t bytes);
    static std::size_t bytes(std::string_view text, std::size_t units);  // inside of a character, its start

    Range marked_{};  // the bytes of what is being composed

private:
    std::size_t replace(const std::string& text, std::optional<Range> range, std::string_view by);  // where that begins
};

}  // namespace gui
