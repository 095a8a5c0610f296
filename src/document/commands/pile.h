// What can be seen of areas that lie on each other.
#pragma once

#include "document/node.h"
#include "geometry/combine.h"

// Whether nothing can be seen through an area that looks like this.
bool hides_all(const Node& look);

// Areas whose hidden parts go while nothing looks different. What can be seen through takes nothing away from the areas
// below it. Neither does an area that leaves the cut in sight, as the outline of the lower one runs along it, too.
class Pile {
public:
    // Lowest first, each with its look and the lowest one that it hides: itself and all between can't be seen through
    // it. One that shows them all has a number beyond its own. Areas that look alike can be merged.
    Pile(std::span<const FilledPath> areas, std::span<const Node> looks, std::span<const std::size_t> first_hidden,
         bool merges);

    std::vector<Piece> seen_pieces() const;
    // No line may vanish below what was merged with something on top of it.
    std::size_t height(std::size_t i) const { return layers_[i].first_hidden == 0 ? layers_[i].key : i; }

private:
    struct Layer {
        Rect room;
        double edge_inside;   // how far its outlines reach into it
        double edge_outside;  // how far out of it they hide everything
        std::size_t first_hidden;
        bool stays_below = false;  // something that hides it takes nothing away from it
        std::size_t key = 0;       // the lowest area that it is merged with
    };
    // Below an area that is seen through with its group, nothing may stay.
    static bool hides_cut(const Layer& top, double edge_inside) {
        return top.first_hidden != 0 || top.edge_outside >= edge_inside - 1e-6;
    }
    std::size_t lowest_alike(std::size_t i, std::span<const Node> looks) const;
    std::vector<bool> find_seen() const;

    std::span<const FilledPath> areas_;
    std::vector<Layer> layers_;
};
