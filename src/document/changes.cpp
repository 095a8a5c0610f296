#include "document/changes.h"

#include <unordered_map>

namespace {

using Report = std::function<void(const Change&)>;

// A run of objects in a list, taken from both ends.
struct Stretch {
    const Nodes& list;
    Nodes::Place first, end;

    bool empty() const { return first == end; }
    const Shared<Node>& front() const { return list[first]; }
    Nodes::Place last() const {
        return end.within ? Nodes::Place{end.block, end.within - 1}
                          : Nodes::Place{end.block - 1, list.blocks()[end.block - 1]->size() - 1};
    }
    const Shared<Node>& back() const { return list[last()]; }
    void drop_front() {
        if (++first.within == list.blocks()[first.block]->size()) first = {first.block + 1, 0};
    }
    void drop_back() { end = last(); }
};

struct Item {
    const Shared<Node>* node;
    Nodes::Place place;
};
struct Unmatched {
    std::vector<Item> before, after;
};

void compare_stretch(Stretch before, Stretch after, Unmatched& unmatched, const Report& report) {
    // Most edits leave all but a few objects where they were, counted from one end or the other.
    const auto match = [&](const Shared<Node>& old, const Shared<Node>& now, Nodes::Place place) {
        if (old.same(now)) return true;
        if (old->id != now->id) return false;
        report({&old, &now, place});
        return true;
    };
    while (!before.empty() && !after.empty() && match(before.front(), after.front(), after.first)) {
        before.drop_front();
        after.drop_front();
    }
    while (!before.empty() && !after.empty() && match(before.back(), after.back(), after.last())) {
        before.drop_back();
        after.drop_back();
    }
    for (; !before.empty(); before.drop_front()) unmatched.before.push_back({&before.front(), before.first});
    for (; !after.empty(); after.drop_front()) unmatched.after.push_back({&after.front(), after.first});
}

void match_by_id(const Unmatched& unmatched, const Report& report) {
    std::unordered_map<Id, const Shared<Node>*> old;
    std::vector<const Shared<Node>*> removed;
    for (const Item& item : unmatched.before)
        if (unmatched.after.empty() || !old.emplace((*item.node)->id, item.node).second) removed.push_back(item.node);
    std::vector<Item> added;
    for (const Item& item : unmatched.after) {
        const auto found = old.find((*item.node)->id);
        if (found == old.end()) {
            added.push_back(item);
            continue;
        }
        report({found->second, item.node, item.place});
        old.erase(found);
    }
    for (const auto& [id, node] : old) removed.push_back(node);
    for (const Shared<Node>* node : removed) report({node, nullptr, {}});
    for (const Item& item : added) report({nullptr, item.node, item.place});
}

}  // namespace

void changes(const Nodes& before, const Nodes& after, const Report& report) {
    const auto& old = before.blocks();
    const auto& now = after.blocks();
    Unmatched unmatched;
    if (old.size() == now.size()) {
        for (std::size_t from = 0; from != old.size(); ++from) {
            if (old[from].same(now[from])) continue;
            std::size_t end = from + 1;
            while (end != old.size() && !old[end].same(now[end])) ++end;
            compare_stretch({before, {from, 0}, {end, 0}}, {after, {from, 0}, {end, 0}}, unmatched, report);
            from = end - 1;
        }
    } else {
        // Blocks were split or emptied: everything between the first and the last difference is looked at.
        std::size_t from = 0, old_end = old.size(), now_end = now.size();
        while (from < old_end && from < now_end && old[from].same(now[from])) ++from;
        while (from < old_end && from < now_end && old[old_end - 1].same(now[now_end - 1])) {
            --old_end;
            --now_end;
        }
        compare_stretch({before, {from, 0}, {old_end, 0}}, {after, {from, 0}, {now_end, 0}}, unmatched, report);
    }
    match_by_id(unmatched, report);
}

namespace {

const Nodes& nodes_in(const Node* node) {
    static const Nodes none;
    const Nodes* inside = node ? children(*node) : nullptr;
    return inside ? *inside : none;
}

void collect(const Nodes& before, const Nodes& after, Differences& found);

void collect(const Node* before, const Node* after, Differences& found) {
    if (before == after) return;
    if (before) found.before.push_back(before);
    if (after) found.after.push_back(after);
    const auto clip = [](const Node* node) {
        const ClipGroup* group = node ? std::get_if<ClipGroup>(&node->kind) : nullptr;
        return group ? &*group->clip : nullptr;
    };
    const auto mask = [](const Node* node) { return node && node->mask ? &*node->mask->node : nullptr; };
    collect(clip(before), clip(after), found);
    collect(mask(before), mask(after), found);
    collect(nodes_in(before), nodes_in(after), found);
}

void collect(const Nodes& before, const Nodes& after, Differences& found) {
    changes(before, after, [&](const Change& change) {
        collect(change.before ? &**change.before : nullptr, change.after ? &**change.after : nullptr, found);
    });
}

// Symbols or patterns.
template <class Definition>
void collect(const List<Definition>& before, const List<Definition>& after, Differences& found) {
    static const Nodes none;
    std::unordered_map<Id, const Definition*> old;
    for (const Shared<Definition>& definition : before) old.emplace(definition->id, &*definition);
    for (const Shared<Definition>& definition : after) {
        const auto match = old.find(definition->id);
        collect(match == old.end() ? none : match->second->children, definition->children, found);
        if (match != old.end()) old.erase(match);
    }
    for (const auto& [id, definition] : old) collect(definition->children, none, found);
}

}  // namespace

Differences differences(const Document& before, const Document& after) {
    Differences found;
    collect(before.layers, after.layers, found);
    collect(before.symbols, after.symbols, found);
    collect(before.patterns, after.patterns, found);
    return found;
}
