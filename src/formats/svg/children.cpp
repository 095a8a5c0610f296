// Lists of elements. Large files have long ones, whose parts all cores convert at the same time.
#include <algorithm>
#include <mutex>

#include "base/parallel.h"
#include "document/tree.h"
#include "formats/svg/convert.h"

namespace {
constexpr std::size_t large_file = 4096;  // elements
constexpr std::size_t long_list = 16, elements_a_turn = 32;
}  // namespace

SvgConversion::SvgConversion(const SvgConversion& main, Document& document, SvgBudget& budget)
    : tree_(main.tree_),
      document_(document),
      budget_(budget),
      sheet_(main.sheet_),
      is_picture_(main.is_picture_),
      depth_(main.depth_),
      following_(main.following_),
      patterns_(main.patterns_),
      whitened_(main.whitened_),
      main_(&main) {}

SvgConversion::Part SvgConversion::convert_part(
    const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport) {
    document_.next_id = 1;
    MaybeNode node = convert(element, style, viewport);
    const auto& patterns = main_->document_.patterns;
    if (document_.patterns.size() == patterns.size() && !budget_.exceeded)
        return {node ? std::optional(Shared<Node>(std::move(*node))) : std::nullopt, document_.next_id - 1, true};
    // New patterns need the drawing's own numbers, and large elements more than a share of the budget. They wait for
    // their turn in the drawing itself.
    document_.patterns = patterns;
    patterns_ = main_->patterns_;
    whitened_ = main_->whitened_;
    return {};
}

std::vector<SvgConversion::Part> SvgConversion::convert_parts(
    std::span<const XmlElement* const> elements, const SvgStyle& style, const SvgViewport& viewport) {
    std::vector<Part> parts(elements.size());
    std::mutex mutex;
    SvgBudget wasted = budget_.share();  // on elements that have to wait; then all others wait too
    in_parallel((elements.size() + elements_a_turn - 1) / elements_a_turn, [&](Turns& turns) {
        Document document;
        document.patterns = document_.patterns;
        SvgBudget budget;
        SvgConversion helper(*this, document, budget);
        const auto convert_turn = [&](std::size_t first, std::size_t last) {
            for (std::size_t i = first; i != last; ++i) {
                const SvgBudget before = budget;
                parts[i] = helper.convert_part(*elements[i], style, viewport);
                if (parts[i].is_done) continue;
                const std::lock_guard lock(mutex);
                wasted.spend(before, budget);
                budget = before;
                if (wasted.exceeded) return;
            }
        };
        for (std::size_t turn; turns.take(turn);) {
            std::unique_lock lock(mutex);
            if (wasted.exceeded) break;
            const SvgBudget before = budget = budget_.share();
            lock.unlock();
            const std::size_t first = turn * elements_a_turn;
            convert_turn(first, std::min(first + elements_a_turn, elements.size()));
            lock.lock();
            budget_.spend(before, budget);
        }
        const std::lock_guard lock(mutex);
        if (!document.assets->empty()) document_.assets.edit().insert(document.assets->begin(), document.assets->end());
    });
    return parts;
}

Nodes SvgConversion::convert_children(const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport) {
    std::vector<const XmlElement*> elements;
    for (const XmlElement& child : element) elements.push_back(&child);
    std::vector<Part> parts;
    if (!main_ && !is_picture_ && elements.size() >= long_list && tree_.elements.size() >= large_file)
        parts = convert_parts(elements, style, viewport);
    parts.resize(elements.size());

    Nodes nodes;
    for (std::size_t i = 0; i != elements.size(); ++i) {
        auto& [made, ids, is_done] = parts[i];
        if (!is_done) {
            if (MaybeNode node = convert(*elements[i], style, viewport)) nodes.push_back(std::move(*node));
            continue;
        }
        const Id before = document_.next_id - 1;
        document_.next_id += ids;
        if (!made) continue;
        edit_all(made->edit(), [&](Node& node) { node.id += before; });
        nodes.push_back(std::move(*made));
    }
    return nodes;
}
