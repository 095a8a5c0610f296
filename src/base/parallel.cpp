#include "base/parallel.h"

#include <algorithm>
#include <thread>
#include <vector>

void in_parallel(std::size_t pieces, const std::function<void(Turns&)>& work) {
    Turns turns(pieces);
    std::vector<std::jthread> helpers;
    for (std::size_t i = 1; i < std::min<std::size_t>(pieces, std::thread::hardware_concurrency()); ++i)
        helpers.emplace_back([&] { work(turns); });
    work(turns);
}
