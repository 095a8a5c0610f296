// What a platform offers: windows, input, time, the clipboard and the desktop's choosers.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "gui/core/event.h"
#include "gui/element/element.h"
#include "gui/window/accessible.h"
#include "gui/window/app.h"
#include "raster/canvas.h"

namespace gui {

struct TextClient;

// What happens to a window. Each call is a turn.
class WindowEvents {
public:
    virtual ~WindowEvents() = default;

    virtual void draw() = 0;           // a frame was asked for, and the display is ready
    virtual void resized() = 0;        // or its scale changed
    virtual void state_changed() = 0;  // active, maximized, light or dark
    virtual bool may_close() = 0;

    virtual void mouse(Mouse& mouse) = 0;  // clicks are counted by the window
    virtual void mouse_left() = 0;
    virtual void wheel(Wheel& wheel) = 0;
    virtual void pinch(Pinch& pinch) = 0;
    virtual bool key(Key& key) = 0;  // whether somebody took it; Shift and its like have no name
    virtual void key_up(Key& key) = 0;
    virtual void pen_moved(const PenSample& sample) = 0;

    // Files over the window: whether somebody would take them there; then they are dropped or leave.
    virtual bool files_over(const DroppedFiles& files, Point at) = 0;
    virtual void files_dropped(const DroppedFiles& files, Point at) = 0;
    virtual void files_left() = 0;

    virtual TextClient* text_client(Rect* area) = 0;  // null: nobody takes text
    virtual Area area_at(Point point) = 0;

    // For assistive technology: the parts of the window in reading order, and a click on one of them.
    virtual std::vector<AccessiblePart> accessible() = 0;
    virtual bool activate(std::uint64_t part) = 0;
};

class PlatformWindow {
public:
    virtual ~PlatformWindow() = default;

    virtual Size content_size() const = 0;
    virtual double scale() const = 0;
    virtual bool active() const = 0;
    virtual bool maximized() const = 0;
    virtual bool full_screen() const = 0;
    virtual Rect frame_on_screen() const = 0;

    virtual void set_title(const std::string& title) = 0;
    virtual void set_cursor(Cursor cursor) = 0;
    virtual void minimize() = 0;
    virtual void zoom() = 0;
    virtual void activate(const std::string& token) = 0;
    virtual void set_full_screen(bool on) = 0;  // then back to what it was before
    virtual void start_move() = 0;              // the window follows the pointer until the button goes up

    virtual void ask_for_frame() = 0;
    // The window's pixels, kept between frames. The platform shows the changed ones.
    virtual void show(const raster::Pixmap& pixels, std::span<const PixelRect> changed) = 0;
    virtual void text_client_changed() = 0;  // or what is selected in it
};

class Platform {
public:
    virtual ~Platform() = default;

    virtual int run(Fn<void()> launch) = 0;  // until `quit`
    virtual void quit() = 0;
    virtual void wake() = 0;  // from any thread: EventLoop::run_due soon
    virtual double now() const = 0;

    virtual std::unique_ptr<PlatformWindow> open(const WindowOptions& options, WindowEvents& events) = 0;
    virtual Clipboard& clipboard() = 0;
    virtual void choose_files(ChooseFiles options, Fn<void(std::vector<std::filesystem::path>)> f) = 0;
    virtual void choose_save_path(ChooseSavePath options, Fn<void(std::optional<std::filesystem::path>)> f) = 0;
    virtual void open_url(const std::string& url) = 0;
    virtual void reveal(const std::filesystem::path& file) = 0;
    virtual bool is_dark() const = 0;
    virtual bool reduces_motion() const = 0;
};

}  // namespace gui
