// Path data: the small language in which SVG and our own files write outlines, as "M0,0 L100,0 L100,50 Z".
#pragma once

#include <limits>
#include <string>

#include "base/result.h"
#include "geometry/path.h"

// Appends what the text draws. On a failure, and at `most` elements, the path holds what came before.
Result<void> read_path_data(std::string_view text, Path& path,
                            std::size_t most = std::numeric_limits<std::size_t>::max());

// Absolute commands, each coordinate with the fewest digits that read back.
void append_path_data(std::string& text, const Path& path);
