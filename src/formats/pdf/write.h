// Drawings as PDF files, which look the same in every reader and print well.
#pragma once

#include <optional>

#include "base/result.h"
#include "document/node.h"
#include "formats/formats.h"

struct PdfOptions {
    double bleed = 0;
    bool marks = false;                       // printer's marks
    std::optional<std::string> editing_data;  // joins the file, to open it as the drawing it was
    bool pasted = false;                      // onto a ground that should stay in sight
};
// Each artboard is a page. Live effects must be plain objects by now.
std::string write_pdf(const Document& document, const PdfOptions& options);

Result<std::string> write_pdf(const ExportJob& job);
