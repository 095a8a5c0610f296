// Word of new versions. A server is not believed: only what one of the program's own keys has signed.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <stop_token>
#include <string>

#include "base/result.h"

struct UpdateSource {
    std::string address;
    std::string context;                      // stands in front of what is signed
    std::map<std::string, std::string> keys;  // Ed25519, by their names
    bool allow_local = false;                 // a test's own server
};
// A setting of the build. None: it doesn't check for updates.
std::optional<UpdateSource> update_source();
// A line each: "name:key", the key in Base64. None at all when a line is wrong.
std::map<std::string, std::string> read_update_keys(std::string_view lines);

struct NewVersion {
    std::string number;  // "1.3.0"
    std::optional<std::string> notes;
    std::string url, sha256;
    std::uint64_t size = 0;
};
// None: this is the newest version for this kind of computer.
Result<std::optional<NewVersion>> ask_for_new_version(const UpdateSource& source, std::stop_token stop = {});

using Version = std::array<std::uint32_t, 3>;
std::optional<Version> read_version(std::string_view text);
