// The files that were opened last, as the start screen shows them.
#pragma once

#include <ctime>
#include <map>

#include "editor/editor.h"
#include "state/recent_files.h"

struct SeenFile {
    enum State : std::uint8_t { unseen, present, missing } state = unseen;
    std::optional<std::filesystem::file_time_type> changed;
    gui::Image picture;    // null: it has none
    bool looking = false;  // a thread is
};

// What is known of them. Each has a thread that looks at it: a drive that is gone keeps waiting whoever asks.
class SeenFiles final : public gui::Object {
public:
    // To be called by each frame: looks again after two seconds, and at once where a file is new.
    void look(const RecentFiles& files);
    const SeenFile& at(const std::filesystem::path& file) const { return seen_.at(file); }

private:
    void look_at(const std::filesystem::path& file);

    std::map<std::filesystem::path, SeenFile> seen_;
    double last_look_ = 0;
};

std::string time_label(std::time_t changed, std::time_t now);  // "Today, 09:05", "3 Mar", "3 Mar 2025"

gui::El recent_card(Editor& editor, std::size_t number, const std::filesystem::path& file, const SeenFile& seen,
                    double width);
