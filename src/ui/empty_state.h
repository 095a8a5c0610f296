// What a list or a panel shows while it has nothing to show.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"
#include "ui/looks.h"

struct EmptyState {
    struct Action {
        Text label;
        Press run;
    };

    gui::ElementId id;
    gui::Icon icon;
    Text title, body;
    std::optional<Action> action{};

    gui::El render(gui::Window& window) const;
};
