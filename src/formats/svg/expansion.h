// How large a drawing becomes once all references are followed, found before any is.
#pragma once

#include <cstdint>

#include "formats/svg/xml.h"

Result<std::uint64_t> measure_svg_expansion(const XmlTree& tree, std::uint64_t most);
