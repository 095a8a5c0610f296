/*
 * Runs ICU's bidirectional algorithm over UTF-8 text to give each byte its level, and puts pieces
 * with such levels into their order on the line. Text that can't turn leaves early with an empty
 * list, which TextLevels::at reads as the base level. ICU wants UTF-16, so each unit remembers the
 * byte where its character starts, and the levels go back to bytes through these offsets.
 */
#include "text/direction.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <string>

#include "text/characters.h"

namespace {

bool may_turn(char32_t c) {
    return (c >= 0x590 && c < 0x900) || (c >= 0x200e && c < 0x2070) || (c >= 0xfb1d && c < 0xff00) ||
           (c >= 0x10800 && c < 0x11000) || (c >= 0x1e800 && c < 0x1f000);
}

}  // namespace

TextLevels text_levels(std::string_view text, TextDirection direction) {
    TextLevels result{.base = direction == TextDirection::right_to_left, .levels = {}};
    // U+0590, the first character that may turn, starts with 0xd6 in UTF-8, so text of smaller
    // bytes needs no decoding.
    auto before_hebrew = [](char byte) { return static_cast<unsigned char>(byte) < 0xd6; };
    if (!result.base && std::ranges::all_of(text, before_hebrew)) return result;

    std::u16string units;
    std::vector<std::size_t> offsets;  // of each unit in the text
    units.reserve(text.size());
    offsets.reserve(text.size());
    bool turns = result.base;
    for (std::size_t at = 0; at < text.size();) {
        std::size_t start = at;
        char32_t c = next_character(text, at);
        turns |= may_turn(c);
        // Becomes a surrogate pair: U+1F600 gives 0xd83d and 0xde00, both with the same offset.
        if (c > 0xffff) {
            units += static_cast<char16_t>(0xd7c0 + (c >> 10));
            offsets.push_back(start);
            c = 0xdc00 | (c & 0x3ff);
        }
        units += static_cast<char16_t>(c);
        offsets.push_back(start);
    }
    if (!turns) return result;

    std::unique_ptr<UBiDi, void (*)(UBiDi*)> bidi(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    UBiDiLevel base = direction == TextDirection::automatic ? UBIDI_DEFAULT_LTR : result.base;
    ubidi_setPara(bidi.get(), units.data(), static_cast<int>(units.size()), base, nullptr, &error);
    const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
    if (U_FAILURE(error)) return result;
    result.base = ubidi_getParaLevel(bidi.get());
    // Dashes and quotes may turn, but seldom do.
    if (std::all_of(levels, levels + units.size(), [&](UBiDiLevel level) { return level == result.base; }))
        return result;
    result.levels.resize(text.size());
    for (std::size_t i = 0; i < units.size(); ++i) {
        // The first half of a pair ends where it starts and fills nothing; the second fills all
        // bytes of the character.
        std::size_t end = i + 1 < units.size() ? offsets[i + 1] : text.size();
        std::fill(result.levels.begin() + offsets[i], result.levels.begin() + end, levels[i]);
    }
    return result;
}

std::vector<std::size_t> visual_order(std::span<const std::uint8_t> levels) {
    std::vector<std::size_t> order(levels.size());
    std::iota(order.begin(), order.end(), 0);
    int highest = levels.empty() ? 0 : *std::ranges::max_element(levels);
    // Reverses each run at or above the level, the highest first: levels 0 1 2 2 give the order 0
    // 1 3 2, then 0 2 3 1, so the nested pieces run forwards again.
    for (int level = highest; level > 0; --level)
        for (auto from = order.begin(); from != order.end();) {
            auto above = [&](std::size_t i) { return levels[i] >= level; };
            from = std::find_if(from, order.end(), above);
            auto to = std::find_if_not(from, order.end(), above);
            std::reverse(from, to);
            from = to;
        }
    return order;
}
