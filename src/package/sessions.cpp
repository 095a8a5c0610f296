/*
 * Tells running sessions from ended ones by a lock file in each folder: whoever can take the lock
 * has the folder to itself. claim_session hands its lock to the run, and find_unsaved_work passes
 * over folders whose lock is taken.
 */
#include "package/sessions.h"

#include <algorithm>

#include "base/random_name.h"

namespace fs = std::filesystem;

namespace {
platform::Lock lock_session(const fs::path& folder) { return platform::take_lock(folder / "session.lock"); }
}  // namespace

Session claim_session(const fs::path& recovery) {
    // A run that starts at the same moment may take a new folder for an old one, and remove it.
    for (int tries = 0; tries != 5; ++tries) {
        const fs::path folder = recovery / random_name();
        std::error_code error;
        fs::create_directories(folder, error);
        // Between the making and the locking of the folder another run may have removed it. So its
        // existence is checked once the lock is held, and a failed try goes on with a new name.
        if (platform::Lock lock = lock_session(folder); lock && fs::exists(folder, error))
            return {folder, std::move(lock)};
    }
    return {};
}

std::vector<JournalEntry> find_unsaved_work(const fs::path& recovery) {
    std::vector<JournalEntry> found;
    std::error_code error;
    for (fs::directory_iterator folder(recovery, error), end; !error && folder != end; folder.increment(error)) {
        std::error_code ignored;
        if (!folder->is_directory(ignored)) continue;
        const platform::Lock lock = lock_session(folder->path());
        if (!lock) continue;  // its run goes on
        std::vector<JournalEntry> entries = scan_document_journal(folder->path());
        if (entries.empty()) fs::remove_all(folder->path(), ignored);
        for (JournalEntry& entry : entries) {
            entry.lock = lock;
            found.push_back(std::move(entry));
        }
    }
    std::ranges::stable_sort(found, {}, [](const JournalEntry& entry) { return entry.info.saved_at; });
    return found;
}
