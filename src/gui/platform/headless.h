// No display: windows are pixels in memory, time moves when told, and choosers wait for a test's answer.
#pragma once

#include <map>

#include "gui/window/platform.h"

namespace gui {

class HeadlessPlatform : public Platform {
public:
    class HeadlessWindow : public PlatformWindow {
    public:
        HeadlessWindow(HeadlessPlatform& platform, const WindowOptions& options, WindowEvents& events);

        Size content_size() const override { return size_; }
        double scale() const override { return platform_.scale; }
        bool active() const override { return platform_.active == this; }
        bool maximized() const override { return maximized_; }
        bool full_screen() const override { return full_screen_; }
        Rect frame_on_screen() const override { return {at_.x, at_.y, at_.x + size_.width, at_.y + size_.height}; }
        void set_title(const std::string&) override {}
        void set_cursor(Cursor shown) override { cursor = shown; }
        void minimize() override {}
        void zoom() override;
        void activate(const std::string& token) override;
        void set_full_screen(bool on) override { full_screen_ = on; }
        void start_move() override { moved = true; }
        void ask_for_frame() override { asked = true; }
        void show(const raster::Pixmap& shown, std::span<const PixelRect> changed) override;
        void text_client_changed() override {}
        void resize(Size size);

        WindowEvents& events;
        bool asked = false, moved = false;
        Cursor cursor = Cursor::arrow;
        raster::Pixmap pixels;
        std::vector<PixelRect> changed;  // by the last frame

    private:
        HeadlessPlatform& platform_;
        Size size_;
        Point at_;
        bool maximized_ = false, full_screen_ = false;
    };

    int run(Fn<void()> launch) override;
    void quit() override { quitted = true; }
    void wake() override {}
    double now() const override { return time; }
    std::unique_ptr<PlatformWindow> open(const WindowOptions& options, WindowEvents& events) override;
    Clipboard& clipboard() override { return clipboard_; }
    void choose_files(ChooseFiles options, Fn<void(std::vector<std::filesystem::path>)> f) override;
    void choose_save_path(ChooseSavePath options, Fn<void(std::optional<std::filesystem::path>)> f) override;
    void open_url(const std::string& url) override { opened.push_back(url); }
    void reveal(const std::filesystem::path& file) override { opened.push_back(file.string()); }
    bool is_dark() const override { return dark; }
    bool reduces_motion() const override { return false; }

    // Draws what is due, until nothing is.
    void settle();

    double time = 0, scale = 1;
    bool dark = false, quitted = false;
    std::vector<std::string> opened;                       // links, and files in the file manager
    Fn<void(std::vector<std::filesystem::path>)> chooser;  // waits for an answer
    std::filesystem::path offered;                         // by the last chooser for a new file
    std::vector<HeadlessWindow*> windows;
    HeadlessWindow* active = nullptr;

private:
    struct Memory : Clipboard {
        bool write(std::vector<Form> written, std::any own) override;
        std::optional<std::string> read(std::string_view mime) override;
        std::any own() override { return own_; }

        std::vector<Form> forms;
        std::any own_;
    };
    Memory clipboard_;
};

}  // namespace gui
