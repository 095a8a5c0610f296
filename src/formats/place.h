// Files placed or dropped into a drawing become one object of it.
#pragma once

#include <filesystem>
#include <variant>

#include "base/result.h"
#include "document/state.h"

struct PlaceablePicture {
    Shared<std::string> bytes;
    std::string mime;
    std::uint32_t width = 0, height = 0;  // in pixels, as stored
};
using PlaceableContent = std::variant<DocumentState, PlaceablePicture>;

// For tasks in the background. The notices get what the person should know of a drawing that lacks something.
Result<PlaceableContent> load_placeable_file(const std::filesystem::path& path, std::vector<Text>* notices = nullptr);
Result<PlaceableContent> placeable_picture(std::string bytes, std::string mime);  // a PNG or JPEG
// A picture, or a group of all that a drawing holds, around a point. It has an id, but is not in the drawing yet.
Node place_content_at(DocumentState& state, const PlaceableContent& content, const std::filesystem::path& path,
                      Point at);
// Shows another picture in the same place, as upright and as wide as the one before. What it filled of a window on it,
// given in its own coordinates, it still fills.
void replace_picture(Document& document, Node& picture, const PlaceablePicture& by, std::optional<Rect> window = {});
