#include "shell/ai/assistants.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/read_file.h"
#include "base/temporary_folder.h"

namespace fs = std::filesystem;

TEST(Assistants, AreSetUpAndTakenOutAgain) {
    const TemporaryFolder home;
    const AssistantFolders folders{home.path / "config", home.path / ".codex"};
    const ServerEntry ours{"vorm", home.path / "vorm"}, other{"vorm", home.path / "other"};
    for (const Assistant& assistant : assistants()) {
        SCOPED_TRACE(assistant.name);
        const auto status = [&](const ServerEntry& entry) { return setup_status(assistant, folders, entry); };
        const fs::path file = assistant.file(folders), backup = file.string() + ".vorm.bak";
        EXPECT_EQ(status(ours), SetupStatus::missing);
        EXPECT_TRUE(set_up(assistant, folders, ours));
        EXPECT_EQ(status(ours), SetupStatus::set_up);
        EXPECT_EQ(status(other), SetupStatus::elsewhere);
        EXPECT_FALSE(fs::exists(backup));

        // Kept elsewhere, and nobody else's business.
        const fs::path kept = home.path / "kept";
        fs::rename(file, kept);
        fs::create_symlink(kept, file);
        fs::permissions(kept, fs::perms::owner_read | fs::perms::owner_write);
        EXPECT_TRUE(take_out(assistant, folders, ours));
        EXPECT_EQ(status(ours), SetupStatus::not_set_up);
        EXPECT_TRUE(fs::is_symlink(file));
        for (const fs::path& one : {kept, fs::path(kept.string() + ".vorm.bak")})
            EXPECT_EQ(fs::status(one).permissions(), fs::perms::owner_read | fs::perms::owner_write) << one;

        std::ofstream(kept) << "{ = broken";
        EXPECT_EQ(status(ours), SetupStatus::unreadable);
        EXPECT_FALSE(set_up(assistant, folders, ours));
        EXPECT_EQ(read_file(kept), "{ = broken");
    }
}

TEST(Assistants, WhatAShellReadsIsEscapedInTheCommand) {
    const std::string text = setup_instructions({"vorm", "/a $HOME \"b\"/vorm"});
    EXPECT_NE(text.find(R"(claude mcp add vorm -- "/a \$HOME \"b\"/vorm" --mcp)"), text.npos) << text;
    EXPECT_NE(text.find("[mcp_servers.vorm]\n"), text.npos);
}
