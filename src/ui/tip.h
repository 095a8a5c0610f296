// What the program's widgets explain about themselves: element.tooltip(Tip{.title = tr("Undo"), .binding = "ctrl-z"})
#pragma once

#include <string>

#include "base/texts.h"
#include "gui/core/action.h"
#include "gui/element/element.h"

struct Tip {
    Text title;
    Text description{};
    std::string binding{};    // the keys of the command, as in key bindings
    Text alias{};             // another name that people know the command by
    gui::AnyAction action{};  // the command itself, whose keys show where there is no `binding`

    gui::El render(gui::Window& window) const;
};

// A short text on a key cap.
struct Kbd {
    std::string label;
    std::optional<gui::Hsla> color{};  // tints the cap and the text

    gui::El render(gui::Window& window) const;
};
