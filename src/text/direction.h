// Which way text runs: left to right, or right to left.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

enum class TextDirection : std::uint8_t { automatic, left_to_right, right_to_left };

// Odd levels run right to left. Nested text has a higher level than the text around it.
struct TextLevels {
    std::uint8_t base = 0;             // of the first line
    std::vector<std::uint8_t> levels;  // for every byte; empty where all have the base level

    std::uint8_t at(std::size_t offset) const { return offset < levels.size() ? levels[offset] : base; }
};
TextLevels text_levels(std::string_view text, TextDirection direction);

// The order in which pieces of these levels stand from left to right.
std::vector<std::size_t> visual_order(std::span<const std::uint8_t> levels);
