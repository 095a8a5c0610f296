// Work for all cores at once.
#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

// Pieces of work, for whichever thread is free.
class Turns {
public:
    explicit Turns(std::size_t count) : count_(count) {}

    // The number of the next piece; false when none is left.
    bool take(std::size_t& piece) {
        piece = next_++;
        return piece < count_;
    }

private:
    std::atomic<std::size_t> next_ = 0;
    std::size_t count_;
};

// Runs `work` on as many threads as are useful for so many pieces. Each takes its turns until all is done.
void in_parallel(std::size_t pieces, const std::function<void(Turns&)>& work);
// The same where there is nothing to keep between the pieces: `work` runs for each number below `count`. Where each is
// little work, a thread takes several at once.
void for_each_in_parallel(std::size_t count, const std::function<void(std::size_t)>& work, std::size_t at_once = 1);
