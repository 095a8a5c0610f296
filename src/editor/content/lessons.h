// Short illustrated guides for the learn panel.
//
// Their texts name keys as "{key:secondary-s}", controls and menu items as "[Layers]", and the program as "{app}".
#pragma once

#include <initializer_list>
#include <optional>
#include <span>

#include "base/texts.h"
#include "editor/tool.h"
#include "geometry/point.h"
#include "gui/element/element.h"
#include "raster/color.h"

// Part of a sample.
struct LessonPicture {
    const char* sample;
    Rect part;  // 16 : 10
    Color background{1, 1, 1, 1};
    bool outline = false;      // thin lines instead of paint
    bool coarse_half = false;  // the left half in large pixels
};

// A place to try the lesson in, and a note there that points at the control for it.
struct ShowMe {
    const char* sample = "";   // a copy of it opens; else an empty page
    Tool tool = nullptr;       // is chosen; its button is pointed at unless there is another target
    const char* target = "";   // of a tour
    Tr title = {}, body = {};  // else those of the tool
};

struct Lesson {
    const char* id;
    Tr title, summary;
    Tr section;            // empty for the first ones
    const char* keywords;  // English
    std::initializer_list<Tr> paragraphs, steps;
    Tr note;
    LessonPicture picture;
    std::optional<ShowMe> show_me;
};
std::span<const Lesson> lessons();

gui::Image picture_of(const Lesson& lesson, double width);  // a task for the background
void show_me(Editor& editor, const Lesson& lesson);
