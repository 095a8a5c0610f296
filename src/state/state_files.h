// The settings files in the program's data folder: read once at the start, written in the background.
#pragma once

#include <condition_variable>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "state/learned.h"
#include "state/preferences.h"
#include "state/recent_files.h"
#include "state/tool_memory.h"
#include "state/update_check.h"

// Where the editor's window was.
struct WindowState {
    float x = 0, y = 0, width = 0, height = 0;
    bool maximized = false;

    bool operator==(const WindowState&) const = default;
    static const json::Record& record();
};

struct AppState {
    RecentFiles recent;
    Preferences preferences;
    std::optional<WindowState> window;
    ToolMemory tools;
    UpdateCheck update_check;
    Learned learned;
};

// A file that is missing or damaged counts as never written.
AppState load_app_state(const std::filesystem::path& folder);

// Writes settings files on a thread of its own, one at a time and the newest text last, so that two quick
// changes never mix. A failed write leaves the old file; the next change tries again.
class StateWriter {
public:
    explicit StateWriter(std::filesystem::path folder);
    ~StateWriter();  // after the last write

    void save(const Preferences& preferences);
    void save(const RecentFiles& recent);
    void save(const ToolMemory& tools);
    void save(const WindowState& window);
    void save(const UpdateCheck& check);
    void save(const Learned& lessons);
    void finish();  // waits until all of it is on the disk

private:
    void save(std::string name, std::string text);
    void run();

    std::filesystem::path folder_;
    std::mutex lock_;
    std::condition_variable wake_, written_;
    std::map<std::string, std::string> waiting_;
    bool writes_ = false, done_ = false;
    std::thread thread_;
};
