// The tool that adds, moves and resizes artboards.
#include "document/normalize.h"
#include "editor/canvas/geometry.h"
#include "editor/canvas/overlay.h"
#include "editor/canvas/snap.h"
#include "editor/commands/artboards.h"
#include "editor/controls/context_bar.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/labels.h"
#include "editor/tools/select.h"
#include "gui/kit/controls.h"

namespace {

struct Grip {
    std::size_t index;
    Rect rect;
    std::optional<Handle> handle;  // none: the whole artboard
};

// Handles come first: those of one artboard may lie on another.
std::optional<Grip> grip_at(const Editor& editor, const Pointer& p) {
    const std::vector<Artboard>& all = editor.document()->history.state().drawing.artboards;
    for (std::size_t i = all.size(); i-- > 0;)
        if (const auto handle = handle_at(upright(all[i].rect), p.at, p.zoom))
            return Grip{i, upright(all[i].rect), handle};
    for (std::size_t i = all.size(); i-- > 0;) {
        const Rect rect = upright(all[i].rect);
        if (contains(rect, p.at) && p.at.x < rect.x1 && p.at.y < rect.y1) return Grip{i, rect, {}};
    }
    return {};
}

struct ChangeArtboard final : CanvasDrag {
    const Grip grip;
    const Point start;
    Rect rect;

    ChangeArtboard(const Grip& grip, Point start) : grip(grip), start(start), rect(grip.rect) {}

    void change(Edit& e) const {
        std::vector<Artboard>& all = e.drawing().artboards;
        if (grip.index < all.size() && rect != grip.rect && can_be_artboard(rect)) all[grip.index].rect = upright(rect);
    }
    void move(Editor& editor, const Pointer& p) override {
        end_preview(editor);  // else the artboard would snap to itself
        const Rect& from = grip.rect;
        if (grip.handle) {
            rect = resized(from, *grip.handle, snap_point(editor, p.at), p.shift, p.alt);
            rect = on_whole_pixels(upright(rect), editor.units());
        } else {
            Point to = snap_point(editor, Point{from.x0, from.y0} + p.at - start);
            if (editor.units() == LengthUnit::pixels) to = {std::round(to.x), std::round(to.y)};
            rect = {to.x, to.y, to.x + from.width(), to.y + from.height()};
        }
        preview(editor, [this](Edit& e) { change(e); });
    }
    void release(Editor& editor, const Pointer&) override {
        end_preview(editor);
        edit(editor, tr("Artboard"), [this](Edit& e) { change(e); });
    }
    void overlay(const Editor& editor, CanvasOverlay& o) const override {
        const Rect now = upright(rect);
        if (rect != grip.rect) o.label(format_size(now.width(), now.height(), editor.units()), {now.x1, now.y1});
    }
};

struct DrawArtboard final : CanvasDrag {
    const Point start;
    Point end;

    explicit DrawArtboard(Point start) : start(start), end(start) {}

    void move(Editor& editor, const Pointer& p) override { end = snap_point(editor, p.at); }
    void release(Editor& editor, const Pointer& p) override {
        const Rect rect = spanned(start, end);
        if (p.pixels(start, end) >= 3 && can_be_artboard(rect)) add_artboard(editor, rect);
    }
    void overlay(const Editor& editor, CanvasOverlay& o) const override {
        const Rect rect = on_whole_pixels(spanned(start, end), editor.units());
        o.rect(rect);
        o.label(format_size(rect.width(), rect.height(), editor.units()), end);
    }
};

struct ArtboardTool final : CanvasTool {
    void enter(Editor& editor) override { editor.side_tab = SideTab::artboards; }

    Drag press(Editor& editor, const Pointer& p) override {
        const auto grip = grip_at(editor, p);
        if (!grip) return std::make_unique<DrawArtboard>(snap_point(editor, p.at));
        choose_artboard(editor, grip->index);
        return std::make_unique<ChangeArtboard>(*grip, p.at);
    }
    gui::Cursor cursor(const Editor& editor, const Pointer& p) const override {
        const auto grip = grip_at(editor, p);
        if (!grip) return gui::Cursor::crosshair;
        return grip->handle ? resize_cursor(*grip->handle) : gui::Cursor::arrow;
    }
    void overlay(const Editor& editor, CanvasOverlay& o) const override {
        const std::vector<Artboard>& all = editor.shown()->drawing.artboards;
        const std::size_t active = editor.document()->history.active_artboard;
        if (active < all.size()) o.frame_handles = upright(all[active].rect);
    }
    void options(Editor& editor, ContextBar& bar) const override {
        const auto add = [](Editor& editor) { add_artboard(editor); };
        bar.add(gui::Button{
            .id = "ctx-add-board", .label = tr("Add artboard"), .icon = {"plus"}, .on_click = on(editor, add)});
    }
};

}  // namespace

extern const ToolKind artboard_tool{
    .id = "artboards",
    .command = "vector::ToolArtboard",
    .keys = canvas("shift-o"),
    .find = {"Artboard Tool"},
    .icon = "frame",
    .label = tr("Boards", "tool"),
    .name = tr("Artboards"),
    .description = tr("Add, move and resize artboards. Each one exports as its own file."),
    .hint = tr("Drag on empty space for a new artboard. Drag an artboard or its corners to change it."),
    .make = new_tool<ArtboardTool>,
};
