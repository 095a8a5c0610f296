#include "formats.h"

#include <algorithm>
#include <cctype>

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

constexpr Format formats[] = {
    {".qvec", open_package, write_qvec},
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
    return (*format)->open(path);
}

Result<void> write_drawing(const DocumentTab& drawing, const fs::path& path, double scale) {
    const auto format = format_of(path);
    if (!format) return fail(format.error());
    return (*format)->write(drawing, path, scale);
}
