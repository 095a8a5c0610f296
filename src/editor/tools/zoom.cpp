// The tool that zooms: in by a click, out with Alt, and into a box that is dragged.
#include "editor/canvas/overlay.h"
#include "editor/commands/view.h"
#include "editor/editor.h"
#include "editor/tool.h"

namespace {

struct ZoomBox final : CanvasDrag {
    const Point start, screen;
    Point end;

    explicit ZoomBox(const Pointer& press) : start(press.at), screen(press.screen), end(press.at) {}

    void move(Editor&, const Pointer& p) override { end = p.at; }
    void release(Editor& editor, const Pointer& p) override {
        if (p.pixels(start, end) < 3)
            editor.view().zoom_step(1, screen, motion_start());
        else
            editor.view().fit(spanned(start, end), 16, motion_start());
    }
    void overlay(const Editor&, CanvasOverlay& o) const override { o.marquee = spanned(start, end); }
};

struct Zoom final : CanvasTool {
    Drag press(Editor& editor, const Pointer& p) override {
        if (!p.alt) return std::make_unique<ZoomBox>(p);
        editor.view().zoom_step(-1, p.screen, motion_start());
        return {};
    }
};

}  // namespace

extern const ToolKind zoom_tool{
    .id = "zoom",
    .command = "vector::ToolZoom",
    .keys = canvas("z"),
    .find = {"Zoom Tool"},
    .icon = "zoom-in",
    .label = tr("Zoom", "tool"),
    .name = tr("Zoom"),
    .description = tr("Click to zoom in, Alt-click to zoom out, drag around an area to fill the window with it."),
    .hint = tr("Click to zoom in. Alt-click zooms out."),
    .make = new_tool<Zoom>,
};
