#include "editor/window/hints.h"

#include "editor/canvas/text_edit.h"
#include "editor/editor.h"
#include "editor/tool.h"

Tr hint(const Editor& editor) {
    if (editor.text_edit) return tr("Type your text. Press Esc when you are done.");
    if (const CanvasTool* tool = editor.canvas_tool())
        if (const Tr now = tool->hint(editor); *now.english) return now;
    return editor.tool->hint;
}
