#include "editor/window/window.h"

#include "base/version.h"
#include "editor/actions.h"
#include "editor/canvas/refresh.h"
#include "editor/hooks.h"
#include "editor/preferences.h"
#include "ui/appearance.h"
#include "ui/toast.h"

using namespace gui;

El EditorWindow::render(Window& window) {
    const OpenDocument* tab = editor->document();
    window.title(tab ? std::string_view(tab->title) : app_name);
    if (std::exchange(editor->focus_canvas, false)) window.focus(focus);
    return col()
        .id("vector")
        .size(full)
        .bg(backdrop_color())
        .key_context("VectorEditor")
        .focusable(focus, false)
        .on<EditorAction>(on(*editor, run_action))
        .add(toast_view(window));
}

Window& open_editor_window(const Entity<Editor>& editor, const std::optional<WindowState>& last) {
    WindowOptions options{
        .title = std::string(app_name), .size = {1360, 860}, .min_size = {900, 560}, .own_title_bar = false};
    if (last) {
        options.size = {last->width, last->height};
        options.at = Point{last->x, last->y};
        options.maximized = last->maximized;
    }
    Window& window = open_window(std::move(options), make<EditorWindow>(editor));
    editor->window = &window;
    window.on_close([weak = Weak<Editor>(editor)] {
        const Entity<Editor> alive = weak.lock();
        if (alive) quit(*alive);
        return !alive;  // it closes by itself once people have been asked
    });
    window.on_active(update_reduced_motion).detach();
    window
        .on_appearance(on(*editor,
                          [](Editor& editor) {
                              follow_system_appearance();
                              refresh_canvas(editor);
                          }))
        .detach();
    return window;
}

WindowState window_state(const Window& window) {
    const Rect at = window.frame_on_screen();
    return {float(at.x0), float(at.y0), float(at.width()), float(at.height()), window.maximized()};
}
