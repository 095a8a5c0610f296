// What stands behind the functions of core/app.h: the state of the running application.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <unordered_map>

#include "gui/core/app.h"
#include "gui/core/job.h"
#include "gui/core/workers.h"
#include "gui/platform/platform.h"

namespace gui {

class App {
public:
    explicit App(Platform& platform);
    ~App();
    App(const App&) = delete;

    Platform& platform;

    // Runs f as a turn, or as a part of the one that is running.
    template <class F>
    void turn(F f) {
        ++depth_;
        f();
        if (--depth_ == 0) end_turn();
    }
    // Posted calls and due timers, each as a turn of its own. The platform calls it when woken.
    void run_due();
    std::optional<double> next_timer() const;

    void post(std::move_only_function<void()> f);
    void defer(Fn<void()> f);
    void notified(Weak<Object> object);
    Subscription after(double milliseconds, Fn<void()> f);
    bool busy();  // with jobs or posted calls
    void end();   // of all but what is being read

    Window& open_window(WindowOptions options, Entity<View> view);
    void close_window(Window& window);  // once it is in none of its own events any more

    struct Global {
        std::shared_ptr<void> value;
        Entity<Object> changed;
    };
    Global& global(TypeId type) { return globals_[type]; }

    std::vector<std::unique_ptr<Window>> windows;
    std::vector<Fn<void()>> quitting;
    std::unordered_map<TypeId, Fn<void(const void*, Window&)>> actions;
    Fn<std::vector<AppMenu>()> menus;
    std::vector<KeyBinding> keys;
    Fn<bool(const AnyAction&)> allows;
    bool reduced_motion = false;

    // The steps of an orderly end. The first one makes what is being typed count.
    void end_typing();
    void tell_quitting();
    void end_jobs();  // stops those that can be stopped and waits for the others, so that a save still ends

    std::vector<std::shared_ptr<RunningJob>> running;
    Workers jobs, drawing, reading, writing;
    std::stop_source ending;

private:
    struct Timer {
        double due;
        std::weak_ptr<Subscription::Callback> callback;
    };

    void end_turn();

    int depth_ = 0;
    std::vector<Fn<void()>> deferred_;
    std::vector<Weak<Object>> notified_;
    std::vector<Timer> timers_;
    std::vector<Window*> closing_;
    std::map<TypeId, Global> globals_;

    std::mutex mutex_;  // guards what follows
    std::deque<std::move_only_function<void()>> posted_;
};

App& app();

}  // namespace gui
