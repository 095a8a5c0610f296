#include "shell/hand_over.h"

#include <algorithm>
#include <thread>

#include "base/random_name.h"
#include "base/read_file.h"
#include "base/save_file.h"
#include "base/utf8.h"
#include "json/record.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {
constexpr std::uint64_t longest = 16 << 20;

fs::path token_beside(fs::path file) { return file.replace_extension("token"); }
}  // namespace

bool hand_over(const fs::path& inbox, HandOver launch, std::chrono::milliseconds patience) {
    std::vector<std::string> paths;
    std::error_code error;
    for (const fs::path& file : launch.files) {
        const fs::path full = fs::absolute(file, error);
        paths.push_back(error ? file.string() : full.string());
        if (!is_utf8(paths.back())) return false;
    }
    const fs::path file = inbox / (random_name() + ".json");
    if (!launch.activation.empty() && !write_file_replacing(token_beside(file), launch.activation)) return false;
    if (!write_file_replacing(file, json::write(paths))) return false;
    for (const auto end = std::chrono::steady_clock::now() + patience; std::chrono::steady_clock::now() < end;) {
        if (!fs::exists(file, error)) return true;
        std::this_thread::sleep_for(10ms);
    }
    fs::remove(token_beside(file), error);
    return !fs::remove(file, error);
}

std::vector<HandOver> take_hand_overs(const fs::path& inbox) {
    std::vector<std::pair<fs::file_time_type, fs::path>> waiting;
    std::error_code error;
    for (fs::directory_iterator file(inbox, error), end; !error && file != end; file.increment(error)) {
        std::error_code ignored;
        if (file->path().extension() == ".json") waiting.emplace_back(file->last_write_time(ignored), file->path());
    }
    std::ranges::sort(waiting);

    std::vector<HandOver> taken;
    for (const auto& [time, file] : waiting) {
        const auto text = read_file(file, longest), token = read_file(token_beside(file), longest);
        fs::remove(token_beside(file), error);
        if (!fs::remove(file, error) || !text) continue;  // somebody else has taken it
        if (const auto paths = json::read<std::vector<std::string>>(*text))
            taken.push_back({{paths->begin(), paths->end()}, token.value_or("")});
    }
    return taken;
}
