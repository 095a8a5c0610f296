#include <algorithm>
#include <vector>

#include "json/json.h"
#include "shell/ai/entries.h"
#include "text/characters.h"

namespace {

// With the value as its text stands in the file.
struct Member {
    std::string name, value;
};
using Members = std::vector<Member>;

json::Result<Members> read_members(std::string_view text) {
    Members members;
    if (trim_white_space(text).empty()) return members;
    json::Reader in(text);
    std::string_view name;
    if (!in.open('{', "a JSON object")) return std::unexpected(in.error());
    for (bool first = true; in.next('}', first);) {
        if (!in.name(name)) break;
        Member& member = members.emplace_back(std::string(name));
        in.peek();
        const char* start = in.mark().at;
        if (!in.skip()) break;
        member.value.assign(start, in.mark().at);
    }
    if (in.failed() || !in.end()) return std::unexpected(in.error());
    return members;
}

std::string write_members(const Members& members, std::size_t indent) {
    if (members.empty()) return "{}";
    std::string text = "{";
    for (const Member& member : members) {
        text += &member == &members.front() ? "\n" : ",\n";
        text.append(indent + 2, ' ') += json::print(member.name) + ": " + member.value;
    }
    return (text += "\n").append(indent, ' ') + "}";
}

void set(Members& members, const std::string& name, std::string value) {
    const auto found = std::ranges::find(members, name, &Member::name);
    if (found == members.end())
        members.push_back({name, std::move(value)});
    else
        found->value = std::move(value);
}

constexpr const char* servers_name = "mcpServers";

Result<Members> read_servers(const Members& all) {
    const auto found = std::ranges::find(all, servers_name, &Member::name);
    if (found == all.end()) return Members();
    auto servers = read_members(found->value);
    if (!servers) return fail("\"mcpServers\" is not an object");
    return std::move(*servers);
}

// `change` gives false when nothing has to be written.
template <class Change>
Edited edit_servers(std::string_view text, Change change) {
    auto all = read_members(text);
    if (!all) return fail("not valid JSON settings (" + all.error().text() + ")");
    auto servers = read_servers(*all);
    if (!servers) return fail(servers.error());
    if (!change(*servers)) return std::nullopt;
    set(*all, servers_name, write_members(*servers, 2));
    return write_members(*all, 0) + "\n";
}

}  // namespace

Edited add_json_entry(std::string_view text, const ServerEntry& entry) {
    return edit_servers(text, [&](Members& servers) {
        const json::Object starts{{{"command", entry.command}, {"args", json::Array{"--mcp"}}}};
        set(servers, entry.name, json::print(starts));
        return true;
    });
}

Edited remove_json_entry(std::string_view text, const std::string& name) {
    return edit_servers(text, [&](Members& servers) {
        return std::erase_if(servers, [&](const Member& server) { return server.name == name; }) != 0;
    });
}

FoundCommand command_in_json(std::string_view text, const std::string& name) {
    std::optional<std::string> command;
    const auto look = [&](const Members& servers) {
        const auto found = std::ranges::find(servers, name, &Member::name);
        const auto entry = found == servers.end() ? json::Value() : json::parse(found->value).value_or(json::Value());
        const auto* object = std::get_if<json::Object>(&entry);
        const json::Value* value = object ? object->find("command") : nullptr;
        if (const auto* path = value ? std::get_if<std::string>(value) : nullptr) command = *path;
        return false;
    };
    if (const auto read = edit_servers(text, look); !read) return fail(read.error());
    return command;
}
