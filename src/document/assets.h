// The picture data of a drawing, kept under the hash of its bytes.
#pragma once

#include <map>
#include <string>

#include "document/tree.h"

std::string asset_key(std::string_view bytes);

// Gives the key. Data that the drawing has already is not added again.
std::string add_asset(Document& document, std::string mime, Shared<std::string> data);

// The key that a picture refers to; null for other objects and for links without a copy.
const std::string* shown_asset(const Node& node);

// Removes data that no picture shows, be it in a symbol, a pattern, a clip or a mask.
void drop_unused_assets(Document& document);

// Puts data that came from elsewhere under its own keys, and gives the new key for each old one that changed.
std::map<std::string, std::string> rekey_assets(Assets& assets);
// The pictures in an object follow.
void rename_assets(Node& node, const std::map<std::string, std::string>& new_keys);
