// A value that copies share until one of them changes it.
#pragma once

#include <atomic>
#include <memory>
#include <utility>

#include "json/values.h"

template <class T>
class Shared {
public:
    Shared() = default;  // holds nothing: only while a record is being read
    Shared(T value) : held_(std::make_shared<T>(std::move(value))) {}

    const T& operator*() const { return *held_; }
    const T* operator->() const { return held_.get(); }
    explicit operator bool() const { return held_ != nullptr; }

    // The value, free to change: copied first when anyone else holds it.
    T& edit() {
        if (held_.use_count() != 1)
            held_ = std::make_shared<T>(*held_);
        else
            std::atomic_thread_fence(std::memory_order_acquire);  // the last other holder may have been a thread
        return *held_;
    }

    bool same(const Shared& other) const { return held_ == other.held_; }
    bool operator==(const Shared& other) const { return same(other) || *held_ == *other.held_; }

private:
    std::shared_ptr<T> held_;
};

// In files, a shared value is the value.
template <class T>
bool read(json::Reader& in, Shared<T>& shared) {
    T value;
    const bool fine = in.take(sizeof(T)) && read(in, value);
    shared = std::move(value);
    return fine;
}
template <class T>
void write(json::Writer& out, const Shared<T>& shared) {
    write(out, *shared);
}
