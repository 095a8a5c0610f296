// The kinds of files that the workbench opens and writes, by their endings.
#pragma once

#include "package/document_tab.h"

Result<DocumentTab> open_drawing(const std::filesystem::path& path);
Result<void> write_drawing(const DocumentTab& drawing, const std::filesystem::path& path, double scale);
