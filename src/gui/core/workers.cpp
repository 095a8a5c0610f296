/*
 * Runs queued jobs on threads that start one by one as work comes in, up to a limit. run, work and
 * busy share the queue and the count of working threads under one mutex, while the jobs themselves
 * run unlocked.
 */
#include "gui/core/workers.h"

#include <pthread.h>

#include <system_error>

#include "base/log.h"

namespace gui {

bool Workers::run(std::move_only_function<void()>& job) {
    const std::lock_guard lock(mutex_);
    if (ending_) return true;
    // Starts a thread only when the jobs waiting and running already match the threads: with two
    // threads, one job running and one waiting, a third starts.
    if (!refused_ && threads_.size() < most && jobs_.size() + working_ >= threads_.size()) start_thread();
    if (threads_.empty()) return false;
    jobs_.push_back(std::move(job));
    wake_.notify_one();
    return true;
}

void Workers::start_thread() {
    try {
        threads_.emplace_back([this] { work(); });
    } catch (const std::system_error& error) {
        refused_ = true;
        log_error("canvas::pool", "no more than {} threads to {}: {}", threads_.size(), name_, error.what());
        return;
    }
    // Shows in system monitors and debuggers.
    pthread_setname_np(threads_.back().native_handle(), (name_ + "-" + std::to_string(threads_.size() - 1)).c_str());
}

void Workers::work() {
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [&] { return ending_ || !jobs_.empty(); });
        // Woken with an empty queue means the end; until then, what is queued still gets done.
        if (jobs_.empty()) return;
        auto job = std::move(jobs_.front());
        jobs_.pop_front();
        ++working_;
        lock.unlock();
        job();
        // Destroys what the job holds while unlocked, and while busy() still counts it.
        job = nullptr;
        lock.lock();
        --working_;
    }
}

bool Workers::busy() {
    const std::lock_guard lock(mutex_);
    return working_ || !jobs_.empty();
}

void Workers::drop_waiting() {
    // Declared before the lock, so the jobs are destroyed after it is released.
    std::deque<std::move_only_function<void()>> dropped;
    const std::lock_guard lock(mutex_);
    dropped.swap(jobs_);
}

void Workers::end() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    wake_.notify_all();
    // Joined without the lock, which the threads need to finish.
    for (std::thread& thread : threads_) thread.join();
    threads_.clear();
}

}  // namespace gui
