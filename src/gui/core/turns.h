// Turns of the main thread, and work for others.
//
// An event, a timer or the result of a job runs as one turn on the main thread. When it ends, deferred calls and
// observers run; then the windows that changed draw a frame.
#pragma once

#include <functional>
#include <memory>
#include <stop_token>

#include "gui/core/entity.h"

namespace gui {

void defer(Fn<void()> f);                               // at the end of this turn
void post(std::move_only_function<void()> f);           // as a turn of its own, from any thread
Subscription after(double milliseconds, Fn<void()> f);  // once; ends when dropped, unless detached
double now();                                           // milliseconds that only grow

// Work for another thread, which gets copies and hands back a result:
//     background([points] { return simplified(points); }).then(editor, [](Editor& editor, Path path) { ... });
// The result is dropped when its target is gone.
void run_in_background(std::move_only_function<void()> work);
// The same for people's files, whose drive may be slow or gone: these threads have time to wait, and hold up nothing
// else. The program's end waits for what is written, but not for what is read.
void read_in_background(std::move_only_function<void()> work);
void write_in_background(std::move_only_function<void()> work);
// For what the person waits to see. These threads do nothing else, so that long jobs don't hold it up, nor the other
// way round.
void draw_in_background(std::move_only_function<void()> work);
std::size_t drawing_threads();
// Asks to stop when the program ends, which waits for all of these jobs. For long ones that only compute something.
std::stop_token quitting();
using RunWork = void (*)(std::move_only_function<void()>);  // one of the above
template <class Work>
struct Job {
    Work work;
    RunWork run = run_in_background;

    template <class T, class F>
    void then(Weak<T> target, F f) && {
        // What waits on the main thread stays there: the worker only carries its address.
        struct Waiting {
            Weak<T> target;
            F f;
        };
        auto waiting = std::make_unique<Waiting>(target, std::move(f));
        run([work = std::move(work), waiting = std::move(waiting)]() mutable {
            if constexpr (std::is_void_v<std::invoke_result_t<Work&>>) {
                work();
                post([waiting = std::move(waiting)] {
                    if (auto alive = waiting->target.lock()) call(waiting->f, *alive);
                });
            } else {
                post([waiting = std::move(waiting), result = work()]() mutable {
                    if (auto alive = waiting->target.lock()) call(waiting->f, *alive, std::move(result));
                });
            }
        });
    }
    template <class T, class F>
    void then(const Entity<T>& target, F f) && {
        std::move(*this).then(Weak<T>(target), std::move(f));
    }
};
template <class Work>
Job<Work> background(Work work) {
    return {std::move(work)};
}
template <class Work>
Job<Work> reading(Work work) {
    return {std::move(work), read_in_background};
}
template <class Work>
Job<Work> writing(Work work) {
    return {std::move(work), write_in_background};
}

}  // namespace gui
