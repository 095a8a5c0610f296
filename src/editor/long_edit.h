// Changes that take long: another thread works on a copy of the drawing, and people can stop it.
#pragma once

#include <functional>

#include "base/progress.h"
#include "editor/edit.h"

struct OpenDocument;

struct LongEdit {
    Text step, name;  // in the history, and while it goes on
    std::vector<Id> objects;
    std::function<Result<void>(Document& drawing, std::span<const Id> objects, Progress& progress)> change;
    std::function<void()> done = {};  // once there is a new step
};
// One step of the shown drawing. When that changes meanwhile, the work begins anew, so that nothing is lost.
void edit_in_background(Editor& editor, LongEdit edit);

// The job that was begun last will change the document. It was asked for at this step of the history.
void await_change(const OpenDocument& document, std::size_t step);
bool is_being_changed(const OpenDocument& document);  // by any such job
// Whoever takes a step back means what they asked for last, even if it isn't there yet.
bool awaits_change(const OpenDocument& document);
bool give_up_awaited_change(const OpenDocument& document);  // false when it is there
