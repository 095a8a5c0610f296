// The time of day, as files keep it.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>

// UTC; 0 when the clock stands before 1970.
inline std::int64_t seconds_since_1970() {
    using namespace std::chrono;
    return std::max<std::int64_t>(0, floor<seconds>(system_clock::now()).time_since_epoch().count());
}
