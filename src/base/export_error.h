// Why a file could not be read or written. The log tells all reasons, the person only those that stop an export.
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
