// The texts of lessons: "[Export]" names a control, "{key:ctrl-s}" shows keys, "{app}" is the program's name.
#pragma once

#include "gui/element/element.h"

struct MarkedText {
    struct Mark {
        std::size_t from, to;  // bytes
        bool is_key;           // else a name

        bool operator==(const Mark&) const = default;
    };
    std::string text;
    std::vector<Mark> marks;
};
MarkedText read_marked(std::string_view raw);

gui::El marked_text(std::string_view raw);  // an element that shows the marks
