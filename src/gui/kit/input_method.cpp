// What an input method asks of a TextInput. It counts UTF-16 units, and the input bytes.
#include <algorithm>

#include "base/utf8.h"
#include "gui/kit/input.h"
#include "text/characters.h"

namespace gui {

namespace {

std::size_t units(std::string_view text, std::size_t end) { return utf16_length(text.substr(0, end)); }

// A unit inside of a character leads to its start.
std::size_t bytes(std::string_view text, std::size_t units) {
    std::size_t at = 0;
    for (std::size_t count = 0; at < text.size();) {
        std::size_t next = at;
        count += next_character(text, next) > 0xffff ? 2 : 1;
        if (count > units) break;
        at = next;
    }
    return at;
}

}  // namespace

std::optional<TextClient::Selection> TextInput::selected_range() {
    return Selection{{units(text_, selection_start()), units(text_, selection_end())}, caret_ < anchor_};
}

std::optional<TextClient::Range> TextInput::marked_range() {
    if (marked_ == Range{}) return {};
    return Range{units(text_, marked_.start), units(text_, marked_.end)};
}

std::optional<std::string> TextInput::text_for_range(Range range, Range& adjusted) {
    const std::size_t start = bytes(text_, range.start), end = std::max(start, bytes(text_, range.end));
    adjusted = {units(text_, start), units(text_, end)};
    return text_.substr(start, end - start);
}

void TextInput::replace_text(std::optional<Range> range, std::string_view text) {
    if (range)
        select(bytes(text_, range->start), bytes(text_, range->end));
    else if (marked_ != Range{})
        anchor_ = marked_.start, caret_ = marked_.end;
    replace_selection(text);
    marked_ = {};
}

void TextInput::replace_and_mark_text(
    std::optional<Range> range, std::string_view text, std::optional<Range> selected) {
    replace_text(range, text);
    const std::size_t start = caret_ - text.size();
    if (text.empty()) return;
    marked_ = {start, caret_};
    if (!selected) return;
    anchor_ = start + bytes(text, selected->start);
    caret_ = start + bytes(text, selected->end);
}

void TextInput::unmark_text() { marked_ = {}; }

std::optional<Rect> TextInput::bounds_for_range(Range range, Rect area) {
    const auto x = [&](std::size_t unit) {
        return area.x0 - scrolled_ + places_[std::min(bytes(text_, unit), places_.size() - 1)];
    };
    return Rect{x(range.start), area.y0, std::max(x(range.start), x(range.end)), area.y1};
}

std::optional<std::size_t> TextInput::character_index_for_point(Point point) {
    return units(text_, offset_at(point.x));
}

}  // namespace gui
