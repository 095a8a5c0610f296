// Asks the person whether an assistant may do something.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "gui/window/app.h"

enum class Consent : std::uint8_t { once, session, no };

struct Question {
    std::string client, summary;
    std::optional<std::string> document;
    bool can_undo = false;
    std::vector<std::string> details, preview;
};

// Opens a dialog that answers once, unless `close_dialog` of the window ends it before.
gui::Entity<gui::View> ask(gui::Window& window, Question question, gui::Fn<void(Consent)> answer);
