/*
 * Looks for a newer version in the background and tells the person about it. A timer calls
 * check_when_due again and again; a due look, or a request through check_for, starts one thread
 * that asks the source and posts its result to finish. While checking_ is set no second check
 * starts, and an editor that asks meanwhile waits in asked_ for the result of the running one. The
 * time of a successful check goes to the StateWriter, so that the day counts across restarts.
 */
#include "shell/update/updates.h"

#include "base/clock.h"
#include "base/log.h"
#include "base/version.h"
#include "editor/preferences.h"
#include "state/state_files.h"
#include "ui/toast.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

// Looking hourly at a daily limit lets a program that stays open for days notice in time, and
// gives a failed check another try about an hour later.
constexpr double after_start = 8'000, between_looks = 3'600'000;  // milliseconds
constexpr std::uint64_t day = 86'400;                             // seconds

void offer(const NewVersion& version) {
    show_toast({.message = fill(tr("{app} {version} is available"), {{"app", app_name}, {"version", version.number}}),
                .action = Toast::Action{tr("Download"), [url = version.url] { gui::open_url(url); }},
                .sticky = true,
                .symbol = {"download"}});
}

void answer(Editor& editor, const std::string& message, std::string_view detail) {
    editor.window->activate();
    editor.window->prompt(message, std::string(detail), {tr("OK")}, [] {});
}

}  // namespace

Updates::Updates(UpdateSource source, UpdateCheck last) : source_(std::move(source)), last_(last) {}

void Updates::begin_schedule() { next_ = gui::after(after_start, bind(&Updates::check_when_due)); }

void Updates::check_when_due() {
    const auto now = static_cast<std::uint64_t>(seconds_since_1970());
    // A last check in the future isn't due: without the first comparison the unsigned difference
    // would wrap to a huge number. From 1,000,000 on, a check is due at 1,086,400 and not a second
    // earlier.
    const bool due = now >= last_.last_check && now - last_.last_check >= day;
    if (due && preferences().check_updates && !checking_) check();
    // Set again even when nothing was due or checks are turned off, so that turning them on works
    // without a restart.
    next_ = gui::after(between_looks, bind(&Updates::check_when_due));
}

void Updates::check_for(Editor& editor) {
    // Stored before the test, so that a check already under way answers this editor too. A later
    // editor takes the place of an earlier one.
    asked_ = editor;
    if (!checking_) check();
}

// Callers test checking_ first. Assigning to thread_ stops and joins the thread before it, which
// by then has already posted its result.
void Updates::check() {
    checking_ = true;
    notify();
    // A thread of its own, as servers may be slow and the program must be able to end.
    thread_ = std::jthread([source = source_, here = gui::Weak<Updates>(*this)](std::stop_token stop) {
        // The slow question is asked while the capture is made, so still on this thread; the
        // posted function merely hands over the result, and drops it when the Updates object is
        // gone.
        gui::post([here, found = ask_for_new_version(source, stop)] {
            if (const auto alive = here.lock()) alive->finish(found);
        });
    });
}

void Updates::finish(const Result<std::optional<NewVersion>>& found) {
    checking_ = false;
    notify();
    if (found) {
        // A failed check leaves the old time, so the next look tries again.
        last_.last_check = static_cast<std::uint64_t>(seconds_since_1970());
        if (auto* files = gui::global<std::shared_ptr<StateWriter>>()) (*files)->save(last_);
    } else {
        log_warn("shell::update", "update check failed: {}", found.error().message);
    }
    // Emptied here, or a later check by the timer would answer an editor that had asked long ago.
    const auto editor = std::exchange(asked_, {}).lock();
    if (found && *found) {
        // The timer's checks offer a version once per run, while a person who asked gets the offer
        // each time. The exchange stands first so that an offer made on request counts as told as
        // well.
        if (!std::exchange(told_, true) || editor) offer(**found);
    } else if (editor && found) {
        answer(*editor, fill(tr("{app} is up to date"), {{"app", app_name}}),
               fill(tr("Version {version} is the newest one."), {{"version", app_version}}));
    } else if (editor) {
        answer(*editor, std::string(tr("Couldn’t check for updates")),
               tr("Check your internet connection and try again."));
    }
}

gui::Entity<Updates> updates() {
    const auto* all = gui::global<gui::Entity<Updates>>();
    return all ? *all : nullptr;
}

void start_updates(const UpdateCheck& last) {
    auto source = update_source();
    if (!source) return;
    const auto all = gui::make<Updates>(std::move(*source), last);
    all->begin_schedule();
    gui::set_global(all);
    gui::run_in_background([] {
        std::error_code none;
        // If there is no such folder the path is empty, and the search ends before its first
        // entry.
        remove_stale_updates(fs::temp_directory_path(none));
    });
}

void check_for_updates(Editor& editor) {
    if (const auto all = updates())
        all->check_for(editor);
    else
        answer(editor, std::string(tr("This version doesn’t check for updates.")), "");
}

void remove_stale_updates(const fs::path& folder) {
    const std::string start = std::string(app_key) + "-update-";
    // Takes only real folders, not links, whose names are the prefix and 16 hexadecimal digits.
    // The ten minutes spare a folder that was changed just now. On failure last_write_time gives
    // the smallest time, which would pass for old, so the error is tested after it.
    const auto is_stale = [&](const fs::directory_entry& entry) {
        const std::string name = entry.path().filename();
        std::error_code gone;
        return name.size() == start.size() + 16 && name.starts_with(start) &&
               name.find_first_not_of("0123456789abcdefABCDEF", start.size()) == name.npos &&
               entry.symlink_status(gone).type() == fs::file_type::directory &&
               entry.last_write_time(gone) <= fs::file_time_type::clock::now() - 600s && !gone;
    };
    std::error_code failed;
    for (fs::directory_iterator entry(folder, failed), end; !failed && entry != end; entry.increment(failed))
        if (std::error_code ignored; is_stale(*entry)) fs::remove_all(entry->path(), ignored);
}
