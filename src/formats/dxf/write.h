// Outlines for cutters and engineering programs, in millimetres.
#pragma once

#include "formats/formats.h"

Result<std::string> write_dxf(const ExportJob& job);
