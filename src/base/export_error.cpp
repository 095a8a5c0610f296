/*
 * Puts together the messages for files that can't be read or written; only the one for a failed
 * encoding goes through tr.
 */
#include "base/export_error.h"

#include <fmt/format.h>

namespace {
// Indexed by the value of ExportErrorLimit, so the order must match the enum: points is 6 and
// finds "number of points".
constexpr std::string_view limits[] = {
    "input size",          "decompressed size", "number of elements", "nesting depth",
    "entity declarations", "entity expansion",  "number of points",   "block or symbol references",
};
}  // namespace

Error export_error::invalid(std::string_view format, std::string_view message) {
    return {fmt::format("the file is not a valid {} file: {}", format, message)};
}
Error export_error::limit(ExportErrorLimit limit) {
    return {fmt::format("the file exceeds a limit: {}", limits[static_cast<std::size_t>(limit)])};
}
Error export_error::encoding(std::string_view message) {
    return {fill(tr("encoding failed: {reason}"), {{"reason", message}})};
}
