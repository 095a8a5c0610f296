// Drawings of engineering programs: lines and texts, a layer for each of theirs.
#pragma once

#include "formats/formats.h"

constexpr std::size_t largest_dxf = 512 << 20;  // in bytes; larger files are refused

Result<Document> read_dxf(std::string_view bytes, const ReadOptions& options);
