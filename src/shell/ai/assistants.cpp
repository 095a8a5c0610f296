#include "shell/ai/assistants.h"

#include <algorithm>
#include <cstdlib>

#include "base/read_file.h"
#include "base/save_file.h"
#include "base/utf8.h"
#include "base/version.h"
#include "base/without_links.h"
#include "json/json.h"
#include "platform/system.h"

namespace fs = std::filesystem;

namespace {

constexpr std::uint64_t largest_file = 4 << 20;

fs::path with_name(const fs::path& file, const std::string& ending) {
    return file.parent_path() / (file.filename().string() + ending);
}

Result<std::string> read_settings(const fs::path& file) {  // empty when there are none yet
    std::error_code error;
    if (!fs::exists(file, error) && !error) return "";
    auto text = read_file(file, largest_file);
    if (text && !is_utf8(*text)) return fail("the file is no UTF-8 text");
    return text;
}

// `edit` makes the new text of the old one.
template <class Edit>
Result<void> change_settings(const fs::path& found, const std::string& name, Edit edit) {
    const fs::path file = without_links(found);
    const auto failure = [&](const std::string& why) { return fail(file.string() + ": " + why); };
    const auto text = read_settings(file);
    if (!text) return failure(text.error().message);
    const Edited changed = edit(*text);
    if (!changed) return failure(changed.error().message);
    if (!*changed) return {};

    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    if (!error && fs::exists(file, error))
        fs::copy_file(file, with_name(file, "." + name + ".bak"), fs::copy_options::overwrite_existing, error);
    if (error) return failure(error.message());
    if (const auto written = write_file_replacing(file, **changed); !written) return failure(written.error().message);
    return {};
}

bool lies_in(const fs::path& file, const fs::path& folder) {
    return std::ranges::mismatch(folder, file).in1 == folder.end();
}

}  // namespace

std::span<const Assistant> assistants() {
    static constexpr Assistant all[] = {
        {"claude", "Claude Desktop",
         [](const AssistantFolders& folders) { return folders.settings / "Claude" / "claude_desktop_config.json"; },
         add_json_entry, remove_json_entry, command_in_json},
        {"codex", "Codex", [](const AssistantFolders& folders) { return folders.codex / "config.toml"; },
         add_toml_entry, remove_toml_entry, command_in_toml},
    };
    return all;
}

std::optional<AssistantFolders> assistant_folders() {
    const auto folders = platform::folders(std::string(app_id));
    if (!folders || platform::home().empty()) return {};
    const char* chosen = std::getenv("CODEX_HOME");
    const fs::path codex = chosen ? chosen : "";
    return AssistantFolders{folders->settings, codex.is_absolute() ? codex : platform::home() / ".codex"};
}

ServerEntry our_entry() { return {std::string(app_key), mended_utf8(platform::program().string())}; }

SetupStatus setup_status(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry) {
    const fs::path file = assistant.file(folders);
    std::error_code error;
    if (!fs::is_directory(file.parent_path(), error)) return SetupStatus::missing;
    const auto text = read_settings(file);
    if (!text) return SetupStatus::unreadable;
    const auto command = assistant.command(*text, entry.name);
    if (!command) return SetupStatus::unreadable;
    if (!*command) return SetupStatus::not_set_up;
    return without_links(**command) == without_links(entry.command) ? SetupStatus::set_up : SetupStatus::elsewhere;
}

Result<void> set_up(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry) {
    return change_settings(
        assistant.file(folders), entry.name, [&](const std::string& text) { return assistant.add(text, entry); });
}

Result<void> take_out(const Assistant& assistant, const AssistantFolders& folders, const ServerEntry& entry) {
    return change_settings(assistant.file(folders), entry.name, [&](const std::string& text) {
        return assistant.remove(text, entry.name);
    });
}

std::string setup_instructions(const ServerEntry& entry) {
    const json::Object starts{{{"command", entry.command}, {"args", json::Array{"--mcp"}}}};
    const json::Object servers{{{"mcpServers", json::Object{{{entry.name, starts}}}}}};
    std::string quoted;
    for (const char c : entry.command) {
        if (std::string_view("\"\\$`").find(c) != std::string_view::npos) quoted += '\\';  // else a shell reads it
        quoted += c;
    }
    return json::print(servers, json::pretty) + "\n\nClaude Code:\nclaude mcp add " + entry.name + " -- \"" + quoted +
           "\" --mcp\n\nCodex, in ~/.codex/config.toml:\n" + add_toml_entry("", entry).value_or("").value_or("");
}

bool runs_from_temporary_place() {
    std::error_code error;
    const fs::path temporary = fs::temp_directory_path(error);
    return !error && lies_in(platform::program(), without_links(temporary));
}
