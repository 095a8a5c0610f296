// Short animations that show what the program does, again and again. Lessons of the same name play them.
#pragma once

#include <span>
#include <string_view>

#include "editor/content/sketch.h"
#include "gui/element/element.h"

struct Demo {
    const char* topic;
    void (*draw)(Sketch&, double t);  // from 0 to 1
};
std::span<const Demo> demos();

inline constexpr int demo_frames = 28;
gui::Image picture_of(const Demo& demo, int frame, double scale);

// Plays while it is shown. Null where the topic has none.
gui::Entity<gui::View> demo_player(std::string_view topic);
