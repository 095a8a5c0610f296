// The table of file formats. Open, Place, drops, file choosers, the export sheet, file names and AI tools all read it.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "package/document_tab.h"
#include "render/pictures.h"

enum class ExportKind : std::uint8_t {
    svg,
    png,
    jpeg,
    tiff,
    webp,
    pdf,
    ai,
    dxf,
    ico,
    icns,
    favicons,
    separations,
    eps,
};
enum class ExportScope : std::uint8_t { artboard, all_artboards, selection };

struct ExportOptions {
    ExportScope scope = ExportScope::artboard;
    std::size_t artboard = 0;
    double scale = 1;  // pixels to the point, of pictures
    double bleed = 0;  // of PDF pages
    bool transparent = false;
    bool editable = false;  // the file also holds the drawing itself, to open it again
    bool marks = false;     // printer's marks on PDF pages
    ExportKind kind = ExportKind::png;
};

struct ExportSelection {
    std::vector<Id> ids;
    Rect bounds;
};
struct ExportRegion {
    std::optional<std::size_t> artboard;  // none: the selection
    Rect rect;
};

// What a writer gets: the whole drawing, what of it to write, and where to.
struct ExportJob {
    const Document& document;  // with live effects
    const ExportSelection* selection = nullptr;
    const ExportOptions& options;
    std::vector<ExportRegion> regions;
    std::vector<std::filesystem::path> paths;  // one a region, or one for all
    std::shared_ptr<PictureCache> pictures;
};
using FormatWriter = Result<std::vector<std::filesystem::path>> (*)(const ExportJob& job);

// Bytes of a file become a drawing of its own.
using FormatReader = Result<DocumentState> (*)(std::string_view bytes);

enum FormatFlags : std::uint16_t {
    can_open = 1,
    can_place = 2,
    also = 4,        // may join others in one export
    one_file = 8,    // for all regions
    has_size = 16,   // in pixels
    has_clear = 32,  // a see-through background
    has_marks = 64,
    has_editable = 128,
    // What the export sheet warns of.
    warns_thin = 256,
    warns_coarse = 512,
    warns_texts = 1024,
};

struct Format {
    const char *name, *label;
    const char* endings;  // new files get the first one; none: a folder
    FormatReader read = nullptr;
    FormatWriter write = nullptr;
    unsigned flags = 0;
};
std::span<const Format> formats();  // first those of ExportKind, in its order
const Format& format_of(ExportKind kind);
const Format* format_of(const std::filesystem::path& path);  // by its ending, in any letter case

// Opens any file that the program can open.
Result<DocumentTab> open_document_file(const std::filesystem::path& path);
// Gives what was written, or says why nothing more was.
Result<std::vector<std::filesystem::path>> export_document(const Document& document, const ExportSelection* selection,
                                                           const ExportOptions& options,
                                                           const std::filesystem::path& target);
