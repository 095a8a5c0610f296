// The objects that the last change only moved. Whoever measured them before need not do it again.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "document/list.h"
#include "geometry/point.h"

struct Node;
struct Document;

struct Movement {
    List<Node> before, after;            // all layers
    std::vector<std::uint64_t> objects;  // as wholes, sorted by id
    Point by;                            // on the page

    bool has(std::uint64_t id) const { return std::ranges::binary_search(objects, id); }
};

// Belongs to a drawing but is no part of its value. Copies of the drawing share it. Any thread may ask.
class LastMovement {
public:
    LastMovement();
    LastMovement(const LastMovement&) = default;  // stands in for a move, too: no drawing is left without one
    LastMovement& operator=(const LastMovement&) = default;
    bool operator==(const LastMovement&) const { return true; }

    void set(Movement movement) const;
    std::shared_ptr<const Movement> get() const;

private:
    struct Known;
    std::shared_ptr<Known> known_;
};

// Null where more than a movement lies between the two states.
std::shared_ptr<const Movement> movement_between(const Document& before, const Document& after);
