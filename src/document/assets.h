// The picture data of a drawing, kept under the hash of its bytes.
#pragma once

#include <functional>
#include <string>

#include "document/node.h"

std::string asset_key(std::string_view bytes);

// Gives the key. Data that the drawing has already is not added again.
std::string add_asset(Document& document, std::string mime, Shared<std::string> data);

// The key that a picture refers to; null for other objects and for links without a copy.
const std::string* shown_asset(const Node& node);

// The data of all pictures in an object, also in clips and masks.
void collect_assets(const Document& document, const Node& node, std::map<std::string, Shared<Asset>>& found);
// Removes data that no picture shows, be it in a symbol, a pattern, a clip or a mask.
void drop_unused_assets(Document& document);
