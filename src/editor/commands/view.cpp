#include "editor/commands/view.h"

#include "editor/editor.h"

namespace {

constexpr Rect page{0, 0, 612, 792};
constexpr double margin = 48;

void fit(Editor& editor, const Rect& rect) {
    if (!editor.document()) return;
    editor.view.fit(rect, margin, motion_start());
    editor.notify();
}

}  // namespace

CanvasView::Now motion_start() { return gui::reduced_motion() ? CanvasView::Now() : gui::now(); }

void zoom_in(Editor& editor) {
    editor.view.zoom_step(1, editor.view.size() / 2, motion_start());
    editor.notify();
}
void zoom_out(Editor& editor) {
    editor.view.zoom_step(-1, editor.view.size() / 2, motion_start());
    editor.notify();
}
void zoom_to_actual_size(Editor& editor) {
    editor.view.zoom_to(1, editor.view.size() / 2, motion_start());
    editor.notify();
}

Rect active_artboard(const Editor& editor) {
    const OpenDocument* document = editor.document();
    if (!document) return page;
    const std::vector<Artboard>& all = document->history.state().drawing.artboards;
    const std::size_t active = document->history.active_artboard;
    return all.empty() ? page : upright(all[active < all.size() ? active : 0].rect);
}

void fit_artboard(Editor& editor) { fit(editor, active_artboard(editor)); }

void fit_all_artboards(Editor& editor) {
    if (!editor.document()) return;
    const std::vector<Artboard>& all = editor.document()->history.state().drawing.artboards;
    Rect around = all.empty() ? page : upright(all[0].rect);
    for (const Artboard& artboard : all) around = united(around, upright(artboard.rect));
    fit(editor, around);
}

void next_screen_mode(Editor& editor) {
    if (!editor.window) return;
    if (editor.window->full_screen()) {
        editor.window->full_screen(false);
        editor.panels_visible = true;
    } else if (editor.panels_visible) {
        editor.panels_visible = false;
    } else {
        editor.window->full_screen(true);
    }
    editor.notify();
}

void toggle_panels(Editor& editor) {
    editor.panels_visible = !editor.panels_visible;
    editor.notify();
}

void toggle_outlines(Editor& editor) {
    editor.outline_mode = !editor.outline_mode;
    editor.notify();
}
