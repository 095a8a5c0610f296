/*
 * Keeps the list of recent documents and converts it to and from JSON. Reading goes through
 * add_recent too, so a file with duplicates or too many paths comes out in order.
 */
#include "state/recent_files.h"

#include <algorithm>

#include "base/utf8.h"
#include "json/record.h"

namespace {

struct Stored {
    std::vector<std::string> paths;

    static const json::Record& record() {
        static constexpr json::Member members[] = {json::required<&Stored::paths>("paths")};
        static constexpr json::Record record{"struct RecentFiles", members};
        return record;
    }
};

}  // namespace

// The path is taken by value, so that it outlives the erasing even if the caller passes an entry
// of the same list.
void add_recent(RecentFiles& files, std::filesystem::path path, std::size_t limit) {
    std::erase(files, path);
    files.insert(files.begin(), std::move(path));
    // Cuts the oldest entries off; a limit of 0 leaves the list empty.
    files.resize(std::min({files.size(), limit, most_recent_files}));
}

RecentFiles read_recent_files(std::string_view text) {
    const auto stored = json::read<Stored>(text);
    RecentFiles files;
    if (!stored) return files;
    // Backwards, as add_recent puts each path first: a, b, a is added from its end and gives a, b.
    for (auto path = stored->paths.rbegin(); path != stored->paths.rend(); ++path)
        add_recent(files, *path, most_recent_files);
    return files;
}

std::string write_recent_files(const RecentFiles& files) {
    Stored stored;
    // JSON holds Unicode alone; one path in another encoding must not cost the others their place.
    for (const auto& path : files)
        if (is_utf8(path.native())) stored.paths.push_back(path.native());
    return json::write(stored, json::pretty);
}
