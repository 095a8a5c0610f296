// Drawings of engineering programs: lines and texts, a layer for each of theirs.
#pragma once

#include "formats/formats.h"

Result<Document> read_dxf(std::string_view bytes, const ReadOptions& options);
