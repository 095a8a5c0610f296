// The steps of a task, on the canvas beside its drawing.
#pragma once

#include "gui/element/element.h"

struct Editor;
struct Task;

// The shown document has just been opened for the task.
void start_checklist(Editor& editor, const Task& task);

gui::El task_checklist(Editor& editor);  // nothing where the document has no task, or the card was closed
