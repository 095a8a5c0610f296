// Drawings as icons for programs and websites.
#pragma once

#include "formats/export.h"

Result<std::string> write_ico_file(const ExportJob& job);
Result<std::string> write_icns_file(const ExportJob& job);
// A folder with all that a website needs.
Result<std::vector<std::filesystem::path>> write_favicon_set(const ExportJob& job);
