// Assistants list the programs that they start in a settings file. These change one entry in its text; all others, and
// what people wrote around them, stay.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

struct ServerEntry {
    std::string name, command;  // a program, started with "--mcp"
};

// The new text; none: there is nothing to change.
using Edited = Result<std::optional<std::string>>;
using FoundCommand = Result<std::optional<std::string>>;  // none: there is no such entry, or it starts nothing

// {"mcpServers": {name: {"command": …}}}
Edited add_json_entry(std::string_view text, const ServerEntry& entry);
Edited remove_json_entry(std::string_view text, const std::string& name);
FoundCommand command_in_json(std::string_view text, const std::string& name);

// [mcp_servers.name]
Edited add_toml_entry(std::string_view text, const ServerEntry& entry);
Edited remove_toml_entry(std::string_view text, const std::string& name);
FoundCommand command_in_toml(std::string_view text, const std::string& name);
