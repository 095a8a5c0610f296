// A value that is made when somebody first asks for it.
#pragma once

#include <atomic>
#include <memory>

// Any thread may ask. When two are first at the same time, both make the value and one of the two is dropped.
template <class T>
class Lazy {
public:
    Lazy() = default;
    ~Lazy() { reset(); }
    Lazy(const Lazy&) = delete;

    // `make` gives a unique_ptr.
    template <class Make>
    const T& get(Make make) const {
        const T* value = value_.load(std::memory_order_acquire);
        if (!value) {
            std::unique_ptr<const T> made = make();
            if (value_.compare_exchange_strong(value, made.get(), std::memory_order_acq_rel)) value = made.release();
        }
        return *value;
    }
    // While nobody else asks.
    void reset() { delete value_.exchange(nullptr, std::memory_order_relaxed); }

private:
    mutable std::atomic<const T*> value_ = nullptr;
};
