// Pictures that stay files of their own. The drawing keeps a copy, which shows while the file is away.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <vector>

#include "document/node.h"
#include "formats/place.h"
#include "gui/core/fn.h"
#include "ui/toast.h"

struct Editor;
struct OpenDocument;

enum class LinkState : std::uint8_t { up_to_date, changed, missing };

// On the page, or in a symbol or pattern, where an object of the page may have the same id.
struct LinkedPicture {
    Id id = 0, owner = 0;  // the owner is the picture itself, or has it in its mask
    LinkedSource link;
};

struct LinkCheck {
    LinkedPicture picture;
    std::optional<std::filesystem::path> found;  // there, or beside the drawing
    LinkState state = LinkState::missing;
    std::vector<Id> shown_by = {};  // itself, or the objects that show its symbol or pattern
};

// In tree order, those in symbols and patterns last. It reads all the files: a task for the background.
std::function<std::vector<LinkCheck>()> link_check(const OpenDocument& document);
// Shows the notice about the drawing, if there is one, and adds whether files of its pictures changed or are missing,
// unless it was closed meanwhile.
void report_stale_links(Editor& editor, const OpenDocument* document, const Toast& notice = {});

Result<PlaceablePicture> load_linkable_file(const std::filesystem::path& file);
void link_to(Node& picture, const std::filesystem::path& file);  // of which the drawing has a copy already
// Shows what the file holds now, and calls back, also when it can't be read.
void update_link(Editor& editor, const LinkedPicture& picture, const std::filesystem::path& file,
                 gui::Fn<void()> done = {});
void embed_link(Editor& editor, const LinkedPicture& picture);
