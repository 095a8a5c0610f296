// The steps of a task, on the canvas beside its drawing.
#pragma once

#include "gui/element/element.h"

struct Editor;
struct OpenDocument;
struct Task;

// The shown document has just been opened for the task.
void start_checklist(Editor& editor, const Task& task);
const Task* started_task(const OpenDocument& document);  // null where it was opened for none

gui::El task_checklist(Editor& editor);  // nothing where the document has no task, or the card was closed
