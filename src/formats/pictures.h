// Drawings as pictures.
#pragma once

#include "formats/export.h"

Result<std::string> write_png(const ExportJob& job);
Result<std::string> write_jpeg(const ExportJob& job);
Result<std::string> write_tiff(const ExportJob& job);
Result<std::string> write_webp(const ExportJob& job);
