#include "package/package_error.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/system_failure.h"

std::unexpected<PackageError> damaged(const std::string& what) {
    return std::unexpected(PackageError{PackageError::damaged, "damaged: " + what});
}

std::unexpected<PackageError> over_limit(const std::string& what) {
    return std::unexpected(PackageError{PackageError::over_limit, "over a limit: " + what});
}

Error document_error::unreadable(const Error& reason) {
    if (reason.message == no_such_file.text()) return {std::string(missing.text())};
    return {fmt::format("{} ({})", damaged.text(), reason.message)};
}

Error document_read_error(const PackageError& error) {
    const auto told = [](Tr text) { return Error{std::string(text.text())}; };
    switch (error.kind) {
        case PackageError::io: return document_error::unreadable({error.message});
        case PackageError::other_format: return told(document_error::other_app);
        case PackageError::too_new: return told(document_error::newer);
        case PackageError::not_a_project:
        case PackageError::damaged:
        case PackageError::over_limit:
        case PackageError::upgrade_failed: break;
    }
    log_info("vector_app::document", "a vector file was refused: {}", error.message);
    return told(document_error::damaged);
}
