// Drawings as pictures.
#pragma once

#include "formats/export.h"

// Whether what the job exports shows on a white page. Objects that are exported alone keep all that they show.
bool lies_on_white(const ExportJob& job);
// Whether light reaches beyond the art. It can't be seen on white, but is a patch of colour where nothing lies below
// it.
bool needs_paper(const ExportJob& job);

Result<std::string> write_png(const ExportJob& job);
Result<std::string> write_jpeg(const ExportJob& job);
Result<std::string> write_tiff(const ExportJob& job);
Result<std::string> write_webp(const ExportJob& job);
