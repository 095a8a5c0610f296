// A page for each printing ink.
#pragma once

#include "formats/formats.h"

// How much ink a color takes: cyan, magenta, yellow and black, from 0 to 1.
std::array<double, 4> plate_ink(const Color& color);
// Four artboards with the whole drawing in the greys of one ink each.
Document build_separations_document(const Document& document);
Result<std::string> write_plates(const ExportJob& job);
