// Drawings become SVG files.
#pragma once

#include "document/node.h"
#include "formats/export.h"

struct SvgOptions {
    const Document* editable = nullptr;  // goes into the file too, so that it opens as this drawing
    bool compact = false;                // without line breaks and spaces between the elements
    bool outlines_text = true;           // else texts stay texts, in lines that other programs may break anew
    bool on_paper = false;               // brings a white page, for what is blended with it
};
// The page is the first artboard. Live effects must have become plain objects before.
Result<std::string> write_svg(const Document& document, const SvgOptions& options);

Result<std::string> write_svg_file(const ExportJob& job);
