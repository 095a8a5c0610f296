#include "formats/formats.h"

#include <algorithm>
#include <cctype>
#include <sstream>

namespace {

constexpr Format all[] = {
    {"svg", "SVG", "svg svgz", nullptr, nullptr, can_open | can_place | also | has_editable | warns_thin},
    {"png", "PNG", "png", nullptr, nullptr, can_place | also | has_size | has_clear},
    {"jpeg", "JPEG", "jpg jpeg", nullptr, nullptr, can_place | also | has_size},
    {"tiff", "TIFF", "tif", nullptr, nullptr, has_size | has_clear},
    {"webp", "WebP", "webp", nullptr, nullptr, also | has_size | has_clear},
    {"pdf", "PDF", "pdf", nullptr, nullptr,
     can_open | can_place | also | one_file | has_marks | has_editable | warns_thin | warns_coarse},
    {"ai", "AI", "ai", nullptr, nullptr, can_open | can_place | one_file | warns_thin | warns_coarse},
    {"dxf", "DXF", "dxf", nullptr, nullptr, can_open | can_place | one_file | warns_thin | warns_texts},
    {"ico", "Windows icon", "ico"},
    {"icns", "Mac icon", "icns"},
    {"favicons", "Website icons", ""},
    {"separations", "Ink plates", "pdf", nullptr, nullptr, one_file | warns_coarse},
    {"eps", "EPS", "eps", nullptr, nullptr, can_open | warns_thin},
    {"qvec", "", "qvec", nullptr, nullptr, can_open},
};

}  // namespace

std::span<const Format> formats() { return all; }
const Format& format_of(ExportKind kind) { return all[static_cast<std::size_t>(kind)]; }

const Format* format_of(const std::filesystem::path& path) {
    std::string ending = path.extension().string();
    std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return std::tolower(c); });
    for (const Format& format : all) {
        std::istringstream endings(format.endings);
        for (std::string each; endings >> each;)
            if ("." + each == ending) return &format;
    }
    return nullptr;
}

Result<DocumentTab> open_document_file(const std::filesystem::path& path) {
    const Format* format = format_of(path);
    if (format && std::string_view(format->name) == "qvec") return open_package(path);
    return fail(std::string(document_error::unsupported.text()));
}
