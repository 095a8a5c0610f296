// Threads that take jobs off a queue.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace gui {

class Workers {
public:
    Workers(std::string name, std::size_t most) : most(most), name_(std::move(name)) {}
    ~Workers() { end(); }

    // Takes the job, unless the system gives no thread for it.
    bool run(std::move_only_function<void()>& job);
    bool busy();
    void drop_waiting();  // jobs that nobody has begun
    void end();           // takes no more, and waits for all that it has

    const std::size_t most;  // threads; each starts when there is work for it

private:
    void start_thread();  // while locked
    void work();

    std::string name_;
    std::mutex mutex_;  // guards what follows
    std::condition_variable wake_;
    std::deque<std::move_only_function<void()>> jobs_;
    std::size_t working_ = 0;
    bool ending_ = false, refused_ = false;
    std::vector<std::thread> threads_;
};

}  // namespace gui
