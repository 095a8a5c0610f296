#include "base/export_error.h"

#include <fmt/format.h>

namespace {
constexpr std::string_view limits[] = {
    "input size",       "decompressed size",   "number of elements",
    "nesting depth",    "entity declarations", "entity expansion",
    "number of points", "image size",          "block or symbol references",
    "coordinate range",
};
}  // namespace

Error export_error::invalid(std::string_view format, std::string_view message) {
    return {fmt::format("the file is not a valid {} file: {}", format, message)};
}
Error export_error::limit(ExportErrorLimit limit) {
    return {fmt::format("the file exceeds a limit: {}", limits[static_cast<std::size_t>(limit)])};
}
Error export_error::unsupported(std::string_view format) {
    return {fmt::format("the {} format is not supported", format)};
}
Error export_error::geometry(std::string_view what) { return {fmt::format("geometry is not usable: {}", what)}; }
Error export_error::too_large(std::uint64_t width, std::uint64_t height) {
    return {fmt::format("the render target is too large ({} x {})", width, height)};
}
Error export_error::encoding(std::string_view message) { return {fmt::format("encoding failed: {}", message)}; }
