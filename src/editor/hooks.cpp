#include "editor/hooks.h"

#include "editor/editor.h"
#include "editor/files/save.h"
#include "formats/formats.h"

bool is_openable(const std::filesystem::path& file) {
    const Format* format = format_of(file.has_filename() ? file : file.parent_path());
    return format && format->flags & can_open;
}

void quit(Editor& editor) {
    confirm_unsaved_then(editor, [] { gui::quit(); });
}
