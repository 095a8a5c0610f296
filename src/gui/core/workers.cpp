#include "gui/core/workers.h"

#include <pthread.h>

namespace gui {

void Workers::run(std::move_only_function<void()> job) {
    const std::lock_guard lock(mutex_);
    if (ending_) return;
    jobs_.push_back(std::move(job));
    if (threads_.size() < most && jobs_.size() + working_ > threads_.size()) {
        threads_.emplace_back([this] { work(); });
        // Shows in system monitors and debuggers.
        pthread_setname_np(threads_.back().native_handle(),
                           (name_ + "-" + std::to_string(threads_.size() - 1)).c_str());
    }
    wake_.notify_one();
}

void Workers::work() {
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [&] { return ending_ || !jobs_.empty(); });
        if (ending_) return;
        auto job = std::move(jobs_.front());
        jobs_.pop_front();
        ++working_;
        lock.unlock();
        job();
        job = nullptr;
        lock.lock();
        --working_;
    }
}

bool Workers::busy() {
    const std::lock_guard lock(mutex_);
    return working_ || !jobs_.empty();
}

void Workers::end() {
    std::deque<std::move_only_function<void()>> dropped;
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
        dropped.swap(jobs_);
    }
    wake_.notify_all();
    for (std::thread& thread : threads_) thread.join();
    threads_.clear();
}

}  // namespace gui
