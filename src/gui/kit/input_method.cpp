#include "gui/kit/input_method.h"

#include <algorithm>

#include "base/utf8.h"
#include "text/characters.h"

namespace gui {

std::size_t ComposedText::units(std::string_view text, std::size_t bytes) {
    return utf16_length(text.substr(0, bytes));
}

std::size_t ComposedText::bytes(std::string_view text, std::size_t units) {
    std::size_t at = 0;
    for (std::size_t count = 0; at < text.size();) {
        std::size_t next = at;
        count += next_character(text, next) > 0xffff ? 2 : 1;
        if (count > units) break;
        at = next;
    }
    return at;
}

std::optional<TextClient::Selection> ComposedText::selected_range() {
    const auto text = composed_text();
    if (!text) return {};
    const auto [anchor, caret] = caret_in_text();
    return Selection{{units(*text, std::min(anchor, caret)), units(*text, std::max(anchor, caret))}, caret < anchor};
}

std::optional<TextClient::Range> ComposedText::marked_range() {
    const auto text = composed_text();
    if (!text || marked_ == Range{}) return {};
    return Range{units(*text, marked_.start), units(*text, marked_.end)};
}

std::optional<std::string> ComposedText::text_for_range(Range range, Range& adjusted) {
    const auto text = composed_text();
    if (!text) return {};
    const auto [first, last] = std::minmax(range.start, range.end);
    const std::size_t start = bytes(*text, first);
    std::size_t end = std::max(start, bytes(*text, last));
    if (end < text->size() && units(*text, end) < last) next_character(*text, end);  // a whole one
    adjusted = {units(*text, start), units(*text, end)};
    return text->substr(start, end - start);
}

void ComposedText::replace_text(std::optional<Range> range, std::string_view by) {
    if (const auto text = composed_text()) replace(*text, range, by);
}

std::size_t ComposedText::replace(const std::string& text, std::optional<Range> range, std::string_view by) {
    const Range composed = std::exchange(marked_, {});
    if (range)
        place_caret({bytes(text, range->start), bytes(text, range->end)});
    else if (composed != Range{})
        place_caret({composed.start, composed.end});
    const auto [anchor, caret] = caret_in_text();
    insert_text(by);
    return std::min(anchor, caret);
}

void ComposedText::replace_and_mark_text(
    std::optional<Range> range, std::string_view by, std::optional<Range> selected) {
    const auto before = composed_text();
    if (!before) return;
    const std::size_t start = replace(*before, range, by);
    const auto after = composed_text();
    const std::size_t end = caret_in_text().at;
    if (!after || end <= start) return;
    marked_ = {start, end};
    if (!selected) return;
    const std::string_view composed = std::string_view(*after).substr(start, end - start);
    place_caret({start + bytes(composed, selected->start), start + bytes(composed, selected->end)});
}

}  // namespace gui
