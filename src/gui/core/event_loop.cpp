#include "gui/core/event_loop.h"

#include <algorithm>
#include <cassert>
#include <iterator>

namespace gui {

namespace {
EventLoop* current = nullptr;

unsigned cores() {
    const unsigned known = std::thread::hardware_concurrency();
    return known ? known : 4;
}
}  // namespace

EventLoop& event_loop() {
    assert(current);
    return *current;
}

EventLoop::EventLoop()
    : jobs("work", std::max(cores(), 2u) - 1),
      drawing("render", std::max(cores(), 4u) - 2),
      reading("read", 64),
      writing("write", 1000) {  // a drive that hangs keeps one each time that people save to it
    assert(!current);
    current = this;
}

EventLoop::~EventLoop() { current = nullptr; }

void EventLoop::forget_waiting() {
    posted_.clear();
    for (const Timer& timer : timers_)
        if (const auto callback = timer.callback.lock()) callback->itself.reset();
}

void EventLoop::end_jobs() {
    for (const auto& job : running)
        if (job->can_stop) job->progress.stop();
    reading.drop_waiting();
    jobs.end();
    writing.end();
}

void EventLoop::end_turn() {
    ++depth_;  // what runs here still belongs to the turn
    while (!deferred_.empty() || !notified_.empty()) {
        for (const Fn<void()>& f : std::exchange(deferred_, {})) f();
        for (const Weak<Object> weak : std::exchange(notified_, {})) {
            const Entity<Object> object = weak.lock();
            if (!object) continue;
            object->notified_ = false;
            for (const auto& watcher : object->watchers_of(nullptr))
                if (const auto callback = watcher.lock()) callback->run(nullptr);
        }
    }
    --depth_;
}

void EventLoop::post(std::move_only_function<void()> f) {
    {
        const std::lock_guard lock(mutex_);
        posted_.push_back(std::move(f));
    }
    wake();
}

void EventLoop::defer(Fn<void()> f) {
    deferred_.push_back(std::move(f));
    if (depth_ == 0) wake();
}

void EventLoop::notified(Weak<Object> object) {
    notified_.push_back(object);
    show_changes();
    if (depth_ == 0) wake();
}

Subscription EventLoop::after(double milliseconds, Fn<void()> f) {
    auto callback = std::make_shared<Subscription::Callback>([f = std::move(f)] { f(); });
    timers_.push_back({now() + milliseconds, callback});
    wake();
    return Subscription(std::move(callback));
}

std::optional<double> EventLoop::next_timer() const {
    std::optional<double> next;
    for (const Timer& timer : timers_)
        if (!timer.callback.expired()) next = std::min(next.value_or(timer.due), timer.due);
    return next;
}

void EventLoop::run_due() {
    turn([] {});  // ends what was deferred or notified outside of any
    std::deque<std::move_only_function<void()>> posted;
    {
        const std::lock_guard lock(mutex_);
        posted.swap(posted_);
    }
    runs_late_ = true;
    for (auto& f : posted) turn([&] { f(); });

    std::erase_if(timers_, [](const Timer& timer) { return timer.callback.expired(); });
    const auto is_due = [time = now()](const Timer& timer) { return timer.due <= time; };
    std::vector<Timer> due;
    std::ranges::copy_if(timers_, std::back_inserter(due), is_due);
    std::erase_if(timers_, is_due);
    std::ranges::stable_sort(due, {}, &Timer::due);
    for (const Timer& timer : due)
        if (const auto callback = timer.callback.lock()) {
            callback->itself.reset();
            turn([&] { callback->run(nullptr); });
        }
    runs_late_ = false;
}

bool EventLoop::busy() {
    for (Workers* workers : {&jobs, &drawing, &reading, &writing})
        if (workers->busy()) return true;
    const std::lock_guard lock(mutex_);  // after the jobs, which may have posted their results
    return !posted_.empty();
}

void defer(Fn<void()> f) { event_loop().defer(std::move(f)); }
void post(std::move_only_function<void()> f) { event_loop().post(std::move(f)); }
Subscription after(double milliseconds, Fn<void()> f) { return event_loop().after(milliseconds, std::move(f)); }
double now() { return event_loop().now(); }

// Without a thread for it the work is a turn of the main one.
static void run_on(Workers& workers, std::move_only_function<void()> work) {
    if (!workers.run(work)) event_loop().post(std::move(work));
}
void run_in_background(std::move_only_function<void()> work) { run_on(event_loop().jobs, std::move(work)); }
void read_in_background(std::move_only_function<void()> work) { run_on(event_loop().reading, std::move(work)); }
void write_in_background(std::move_only_function<void()> work) { run_on(event_loop().writing, std::move(work)); }
void draw_in_background(std::move_only_function<void()> work) { run_on(event_loop().drawing, std::move(work)); }
std::size_t drawing_threads() { return event_loop().drawing.most; }
std::stop_token quitting() { return event_loop().ending.get_token(); }

const std::vector<std::shared_ptr<RunningJob>>& running_jobs() { return event_loop().running; }
void add_job(std::shared_ptr<RunningJob> job) {
    job->since = now();
    event_loop().show_changes();
    event_loop().running.push_back(std::move(job));
}
void remove_job(const std::shared_ptr<RunningJob>& job) {
    event_loop().show_changes();
    std::erase(event_loop().running, job);
}

}  // namespace gui
