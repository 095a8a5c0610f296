// Jobs that people may wait for. Their names show after a second, with how far they are:
//
//     long_job(tr("Tracing the picture…"), [picture](Progress& progress) { return traced(picture, progress); })
//         .then(editor, add_traced);
//
// Work that takes a Progress can be given up, by the person or because the program ends; all other work is done to its
// end even then. Work with files names the threads for it: long_job(name, work, write_in_background).
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/progress.h"
#include "base/texts.h"
#include "gui/core/turns.h"

namespace gui {

struct RunningJob {
    Text name;
    bool can_stop = false;
    bool writes = false;  // files
    double since = 0;
    Progress progress;
};
const std::vector<std::shared_ptr<RunningJob>>& running_jobs();

// LongJob calls these.
void add_job(std::shared_ptr<RunningJob> job);
void remove_job(const std::shared_ptr<RunningJob>& job);

template <class Work>
class LongJob {
public:
    LongJob(Text name, Work work, RunWork run) : work_(std::move(work)), run_(run) {
        running_->name = std::move(name);
        running_->can_stop = !std::is_invocable_v<Work&>;
        running_->writes = run == write_in_background;
    }

    // Then f(target, result), or stopped(target), runs on the main thread.
    template <class T, class F>
    void then(Weak<T> target, F f, Fn<void(std::type_identity_t<T>&)> stopped = {}) && {
        // What waits on the main thread stays there: the worker only carries its address.
        struct Waiting {
            Weak<T> target;
            F f;
            Fn<void(T&)> stopped;
            std::shared_ptr<RunningJob> running;

            void end(const std::function<void(T&)>& finish) {
                remove_job(running);
                const auto alive = target.lock();
                if (!alive) return;
                if (!running->progress.stopped())
                    finish(*alive);
                else if (stopped)
                    stopped(*alive);
            }
        };
        add_job(running_);
        auto waiting = std::make_unique<Waiting>(target, std::move(f), std::move(stopped), running_);
        run_([work = std::move(work_), running = running_, waiting = std::move(waiting)]() mutable {
            if (running->progress.stopped()) return post([waiting = std::move(waiting)] { waiting->end({}); });
            if constexpr (std::is_void_v<decltype(call(work, running->progress))>) {
                call(work, running->progress);
                post([waiting = std::move(waiting)] { waiting->end([&](T& alive) { call(waiting->f, alive); }); });
            } else {
                post([waiting = std::move(waiting), result = call(work, running->progress)]() mutable {
                    waiting->end([&](T& alive) { call(waiting->f, alive, std::move(result)); });
                });
            }
        });
    }

private:
    Work work_;
    RunWork run_;
    std::shared_ptr<RunningJob> running_ = std::make_shared<RunningJob>();
};
template <class Work>
LongJob<Work> long_job(Text name, Work work, RunWork run = run_in_background) {
    return {std::move(name), std::move(work), run};
}

}  // namespace gui
