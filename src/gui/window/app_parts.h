// What stands behind the functions of app.h: the state of the running application.
#pragma once

#include <unordered_map>

#include "gui/core/event_loop.h"
#include "gui/window/app.h"
#include "gui/window/platform.h"

namespace gui {

class App final : public EventLoop {
public:
    explicit App(Platform& platform);
    ~App() override;

    void end();  // of all but what is being read

    Window& open_window(WindowOptions options, Entity<View> view);
    void close_window(Window& window);  // once it is in none of its own events any more

    double now() const override { return platform.now(); }
    void show_changes() override;

    Platform& platform;
    std::vector<std::unique_ptr<Window>> windows;
    std::vector<Fn<void()>> quitting;
    std::unordered_map<TypeId, Fn<void(const void*, Window&)>> actions;
    Fn<std::vector<AppMenu>()> menus;
    std::vector<KeyBinding> keys;
    Fn<bool(const AnyAction&)> allows;
    bool reduced_motion = false;

    // The steps of an orderly end, before `end_jobs`. The first one makes what is being typed count.
    void end_typing();
    void tell_quitting();

private:
    void wake() override { platform.wake(); }

    std::vector<Window*> closing_;
};

App& app();

}  // namespace gui
