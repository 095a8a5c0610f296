// Gradients of PDF files that are no lines or circles: colours spread from points of theirs.
#pragma once

#include "document/paint.h"
#include "formats/pdf/colors.h"

std::optional<FreeformGradient> load_pdf_mesh(PdfFile& file, const PdfObject& shading);
