// A view for the tests of components: describes itself by a lambda.
#pragma once

#include "gui/test/stage.h"

struct Described final : gui::View {
    gui::Fn<gui::El(gui::Window&)> describe;

    explicit Described(gui::Fn<gui::El(gui::Window&)> describe) : describe(std::move(describe)) {}
    gui::El render(gui::Window& window) override { return describe(window); }
};
