// Encapsulated PostScript, for print shops that ask for nothing else.
#pragma once

#include "formats/formats.h"

Result<std::string> write_eps(const ExportJob& job);
// Opens files that hold a PDF copy of the drawing, as most do.
Result<Document> read_eps(std::string_view bytes, const ReadOptions& options);
