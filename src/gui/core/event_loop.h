// Runs the turns of the main thread that core/turns.h asks for, and the threads for other work.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "gui/core/job.h"
#include "gui/core/workers.h"

namespace gui {

class EventLoop {
public:
    EventLoop();
    virtual ~EventLoop();
    EventLoop(const EventLoop&) = delete;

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
    bool busy();      // with jobs or posted calls
    void end_jobs();  // stops those that can be stopped and waits for the others, so that a save still ends

    struct Global {
        std::shared_ptr<void> value;
        Entity<Object> changed;
    };
    Global& global(TypeId type) { return globals_[type]; }

    // Whether a timer or the result of a job has its turn. People may do something else by now.
    bool runs_late() const { return runs_late_; }

    virtual double now() const = 0;
    virtual void show_changes() = 0;  // at the next frame

    std::vector<std::shared_ptr<RunningJob>> running;
    Workers jobs, drawing, reading, writing;
    std::stop_source ending;

protected:
    virtual void wake() = 0;  // from any thread: `run_due` soon
    void forget_waiting();    // posted calls and timers

    std::vector<Fn<void()>> deferred_;
    std::map<TypeId, Global> globals_;

private:
    struct Timer {
        double due;
        std::weak_ptr<Subscription::Callback> callback;
    };

    void end_turn();

    int depth_ = 0;
    bool runs_late_ = false;
    std::vector<Weak<Object>> notified_;
    std::vector<Timer> timers_;

    std::mutex mutex_;  // guards what follows
    std::deque<std::move_only_function<void()>> posted_;
};

EventLoop& event_loop();

}  // namespace gui
