// PDF files as drawings: an artboard and a group for each page.
#pragma once

#include "formats/formats.h"

// A file that holds a drawing of ours opens as just that.
Result<Document> read_pdf(std::string_view bytes, const ReadOptions& options);
