#include <toml++/toml.h>

#include <set>
#include <sstream>

#include "shell/ai/entries.h"

namespace {

constexpr const char* servers_name = "mcp_servers";

Result<toml::table> parse(std::string_view text) {
    try {
        return toml::parse(text);
    } catch (const toml::parse_error& error) {
        return fail("not valid TOML settings (" + std::string(error.description()) + ")");
    }
}

toml::table* servers_in(toml::table& settings) { return settings[servers_name].as_table(); }

Result<toml::table> parse_with_servers(std::string_view text) {
    auto settings = parse(text);
    if (settings && settings->contains(servers_name) && !servers_in(*settings))
        return fail("\"mcp_servers\" is not a table");
    return settings;
}

std::string written(const toml::node& node) {
    std::ostringstream text;
    text << toml::toml_formatter(node, toml::toml_formatter::default_flags & ~toml::format_flags::indentation);
    return text.str();
}

toml::table starting(const std::string& command) {
    return toml::table{{"command", command}, {"args", toml::array{"--mcp"}}, {"tool_timeout_sec", 900}};
}

std::string section(const ServerEntry& entry) {
    constexpr const char* bare = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_";
    const bool is_bare = entry.name.find_first_not_of(bare) == std::string::npos;
    const std::string name = is_bare ? entry.name : written(toml::value<std::string>(entry.name));
    return "[mcp_servers." + name + "]\ncommand = " + written(toml::value<std::string>(entry.command)) +
           "\nargs = [\"--mcp\"]\ntool_timeout_sec = 900\n";
}

std::vector<std::string_view> lines_of(std::string_view text) {  // with their ends
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const std::size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
        lines.push_back(text.substr(0, length));
        text.remove_prefix(length);
    }
    return lines;
}

// Adds the lines of a node whose key stands in line `first`. Those of tables below it may be anywhere.
void collect_lines(const toml::node& node, std::size_t first, std::set<std::size_t>& lines) {
    for (std::size_t line = first; line <= node.source().end.line; ++line) lines.insert(line - 1);
    const toml::table* table = node.as_table();
    if (!table || table->is_inline()) return;
    for (const auto& [key, value] : *table)
        collect_lines(value, std::min(key.source().begin.line, value.source().begin.line), lines);
}

// `{ a = {…}, b = {…} }` has no lines of its own: the whole value is written anew.
std::string change_inline(std::string_view text, const toml::table& servers, const std::string& name,
                          const ServerEntry* added) {
    toml::table changed = servers;
    changed.erase(name);
    if (added) changed.insert_or_assign(name, starting(added->command));
    changed.is_inline(true);
    const auto offset = [&](toml::source_position place) {
        const auto lines = lines_of(text);
        std::size_t at = static_cast<std::size_t>(lines[place.line - 1].data() - text.data());
        for (std::size_t column = 1; column < place.column; ++column)  // which count characters
            do ++at;
            while (at < text.size() && (text[at] & 0xc0) == 0x80);
        return at;
    };
    return std::string(text.substr(0, offset(servers.source().begin)))
        .append(written(changed))
        .append(text.substr(offset(servers.source().end)));
}

// The new section stands where the old one began, or at the end.
std::string change_lines(std::string_view text, const toml::node* old, const ServerEntry* added, bool at_end) {
    const auto lines = lines_of(text);
    std::set<std::size_t> gone;
    if (old) collect_lines(*old, old->source().begin.line, gone);
    const std::size_t place = gone.empty() || at_end ? lines.size() : *gone.begin();
    std::string result;
    for (std::size_t i = 0; i <= lines.size(); ++i) {
        if (i == place && added) {
            if (!result.empty() && result.back() != '\n') result += '\n';
            if (!result.empty() && gone.empty()) result += '\n';
            result += section(*added);
        }
        if (i != lines.size() && !gone.contains(i)) result += lines[i];
    }
    // With the last section goes the empty line that was put before it.
    if (!added && gone.contains(lines.size() - 1) && result.ends_with("\n\n")) result.pop_back();
    return result;
}

// Whether the new text says the same as the old one, but for the entry.
bool changes_only(const std::string& name, const ServerEntry* added, toml::table before, std::string_view text) {
    auto after = parse(text);
    if (!after) return false;
    const auto command = (*after)[servers_name][name]["command"].value<std::string>();
    const auto leave_out = [&](toml::table& settings) {
        toml::table* servers = servers_in(settings);
        if (!servers) return;
        servers->erase(name);
        if (servers->empty()) settings.erase(servers_name);
    };
    leave_out(before);
    leave_out(*after);
    return (added ? command == added->command : !command) && *after == before;
}

Edited edit(std::string_view text, const std::string& name, const ServerEntry* added) {
    auto settings = parse_with_servers(text);
    if (!settings) return fail(settings.error());
    const toml::table* servers = servers_in(*settings);
    const toml::node* old = servers ? servers->get(name) : nullptr;
    if (!added && !old) return std::nullopt;
    if (servers && servers->is_inline()) {
        std::string changed = change_inline(text, *servers, name, added);
        if (changes_only(name, added, *settings, changed)) return changed;
    } else {
        for (const bool at_end : {false, true}) {
            std::string changed = change_lines(text, old, added, at_end);
            if (changes_only(name, added, *settings, changed)) return changed;
        }
    }
    return fail("this file is laid out in a way that the app cannot edit");
}

}  // namespace

Edited add_toml_entry(std::string_view text, const ServerEntry& entry) { return edit(text, entry.name, &entry); }

Edited remove_toml_entry(std::string_view text, const std::string& name) { return edit(text, name, nullptr); }

FoundCommand command_in_toml(std::string_view text, const std::string& name) {
    auto settings = parse(text);
    if (!settings) return fail(settings.error());
    return (*settings)[servers_name][name]["command"].value<std::string>();
}
