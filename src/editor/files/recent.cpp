#include "editor/files/recent.h"

#include <algorithm>

#include "base/version.h"
#include "editor/actions.h"
#include "editor/preferences.h"
#include "gui/window/app.h"
#include "platform/system.h"
#include "state/state_files.h"

namespace {

struct Recent {
    RecentFiles files;
};

void change(RecentFiles files) {
    if (auto* writer = gui::global<std::shared_ptr<StateWriter>>()) (*writer)->save(files);
    use_recent_files(std::move(files));
    gui::refresh_windows();
}

}  // namespace

const RecentFiles& recent_files() {
    static const RecentFiles none;
    const Recent* recent = gui::global<Recent>();
    return recent ? recent->files : none;
}

void use_recent_files(RecentFiles loaded) { gui::set_global(Recent{std::move(loaded)}); }

void note_recent_file(const std::filesystem::path& path) {
    const std::size_t limit = preferences().recent_limit;
    if (limit != 0) gui::run_in_background([path] { platform::note_recent(path, std::string(app_name)); });
    RecentFiles files = recent_files();
    add_recent(files, path, limit);
    change(std::move(files));
}

void forget_recent_file(const std::filesystem::path& path) {
    RecentFiles files = recent_files();
    std::erase(files, path);
    change(std::move(files));
}

void clear_recent_files() { change({}); }

void shorten_recent_files(std::size_t most) {
    RecentFiles files = recent_files();
    files.resize(std::min(files.size(), most));
    change(std::move(files));
}

static bool has_recent_files(const Editor&) { return !recent_files().empty(); }

std::span<const Action> recent_file_actions() {
    static constexpr Action rows[] = {
        {"vector::ClearRecent", tr("Clear Menu"), {}, {}, runs<clear_recent_files>, has_recent_files},
    };
    return rows;
}
