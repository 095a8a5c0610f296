// Names for files and folders that no other process takes.
#pragma once

#include <fmt/format.h>

#include <random>
#include <string>

inline std::string random_name() {  // 16 hexadecimal digits
    std::random_device random;
    return fmt::format("{:08x}{:08x}", random(), random());
}
