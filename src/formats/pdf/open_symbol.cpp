#include "formats/pdf/open_symbol.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "text/characters.h"
#include "text/sign_fonts.h"

namespace {

// How wide it draws the signs of "Symbol", from 33 and from 161 on.
constexpr std::uint16_t
    symbol_widths[] = {295, 714, 555, 656, 832, 777, 438, 389, 389, 507, 583, 250, 332, 250, 277, 500, 500, 500, 500,
                       500, 500, 500, 500, 500, 500, 277, 277, 583, 794, 583, 443, 794, 767, 675, 722, 611, 632, 763,
                       625, 741, 333, 552, 760, 699, 903, 732, 722, 785, 741, 556, 591, 610, 689, 438, 768, 645, 794,
                       640, 281, 862, 281, 698, 500, 500, 630, 548, 548, 494, 433, 520, 564, 603, 329, 603, 548, 548,
                       576, 520, 548, 548, 520, 548, 603, 438, 576, 712, 686, 493, 686, 494, 381, 396, 381, 794},
    more_symbol_widths[] = {
        620, 332, 794, 166, 751, 500, 775, 575, 693,  625, 1015, 811, 407, 811,  401, 259, 794, 467, 794,
        794, 712, 532, 411, 794, 794, 794, 794, 1000, 361, 794,  800, 822, 685,  794, 834, 794, 794, 794,
        794, 794, 794, 794, 794, 794, 794, 712, 712,  768, 819,  790, 790, 1000, 880, 532, 577, 648, 332,
        332, 927, 809, 602, 797, 602, 494, 332, 735,  735, 1000, 695, 339, 339,  339, 281, 281, 281, 494,
        494, 494, 494, 0,   334, 577, 577, 577, 577,  339, 339,  339, 281, 281,  281, 494, 494, 494};
// Those of "Wingdings" and "Wingdings 2", from each of these codes on.
using WidthsFrom = std::pair<std::uint32_t, int>;
constexpr WidthsFrom wingdings_widths[] = {
    {0x22, 960},  {0x28, 1051}, {0x2a, 965},  {0x3f, 929}, {0x4a, 843}, {0x51, 790},  {0x54, 817},
    {0x6c, 1000}, {0x6d, 952},  {0x6e, 762},  {0x6f, 903}, {0x70, 928}, {0x71, 900},  {0x72, 878},
    {0x73, 491},  {0x74, 1000}, {0x76, 915},  {0x77, 608}, {0x78, 605}, {0xa1, 891},  {0xa6, 952},
    {0xa7, 461},  {0xa8, 890},  {0xaa, 1000}, {0xab, 901}, {0xd8, 796}, {0xdf, 1000}, {0xe1, 896},
    {0xe2, 894},  {0xe7, 1000}, {0xfb, 683},  {0xfc, 828}, {0xfd, 919}, {0xfe, 925}};
constexpr WidthsFrom wingdings_2_widths[] = {
    {0x4f, 479}, {0x50, 787}, {0x51, 919}, {0x52, 925}, {0x53, 919},
    {0xa0, 461}, {0xa1, 792}, {0xa2, 996}, {0xa3, 890}};

int width_at(std::uint32_t code, std::span<const std::uint16_t> widths, std::uint32_t first) {
    return code >= first && code - first < widths.size() ? widths[code - first] : 0;
}
int width_at(std::uint32_t code, std::span<const WidthsFrom> widths) {
    const auto after = std::ranges::upper_bound(widths, code, {}, &WidthsFrom::first);
    return after == widths.begin() ? 0 : std::prev(after)->second;
}

}  // namespace

std::string text_of_open_symbol(const std::string& text, double width) {
    std::size_t at = 0;
    const std::uint32_t code = text.empty() ? 0 : next_character(text, at) - 0xf000;
    if (code < 32 || code > 255 || at != text.size()) return text;
    if (code == 32) return " ";
    const std::pair<int, const Signs&> fonts[] = {
        {width_at(code, symbol_widths, 33), signs_of_symbol()},
        {width_at(code, more_symbol_widths, 161), signs_of_symbol()},
        {width_at(code, wingdings_widths), signs_of_wingdings()},
        {width_at(code, wingdings_2_widths), signs_of_wingdings_2()}};
    for (const auto& [usual, signs] : fonts)
        if (const auto sign = signs.find(code); sign != signs.end() && std::abs(usual - width) < 1) return sign->second;
    return {};
}
