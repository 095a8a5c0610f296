// Looks for a new version once a day, and whenever the person asks.
#pragma once

#include <thread>

#include "editor/editor.h"
#include "shell/update/signed.h"
#include "state/update_check.h"

class Updates : public gui::Object {
public:
    Updates(UpdateSource source, UpdateCheck last);

    void begin_schedule();
    bool checking() const { return checking_; }
    // Answers in the editor's window, also when a check is already going on.
    void check_for(Editor& editor);

private:
    void check();
    void check_when_due();
    void finish(const Result<std::optional<NewVersion>>& found);

    UpdateSource source_;
    UpdateCheck last_;
    bool checking_ = false, told_ = false;
    gui::Weak<Editor> asked_;
    gui::Subscription next_;
    std::jthread thread_;  // ends when this does
};

// The program's own; null when this build doesn't check for updates.
gui::Entity<Updates> updates();
void start_updates(const UpdateCheck& last);
void check_for_updates(Editor& editor);

// Removes what updaters left in the folder for temporary files.
void remove_stale_updates(const std::filesystem::path& folder);
