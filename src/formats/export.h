// Drawings leave the program in any format.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/progress.h"
#include "formats/formats.h"

enum class ExportScope : std::uint8_t { artboard, all_artboards, selection };

// Whether a file also holds the drawing itself, to open it again.
enum class Editable : std::uint8_t { no, where_it_fits, yes };

struct ExportOptions {
    ExportScope scope = ExportScope::artboard;
    std::size_t artboard = 0;
    double scale = 1;  // pixels to the point, of pictures
    double bleed = 0;  // of PDF pages
    bool transparent = false;
    Editable editable = Editable::no;
    bool marks = false;  // printer's marks on PDF pages
    ExportKind kind = ExportKind::png;
    bool warns = false;                    // people have not seen what the format leaves out
    std::vector<Text>* notices = nullptr;  // gets what people should know of files that lack something
};

struct ExportSelection {
    std::vector<Id> ids;
    Rect bounds;
};

// Gives what was written, or says why nothing more was. For a task in the background.
Result<std::vector<std::filesystem::path>> export_document(
    const Document& document, const ExportSelection* selection, const ExportOptions& options,
    const std::filesystem::path& target, Progress* progress = nullptr);

// One file to write. Its pages are the artboards of the drawing.
struct ExportJob {
    const Document& document;  // live effects are plain objects by now
    const Document& editable;  // the same before that, for editing data
    Rect region;               // of the first page, or what a picture shows
    ExportOptions options;
    std::filesystem::path path;
};

struct ExportRegion {
    std::optional<std::size_t> artboard;  // none: the selection
    Rect rect;
};
std::vector<ExportRegion> export_regions(
    const Document& document, const ExportSelection* selection, const ExportOptions& options);
// One for each region, or one for all.
std::vector<std::filesystem::path> export_file_paths(const Document& document, const ExportSelection* selection,
                                                     const ExportOptions& options, const std::filesystem::path& target);
// What lies in the region, or the objects with these ids, on a page of its own.
Document document_for_export_region(const Document& document, const ExportRegion& region, const std::vector<Id>* ids);

// The name of one of several files, without its ending, from a template such as "{file} {board} {n} {size}".
struct ExportFileName {
    std::string_view file, board;
    std::size_t number = 1;
    double scale = 1;
};
std::string expand_export_file_name(std::string_view name_template, const ExportFileName& parts);
