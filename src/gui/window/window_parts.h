// What stands behind a window: it takes the platform's events and draws frames.
#pragma once

#include <limits>

#include "gui/paint/cpu.h"
#include "gui/paint/scene.h"
#include "gui/window/frame.h"
#include "gui/window/input.h"
#include "gui/window/window.h"

namespace gui {

struct Window::Parts : WindowEvents {
    Parts(Window& window, const WindowOptions& options, Entity<View> view);

    Window& window;
    Entity<View> view;
    Frame frame;
    Input input;
    Scene scene;
    Surface surface;
    std::unique_ptr<PlatformWindow> platform;

    std::string title;
    PenInput pen;
    double last_key = -std::numeric_limits<double>::infinity();
    Fn<bool()> may_close_now;
    Entity<Object> active_changed = make<Object>(), appearance_changed = make<Object>();
    bool was_active = false, was_dark = false;
    std::unordered_map<TypeId, std::shared_ptr<void>> own;

    // A frame builds the view anew; painting alone only follows the pointer and the focus.
    void refresh();
    void repaint();
    bool insert_text(std::string_view text);        // whether somebody takes it
    void end_typing(std::optional<Point> at = {});  // unless the person stays in the field
    bool due() const { return stale_ || repaint_; }

    void update();  // the elements, without painting them

    void draw() override;
    void resized() override { refresh(); }
    void state_changed() override;
    bool may_close() override;
    void mouse(Mouse& mouse) override;
    void mouse_left() override;
    void wheel(Wheel& wheel) override;
    void pinch(Pinch& pinch) override;
    bool key(Key& key) override;
    void key_up(Key& key) override;
    void pen_moved(const PenSample& sample) override;
    bool files_over(const DroppedFiles& files, Point at) override;
    void files_dropped(const DroppedFiles& files, Point at) override;
    void files_left() override;
    TextClient* text_client(Rect* area) override;
    Area area_at(Point point) override;
    std::vector<AccessiblePart> accessible() override;
    bool activate(std::uint64_t part) override;

private:
    void update_cursor();

    bool stale_ = true, repaint_ = true, drawing_ = false;
};

}  // namespace gui
