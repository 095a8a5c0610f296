// Why a package was refused: for the log, and in words for the person drawing.
#pragma once

#include <expected>
#include <string>

#include "base/result.h"
#include "base/texts.h"

struct PackageError {
    enum Kind { io, not_a_project, other_format, too_new, damaged, over_limit, upgrade_failed } kind;
    std::string message;
};
template <class T>
using PackageResult = std::expected<T, PackageError>;

std::unexpected<PackageError> damaged(const std::string& what);
std::unexpected<PackageError> over_limit(const std::string& what);

// What the person drawing is told when a file does not open.
namespace document_error {
inline constexpr Tr damaged = tr("This file can’t be opened. It may be damaged.");
inline constexpr Tr missing = tr("This file can’t be found. It may have been moved, renamed or deleted.");
inline constexpr Tr too_large = tr("The file is too large.");
inline constexpr Tr newer = tr("This file was made by a newer version. Update the app to open it.");
inline constexpr Tr other_app = tr("This file belongs to another app of the suite.");
inline constexpr Tr unsupported = tr("This kind of file can’t be opened here. Try SVG, PDF, AI, DXF, PNG or JPEG.");
inline constexpr Tr foreign =
    tr("This PDF cannot be read. It may be damaged or use something this app does not open yet.");
inline constexpr Tr password = tr("This PDF is protected with a password, so it cannot be opened for editing.");
inline constexpr Tr plain_eps =
    tr("This EPS file has no PDF copy inside, so it cannot be opened here. Save it as PDF or SVG in the program that "
       "made it.");
Error unreadable(const Error& reason);  // the system's
}  // namespace document_error

// Logs what was refused.
Error document_read_error(const PackageError& error);
