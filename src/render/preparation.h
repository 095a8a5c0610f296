// Makes all that a view shows of a large drawing ready to be drawn. That is most of the work on its first picture, and
// all threads that paint share it.
#pragma once

#include <atomic>
#include <mutex>
#include <stop_token>
#include <vector>

#include "document/node.h"

class Preparation {
public:
    Preparation(const Document& document, const Rect& view) : document_(document), view_(view) {}

    // Does shares of the work until none is left to begin.
    void help(const std::stop_token& stop);

private:
    struct Share {
        const Shared<std::vector<Shared<Node>>>* nodes;
        Transform world;
    };
    void divide(const Nodes& nodes, const Transform& world);

    const Document document_;
    const Rect view_;
    std::once_flag divided_;
    std::vector<Share> shares_;
    std::atomic<std::size_t> next_ = 0;
};
