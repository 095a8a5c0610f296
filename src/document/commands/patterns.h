// Patterns: artwork that fills objects, tile by tile.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "document/node.h"

enum class ReadyPattern : std::uint8_t { checkerboard, dots, grid, stripes };
// The drawing's pattern of this name. Where there is none, it is drawn in the color.
Id ready_pattern(Document& document, ReadyPattern kind, const Color& color, const std::string& name);

// A tile of copies of the selected objects. None when it has no area.
std::optional<Id> make_pattern(Document& document, std::span<const Id> ids, const Rect& tile, std::string name);
