// The group that people have entered to work in it: its objects are selected one by one, and all else looks pale.
#pragma once

struct Document;
struct Editor;
struct OpenDocument;

// The shown drawing, in which that group lies as it was drawn, not bent into a shape.
const Document& drawing_at_work(const Editor& editor);

// After a change or an undo: ends the work in a group that is gone, or that holds nothing of what is selected. What
// people work on never looks pale.
void leave_group_unless_inside(OpenDocument& tab);
