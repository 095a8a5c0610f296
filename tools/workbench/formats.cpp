#include "formats.h"

#include <algorithm>
#include <cctype>

#include "base/save_file.h"
#include "pictures/encode.h"
#include "render/region.h"

namespace fs = std::filesystem;

namespace {
struct Format {
    std::string_view ending;
    Result<DocumentTab> (*open)(const fs::path&);
    Result<void> (*write)(const DocumentTab&, const fs::path&, double scale);
};

Result<void> write_qvec(const DocumentTab& drawing, const fs::path& path, double) {
    return write_document_package(path, write_document_json(drawing.history.state(), drawing.package_extras), false);
}

// The first artboard, with `scale` pixels to the point.
Result<void> write_png(const DocumentTab& drawing, const fs::path& path, double scale) {
    const Document& document = drawing.history.state().drawing;
    if (document.artboards.empty()) return fail("This drawing has no artboard to show.");
    const auto pixels = render_region(document, document.artboards.front().rect, scale,
                                      {.pictures = {}, .background = {}, .artboards = true});
    if (!pixels) return fail(pixels.error().text());
    const auto png = encode_png(straight_rgba(*pixels), 72 * scale);
    if (!png) return fail(png.error());
    return write_file_replacing(path, *png);
}

constexpr Format formats[] = {
    {".qvec", open_package, write_qvec},
    {".png", nullptr, write_png},
};

Result<const Format*> format_of(const fs::path& path) {
    std::string ending = path.extension().string();
    std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return std::tolower(c); });
    const auto format = std::ranges::find(formats, ending, &Format::ending);
    if (format == std::end(formats)) return fail(std::string(document_error::unsupported.text()));
    return format;
}
}  // namespace

Result<DocumentTab> open_drawing(const fs::path& path) {
    const auto format = format_of(path);
    if (!format) return fail(format.error());
    if (!(*format)->open) return fail(std::string(document_error::unsupported.text()));
    return (*format)->open(path);
}

Result<void> write_drawing(const DocumentTab& drawing, const fs::path& path, double scale) {
    const auto format = format_of(path);
    if (!format) return fail(format.error());
    return (*format)->write(drawing, path, scale);
}
