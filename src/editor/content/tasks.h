// Tasks of the start screen: a page with something to begin from, the tool for it, and the steps that lead to the end.
#pragma once

#include <span>

#include "editor/content/sketch.h"
#include "editor/tool.h"

// How far the drawing of a task has come.
struct TaskProgress {
    std::size_t shapes = 0;  // paths and live shapes
    std::size_t texts = 0;
    std::size_t colors = 0;        // of fills that can be seen
    bool has_own_words = false;    // some text says something else than it did at first
    bool has_shaped_text = false;  // letters that have become paths
    bool seen_small = false, exported = false;
};

struct TaskStep {
    Tr title, hint;
    bool (*is_done)(const TaskProgress&);
};

struct Task {
    const char *id, *icon;
    Tr title, description;
    Tr page_name;
    Page page;
    Tool tool;
    void (*draw)(Sketch&);
    std::span<const TaskStep> steps;
    bool on_paper = false;  // its pictures have a ground, where those of logos have none
};
std::span<const Task> tasks();

DocumentState draw_task(const Task& task);
void open_task(Editor& editor, const Task& task);
