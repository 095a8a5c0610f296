// The widgets that `workbench widgets` draws.
#pragma once

#include <span>
#include <string_view>

#include "gui/test/stage.h"

// Input brings the first ones, to the widget with the id "it". The others are up to the row.
enum class Shown : std::uint8_t { rest, hover, pressed, focus, selected, disabled };

// One widget in all its states.
struct GalleryRow {
    std::string_view name;
    gui::Size size;                                     // of each picture
    gui::El (*show)(Shown state, gui::Window& window);  // nothing where it has no such state
};

// What it takes some input to see.
struct GalleryScene {
    std::string_view name;
    gui::Size size;
    gui::El (*show)(gui::Window& window);
    void (*act)(gui::Stage& stage) = [](gui::Stage&) {};
};

std::span<const GalleryRow> kit_rows(), program_rows();
std::span<const GalleryScene> kit_scenes(), program_scenes();
