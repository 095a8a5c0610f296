// The lessons that the person has opened, by their ids: `learned.json`.
#pragma once

#include <set>
#include <string>
#include <string_view>

using Learned = std::set<std::string>;

Learned read_learned(std::string_view text);  // empty when the text is damaged
std::string write_learned(const Learned& ids);
