// A path that takes several presses. What is drawn of it so far can join the drawing while the pen goes on.
#pragma once

#include <optional>

#include "document/node.h"

struct Editor;

class GrowingPath {
public:
    void keep(Editor& editor, const Path& drawn, bool closed);  // one step, unless all of it is in the drawing
    // The same for a copy of the drawing.
    std::optional<Id> put(const Editor& editor, Document& drawing, const Path& drawn, bool closed) const;

    std::optional<Id> object() const { return object_; }      // in the drawing
    std::size_t kept_points() const { return kept_.size(); }  // while it is open

private:
    std::optional<Id> object_;
    Appearance look_;  // as it began
    Path kept_;
};
