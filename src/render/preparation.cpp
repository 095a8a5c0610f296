#include "render/preparation.h"

#include "render/drawing.h"

namespace {

// Draws nothing, but has everything made that drawing needs.
struct Preparing final : DrawTarget {
    Preparing(const Rect& view, const std::stop_token& stop) : stop(stop) { this->view = view; }

    bool open(const Shared<Node>&, const Transform&) override { return true; }
    void close(const Node&, const Transform&) override {}
    void object(const Shared<Node>& node, std::span<const Ink>, const Transform&) override {
        node.kept<ReadyNode>().paints();
    }
    void picture(const Node&, const ImageObject&, const Transform&) override {}
    bool makes_pixels() const override { return true; }
    bool stopped() const override { return stop.stop_requested(); }

    const std::stop_token& stop;
};

}  // namespace

// What is held comes before what holds it, whose room depends on it.
void Preparation::divide(const Nodes& nodes, const Transform& world) {
    for (const auto& block : nodes.blocks()) {
        for (const Shared<Node>& node : *block)
            if (const Nodes* held = children(*node); held && held->blocks().size() > 1)
                divide(*held, world * node->transform);
        shares_.push_back({&block, world});
    }
}

void Preparation::help(const std::stop_token& stop) {
    std::call_once(divided_, [&] {
        divide(document_.layers, {});
        constexpr std::size_t few = 16;  // of these, each thread is soon done with what it paints
        if (shares_.size() < few) shares_.clear();
    });
    Preparing drawing(view_, stop);
    for (std::size_t i = next_++; i < shares_.size() && !stop.stop_requested(); i = next_++) {
        const auto& [block, world] = shares_[i];
        if (!block->kept<ReadyBlock>().room.transformed(world).touches(view_)) continue;
        RepeatBudget budget;
        for (const Shared<Node>& node : **block)
            if (!drawing.stopped()) draw(document_, node, world, 1, drawing, budget);
    }
}
