// Why a file could not be read or written. Reports tell it all; people see what keeps a file from being written.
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
    references,
};

namespace export_error {
Error invalid(std::string_view format, std::string_view message);  // "the file is not a valid SVG file: …"
Error limit(ExportErrorLimit limit);
Error encoding(std::string_view message);
}  // namespace export_error
