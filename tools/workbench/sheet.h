// A picture of whatever elements show.
#pragma once

#include "gui/test/stage.h"
#include "ui/appearance.h"

// A view that a function describes.
struct Shows : gui::View {
    explicit Shows(gui::Fn<gui::El(gui::Window&)> f) : f(std::move(f)) {}
    gui::El render(gui::Window& window) override { return f(window); }
    gui::Fn<gui::El(gui::Window&)> f;
};

// As high as the content needs.
void draw_sheet(const std::string& file, double width, double scale, const gui::Fn<gui::El()>& content,
                ColorScheme appearance = ColorScheme::light);
