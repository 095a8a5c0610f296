// A card with the steps of a guide. Its owner knows which are done.
#pragma once

#include <vector>

#include "base/texts.h"
#include "gui/element/element.h"
#include "ui/looks.h"

struct ChecklistStep {
    Text title;
    bool done = false;
};

struct Checklist {
    gui::ElementId id;
    Text title;
    std::vector<ChecklistStep> steps;
    Text hint{};  // to the first step that is not done
    gui::Fn<void(gui::Window&)> on_close{};

    gui::El render(gui::Window& window) const;

private:
    gui::El header() const;
    gui::El step(std::size_t index, bool is_current) const;
};
