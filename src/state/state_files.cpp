/*
 * Loads the settings files into one AppState and writes changed ones back on a thread. Each save
 * turns its value into text at once and leaves it in waiting_ under the file's name; run takes out
 * one text at a time and writes it without holding the lock. lock_ guards waiting_, writes_ and
 * done_, through which the callers and the thread talk to each other.
 */
#include "state/state_files.h"

#include <cmath>

#include "base/log.h"
#include "base/read_file.h"
#include "base/save_file.h"

namespace {

constexpr const char* preferences_file = "preferences.json";
constexpr const char* recent_file = "recent.json";
constexpr const char* tools_file = "tool-memory.json";
constexpr const char* window_file = "window.json";
constexpr const char* update_check_file = "update-check.json";
constexpr const char* learned_file = "learned.json";

// A file that can't be read becomes an empty text, so that a missing file goes the same way as a
// damaged one.
std::string read_text(const std::filesystem::path& path) { return read_file(path, 16 << 20).value_or(std::string()); }

// The position may be negative but must be finite. The size needs no such test, since infinity and
// NaN fail the comparisons.
bool is_usable(const WindowState& window) {
    return std::isfinite(window.x) && std::isfinite(window.y) && window.width >= 600 && window.width <= 20000 &&
           window.height >= 440 && window.height <= 20000;
}

}  // namespace

const json::Record& WindowState::record() {
    using json::required;
    // All five are required: a text without "maximized" is refused as a whole, and the window
    // counts as unknown.
    static constexpr json::Member members[] = {
        required<&WindowState::x>("x"),
        required<&WindowState::y>("y"),
        required<&WindowState::width>("width"),
        required<&WindowState::height>("height"),
        required<&WindowState::maximized>("maximized"),
    };
    static constexpr json::Record record{"struct WindowState", members};
    return record;
}

AppState load_app_state(const std::filesystem::path& folder) {
    AppState state;
    state.recent = read_recent_files(read_text(folder / recent_file));
    if (auto window = json::read<WindowState>(read_text(folder / window_file)); window && is_usable(*window))
        state.window = *window;
    if (auto preferences = json::read<Preferences>(read_text(folder / preferences_file)))
        state.preferences = std::move(*preferences);
    // A file may ask for more than the list can hold: 50 becomes 20, while 0 stays 0.
    state.preferences.recent_limit = std::min<std::uint64_t>(state.preferences.recent_limit, most_recent_files);
    state.tools = read_tool_memory(read_text(folder / tools_file));
    state.update_check = json::read<UpdateCheck>(read_text(folder / update_check_file)).value_or(UpdateCheck());
    state.learned = read_learned(read_text(folder / learned_file));
    return state;
}

// The thread starts running here, so thread_ has to stay the last member: run uses the lock, the
// conditions and the map at once.
StateWriter::StateWriter(std::filesystem::path folder) : folder_(std::move(folder)), thread_([this] { run(); }) {}

StateWriter::~StateWriter() {
    {
        std::lock_guard guard(lock_);
        // Set under the lock, or run could miss it between testing its condition and falling
        // asleep.
        done_ = true;
    }
    wake_.notify_one();
    thread_.join();
}

void StateWriter::save(const Preferences& preferences) {
    save(preferences_file, json::write(preferences, json::pretty));
}
void StateWriter::save(const RecentFiles& recent) { save(recent_file, write_recent_files(recent)); }
void StateWriter::save(const ToolMemory& tools) { save(tools_file, json::write(tools, json::pretty)); }
void StateWriter::save(const WindowState& window) { save(window_file, json::write(window, json::pretty)); }
void StateWriter::save(const UpdateCheck& check) { save(update_check_file, json::write(check, json::pretty)); }
void StateWriter::save(const Learned& lessons) { save(learned_file, write_learned(lessons)); }

void StateWriter::save(std::string name, std::string text) {
    {
        std::lock_guard guard(lock_);
        // Replaces a text for the same file that is still waiting, so that of many quick changes
        // only the newest need be written.
        waiting_.insert_or_assign(std::move(name), std::move(text));
    }
    wake_.notify_one();
}

void StateWriter::finish() {
    std::unique_lock guard(lock_);
    // Waiting for an empty map isn't enough, as run takes a text out before it writes it; writes_
    // covers that time. A failed write ends the wait too.
    written_.wait(guard, [this] { return waiting_.empty() && !writes_; });
}

void StateWriter::run() {
    std::unique_lock guard(lock_);
    for (;;) {
        wake_.wait(guard, [this] { return done_ || !waiting_.empty(); });
        // Awake with nothing waiting means done_. Texts still waiting when the destructor sets it
        // are written first.
        if (waiting_.empty()) return;
        // Taken out of the map, so that a save during the write can leave a newer text under the
        // same name for the next round.
        const auto next = waiting_.extract(waiting_.begin());
        writes_ = true;
        // The disk may be slow, and save must not wait for it.
        guard.unlock();
        std::error_code failed;
        // The error is not looked at here, as a folder that couldn't be made shows up as a failed
        // write below.
        std::filesystem::create_directories(folder_, failed);
        if (const auto written = write_file_replacing(folder_ / next.key(), next.mapped()); !written)
            log_warn("state", "{}: {}", next.key(), written.error().message);
        guard.lock();
        writes_ = false;
        written_.notify_all();
    }
}
