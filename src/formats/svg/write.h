// Drawings become SVG files.
#pragma once

#include "document/node.h"
#include "formats/export.h"

struct SvgOptions {
    const Document* editable = nullptr;       // goes into the file too, so that it opens as this drawing
    std::optional<std::size_t> artboard = 0;  // the page; when there is none, it is as large as what shows
    bool compact = false;                     // without line breaks and spaces between the elements
    bool embeds_links = true;                 // linked pictures that have a copy in the drawing come along
    bool outlines_text = true;                // else texts stay texts, in lines that other programs may break anew
    int decimals = 3;                         // of all numbers
};
// Live effects must have become plain objects before.
Result<std::string> write_svg(const Document& document, const SvgOptions& options);

Result<std::string> write_svg_file(const ExportJob& job);
