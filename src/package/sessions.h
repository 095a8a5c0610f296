// Where each run of the program keeps its unsaved work: a folder of its own below "recovery", locked while the run goes
// on. What ended runs left there is found at the next start.
#pragma once

#include "package/journal.h"

struct Session {
    std::filesystem::path folder;  // empty where none can be made: then the run keeps nothing
    platform::Lock lock;
};
Session claim_session(const std::filesystem::path& recovery);

// Latest last, so that it shows when all are opened. The entries keep their folder locked, so that no other run offers
// them too. Folders of ended runs that hold no work are removed.
std::vector<JournalEntry> find_unsaved_work(const std::filesystem::path& recovery);
