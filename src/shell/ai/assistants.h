// The assistants on this computer that can be set up to start this program.
#pragma once

#include <filesystem>
#include <span>

#include "shell/ai/entries.h"

struct AssistantFolders {
    std::filesystem::path settings, codex;
};
std::optional<AssistantFolders> assistant_folders();

struct Assistant {
    std::string_view key, name;
    std::filesystem::path (*file)(const AssistantFolders& folders);
    Edited (*add)(std::string_view text, const ServerEntry& entry);
    Edited (*remove)(std::string_view text, const std::string& name);
    FoundCommand (*command)(std::string_view text, const std::string& name);
};
std::span<const Assistant> assistants();

enum class SetupStatus : std::uint8_t {
    missing,  // the assistant itself
    not_set_up,
    set_up,
    elsewhere,  // for another copy of this program
    unreadable,
};

ServerEntry our_entry();  // of the running program
SetupStatus setup_status(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry);
// The file as it was stays beside it. A failure changes nothing.
Result<void> set_up(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry);
Result<void> take_out(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry);

// For any other assistant, and to do the same by hand.
std::string setup_instructions(const ServerEntry& entry);

// An assistant would not find the program again.
bool runs_from_temporary_place();
