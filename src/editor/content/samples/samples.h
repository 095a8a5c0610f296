// Finished drawings to look into and to practise on.
#pragma once

#include <span>

#include "editor/content/sketch.h"
#include "gui/element/element.h"

struct Editor;

struct Sample {
    const char* id;
    Tr title, description, size;
    Tr file;  // the name that its copies get
    Tr page_name;
    Page page;
    void (*draw)(Sketch&);
};
std::span<const Sample> samples();
const Sample* sample_named(std::string_view id);

DocumentState draw_sample(const Sample& sample);
// All its artboards, with nothing between them. A task for the background.
gui::Image picture_of(const Sample& sample, double longest_side);
// Opens a copy in the program's folder, for people to change as they like.
void open_sample(Editor& editor, const Sample& sample);

// What draws them.
void draw_logo_sample(Sketch&), draw_poster_sample(Sketch&), draw_icons_sample(Sketch&), draw_card_sample(Sketch&),
    draw_chart_sample(Sketch&), draw_badge_sample(Sketch&);
