#include "editor/window/hints.h"

#include "editor/canvas/text_edit.h"
#include "editor/editor.h"
#include "editor/tool.h"

Tr hint(const Editor& editor) {
    if (editor.text_edit) return tr("Type your text. Press Esc when you are done.");
    const Tr now = editor.canvas_tool().hint(editor);
    return *now.english ? now : editor.tool->hint;
}

std::string_view first_sentence(std::string_view hint) {
    const std::size_t end = hint.find(". ");
    return end == hint.npos ? hint : hint.substr(0, end + 1);
}
