// An open drawing: its history, and the file that it came from.
#pragma once

#include <filesystem>
#include <memory>

#include "document/history.h"
#include "package/package.h"

class DocumentJournal;

struct DocumentTab {
    explicit DocumentTab(DocumentState state, std::string title = std::string(tr("Untitled").text()))
        : history(std::move(state)), title(std::move(title)) {}

    bool is_clean() const { return history.saved_step == history.current; }
    bool is_declined() const { return declined_revision == history.content_revision; }

    History history;
    std::string title;
    std::optional<std::filesystem::path> path;  // its folder alone once the file holds another drawing
    std::filesystem::path real_path;            // the same without links, as it was opened or saved
    bool needs_save_as = false;                 // the path is another program's file, a sample, or a folder
    std::optional<std::filesystem::file_time_type> file_time;  // when the file was changed that we know
    PackageExtras package_extras;
    std::optional<std::uint64_t> declined_revision;  // whose changes the person did not want to keep

    std::uint32_t number = 0;  // names its journal
    std::shared_ptr<DocumentJournal> journal;
    bool journaled = false;  // the journal holds a whole copy
    std::optional<Time> last_autosave;
};

std::string document_title_from_path(const std::filesystem::path& path);
std::optional<std::filesystem::file_time_type> time_of_file(const std::filesystem::path& path);  // none: it is gone

// Opens a drawing of our own format. Failures say in the person's language why not.
Result<DocumentTab> open_package(const std::filesystem::path& path);
Result<DocumentTab> document_from_package(PackageContents contents, std::string title);
