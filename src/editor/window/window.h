// The editor's window.
#pragma once

#include <optional>

#include "editor/editor.h"
#include "state/state_files.h"

struct EditorWindow final : gui::View {
    explicit EditorWindow(gui::Entity<Editor> shown) : editor(std::move(shown)) {}
    gui::El render(gui::Window& window) override;

    gui::Entity<Editor> editor;
    gui::Focus focus = gui::new_focus();
};

inline constexpr double help_width = 340;  // of the help beside what the window shows

// Where it was last, or in the middle of the screen.
gui::Window& open_editor_window(const gui::Entity<Editor>& editor, const std::optional<WindowState>& last);
// As it is now, for the next start.
WindowState window_state(const gui::Window& window);
