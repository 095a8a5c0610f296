#include "gui/platform/headless.h"

#include <chrono>
#include <thread>

#include "gui/window/app_parts.h"

namespace gui {

HeadlessPlatform::HeadlessWindow::HeadlessWindow(
    HeadlessPlatform& platform, const WindowOptions& options, WindowEvents& events)
    : events(events),
      platform_(platform),
      size_(options.size),
      at_(options.at.value_or(Point{})),
      maximized_(options.maximized) {
    platform.windows.push_back(this);
    platform.active = this;
}

void HeadlessPlatform::HeadlessWindow::zoom() {
    maximized_ = !maximized_;
    events.state_changed();
}
void HeadlessPlatform::HeadlessWindow::activate(const std::string&) {
    platform_.active = this;
    for (HeadlessWindow* window : platform_.windows) window->events.state_changed();
}
void HeadlessPlatform::HeadlessWindow::show(const raster::Pixmap& shown, std::span<const PixelRect> rects) {
    pixels = shown;
    changed.assign(rects.begin(), rects.end());
}
void HeadlessPlatform::HeadlessWindow::resize(Size size) {
    size_ = size;
    events.resized();
}

std::unique_ptr<PlatformWindow> HeadlessPlatform::open(const WindowOptions& options, WindowEvents& events) {
    // The platform forgets windows when they go.
    struct Listed : HeadlessWindow {
        using HeadlessWindow::HeadlessWindow;
        HeadlessPlatform* platform = nullptr;
        ~Listed() override {
            std::erase(platform->windows, this);
            if (platform->active == this)
                platform->active = platform->windows.empty() ? nullptr : platform->windows.back();
        }
    };
    auto window = std::make_unique<Listed>(*this, options, events);
    window->platform = this;
    return window;
}

int HeadlessPlatform::run(Fn<void()> launch) {
    launch();
    settle();
    return 0;
}

void HeadlessPlatform::settle() {
    // A view that asks for frames for ever gets this many once all jobs are done, as an animation does.
    constexpr int most_frames = 50;
    using std::chrono::microseconds;
    microseconds pause(50);  // longer and longer while a job takes its time, so that waiting costs it nothing
    for (int frames = 0; frames < most_frames;) {
        app().run_due();
        bool drew = false;
        for (std::size_t i = 0; i < windows.size(); ++i)
            if (std::exchange(windows[i]->asked, false)) {
                windows[i]->events.draw();
                drew = true;
            }
        if (app().busy())
            std::this_thread::sleep_for(std::exchange(pause, std::min(2 * pause, microseconds(1000))));
        else if (drew)
            ++frames;
        else
            return;
    }
}

void HeadlessPlatform::choose_files(ChooseFiles, Fn<void(std::vector<std::filesystem::path>)> f) {
    chooser = std::move(f);
}
void HeadlessPlatform::choose_save_path(ChooseSavePath options, Fn<void(std::optional<std::filesystem::path>)> f) {
    offered = options.folder / options.name;
    chooser = [f = std::move(f)](std::vector<std::filesystem::path> chosen) {
        if (chosen.empty())
            f({});
        else
            f(chosen[0]);
    };
}

bool HeadlessPlatform::Memory::write(std::vector<Form> written, std::any own) {
    forms = std::move(written);
    own_ = std::move(own);
    return true;
}
std::optional<std::string> HeadlessPlatform::Memory::read(std::string_view mime) {
    const auto found = std::ranges::find(forms, mime, &Form::mime);
    if (found == forms.end()) return {};
    return found->make ? found->make() : found->bytes;
}

}  // namespace gui
