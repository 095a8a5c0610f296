// A value that copies share until one of them changes it.
#pragma once

#include <atomic>
#include <concepts>
#include <memory>
#include <utility>

#include "base/lazy.h"
#include "json/values.h"

// What somebody worked out from a value and keeps beside it.
struct Kept {
    virtual ~Kept() = default;
};

template <class T>
class Shared {
public:
    Shared() = default;  // holds nothing: only while a record is being read
    Shared(T value) : held_(std::make_shared<Held>(std::move(value))) {}

    const T& operator*() const { return held_->value; }
    const T* operator->() const { return &held_->value; }
    explicit operator bool() const { return held_ != nullptr; }

    // The value, free to change: copied first when anyone else holds it.
    T& edit() {
        if (held_.use_count() != 1)
            held_ = std::make_shared<Held>(held_->value);
        else
            std::atomic_thread_fence(std::memory_order_acquire);  // the last other holder may have been a thread
        held_->equals_itself = Known::no_answer;
        held_->kept.reset();
        return held_->value;
    }

    // Made when it is first asked for, forgotten when the value changes. One type for each T; any thread may ask.
    template <std::derived_from<Kept> K>
    const K& kept() const {
        return static_cast<const K&>(held_->kept.get([&] { return std::make_unique<const K>(held_->value); }));
    }

    bool same(const Shared& other) const { return held_ == other.held_; }
    // By value. A shared value equals itself, unless it holds a NaN, which differs even from itself.
    bool operator==(const Shared& other) const { return same(other) ? equals_itself() : **this == *other; }

private:
    enum class Known : unsigned char { no_answer, yes, no };
    struct Held {
        explicit Held(T value) : value(std::move(value)) {}

        std::atomic<Known> equals_itself = Known::no_answer;  // beside the count of holders, which is read anyway
        Lazy<Kept> kept;
        T value;
    };

    bool equals_itself() const {
        if (!held_) return true;
        Known known = held_->equals_itself.load(std::memory_order_relaxed);
        if (known == Known::no_answer) {
            known = held_->value == held_->value ? Known::yes : Known::no;
            held_->equals_itself.store(known, std::memory_order_relaxed);
        }
        return known == Known::yes;
    }

    std::shared_ptr<Held> held_;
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
