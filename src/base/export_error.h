// Why a file could not be read or written, in words that people see.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/result.h"

enum class ExportErrorLimit : std::uint8_t {
    input_size,
    decompressed_size,
    elements,
    nesting,
    entity_declarations,
    entity_expansion,
    points,
    image_size,
    references,
    coordinate_range,
};

namespace export_error {
Error invalid(std::string_view format, std::string_view message);  // "the file is not a valid SVG file: …"
Error limit(ExportErrorLimit limit);
Error unsupported(std::string_view format);
Error geometry(std::string_view what);
Error too_large(std::uint64_t width, std::uint64_t height);  // in pixels
Error encoding(std::string_view message);
}  // namespace export_error
