// How far a long job is, and whether it shall stop. It runs on one thread while others look on.
#pragma once

#include <atomic>
#include <optional>
#include <stop_token>

class Progress {
public:
    void at(double part) { part_ = static_cast<float>(part); }  // from 0 to 1
    std::optional<double> part() const { return part_ < 0 ? std::nullopt : std::optional<double>(part_); }

    void stop() { stop_.request_stop(); }
    bool stopped() const { return stop_.stop_requested(); }  // what the job gives then is dropped
    std::stop_token token() const { return stop_.get_token(); }

private:
    std::atomic<float> part_ = -1;  // nothing was told
    std::stop_source stop_;
};
