#include "document/history.h"

#include <unordered_set>

#include "base/parallel.h"
#include "document/assets.h"
#include "document/changes.h"
#include "document/nesting.h"

namespace {

using namespace std::chrono_literals;
constexpr auto merging_time = 600ms;

std::uint64_t memory_of(const Node& node) {
    std::uint64_t bytes = sizeof(Node);
    if (const PathObject* object = std::get_if<PathObject>(&node.kind))
        bytes += object->path.size() * sizeof(PathElement);
    if (const TextObject* text = std::get_if<TextObject>(&node.kind))
        for (const Paragraph& paragraph : text->paragraphs)
            for (const TextRun& run : paragraph.runs) bytes += sizeof(run) + run.text.size();
    if (const Nodes* inside = children(node)) {
        const std::size_t copied_handles = std::min(inside->size(), Nodes::full_block) + inside->blocks().size();
        bytes += copied_handles * sizeof(Shared<Node>);
    }
    return bytes;
}

// About the memory that a state needs beyond the one before it, with which it shares all that an edit left alone.
std::uint64_t step_size(const DocumentState& before, const DocumentState& after, const Differences& differing) {
    std::uint64_t bytes = sizeof(HistoryStep);
    for (const Node* node : differing.after) bytes += memory_of(*node);
    if (!after.drawing.assets.same(before.drawing.assets))
        for (const auto& [key, asset] : *after.drawing.assets)
            if (!before.drawing.assets->contains(key)) bytes += asset->data->size();
    if (!after.swatches.same(before.swatches)) bytes += after.swatches->size() * sizeof(Swatch);
    return bytes;
}

// Whether a picture went, or data came that perhaps no picture shows. Looks only at what the edit changed.
bool may_leave_assets(const Document& before, const Document& after, const Differences& differing) {
    if (!after.assets.same(before.assets))
        for (const auto& [key, asset] : *after.assets)
            if (!before.assets->contains(key)) return true;
    if (before.assets->empty()) return false;
    std::unordered_set<std::string_view> shown;
    for (const Node* node : differing.after)
        if (const std::string* key = shown_asset(*node)) shown.insert(*key);
    return std::any_of(differing.before.begin(), differing.before.end(), [&](const Node* node) {
        const std::string* key = shown_asset(*node);
        return key && !shown.contains(*key);
    });
}

// Frames compare the drawing with the one of the last frame, and so with itself. The first time, that reads every new
// object: here, all threads share it.
void compare_with_itself(const Document& drawing) {
    for (const Shared<Node>& layer : drawing.layers) {
        const Nodes* objects = children(*layer);
        if (!objects) continue;
        const auto& blocks = objects->blocks();
        for_each_in_parallel(blocks.size(), [&](std::size_t i) { static_cast<void>(blocks[i] == blocks[i]); });
    }
}

// The active artboard stays the same one where a step only changed the order.
std::size_t active_after(const std::vector<Artboard>& before, const std::vector<Artboard>& after, std::size_t active) {
    if (active >= before.size() || before.size() != after.size() || after[active] == before[active]) return active;
    const auto same = std::ranges::find(after, before[active]);
    return same == after.end() ? active : static_cast<std::size_t>(same - after.begin());
}

}  // namespace

History::History(DocumentState state) {
    if (!state.drawing.layers.empty()) active_layer = state.drawing.layers.back()->id;
    next_id = state.drawing.next_id;
    steps.push_back({{}, {}, tr("Opened"), std::move(state)});
}

bool History::commit(Text label, DocumentState edited, std::vector<Id> new_selection, Time now) {
    if (edited == state()) {
        select(std::move(new_selection));
        return false;
    }
    if (nests_too_deep(state().drawing, edited.drawing)) return false;
    const Differences differing = differences(state().drawing, edited.drawing);
    if (!steps[current].shows_all_assets || may_leave_assets(state().drawing, edited.drawing, differing))
        drop_unused_assets(edited.drawing);
    merge_time.reset();
    std::vector<Id> old_selection = std::exchange(selection, std::move(new_selection));
    push_step(std::move(label), std::move(edited), std::move(old_selection), true, differing);
    mark_changed(now);
    return true;
}

bool History::commit_merging(int key, Text label, DocumentState edited, Time now) {
    if (edited == state() || nests_too_deep(state().drawing, edited.drawing)) return false;
    const Differences differing = differences(state().drawing, edited.drawing);
    const bool shows_all_assets =
        steps[current].shows_all_assets && !may_leave_assets(state().drawing, edited.drawing, differing);
    const bool follows = merge_time && key == merge_key && now - *merge_time < merging_time;
    if (follows && current != 0 && current + 1 == steps.size())
        replace_current_step(std::move(edited), shows_all_assets);
    else
        push_step(std::move(label), std::move(edited), selection, shows_all_assets, differing);
    merge_key = key;
    merge_time = now;
    mark_changed(now);
    return true;
}

void History::push_step(Text label, DocumentState state, std::vector<Id> selection_before, bool shows_all_assets,
                        const Differences& differing) {
    while (steps.size() > current + 1) {
        size -= steps.back().size;
        steps.pop_back();
    }
    if (saved_step > current) saved_step.reset();
    const std::uint64_t added = step_size(this->state(), state, differing);
    steps.push_back(
        {std::move(selection_before), selection, std::move(label), std::move(state), added, shows_all_assets});
    size += added;
    ++current;
    constexpr std::size_t many = 10'000;
    if (differing.after.size() > many) compare_with_itself(this->state().drawing);
    keep_to_budget();
}

void History::replace_current_step(DocumentState state, bool shows_all_assets) {
    HistoryStep& step = steps[current];
    const DocumentState& before = steps[current - 1].state;
    size -= step.size;
    step.size = step_size(before, state, differences(before.drawing, state.drawing));
    size += step.size;
    step.state = std::move(state);
    step.selection_after = selection;
    step.shows_all_assets = shows_all_assets;
    if (saved_step == current) saved_step.reset();
    keep_to_budget();
}

bool History::undo(Time now) {
    merge_time.reset();
    if (current == 0) return false;
    selection = steps[current].selection_before;
    show_step(current - 1, now);
    return true;
}

bool History::redo(Time now) {
    merge_time.reset();
    if (current + 1 == steps.size()) return false;
    selection = steps[current + 1].selection_after;
    show_step(current + 1, now);
    return true;
}

void History::show_step(std::size_t step, Time now) {
    active_artboard = active_after(state().drawing.artboards, steps[step].state.drawing.artboards, active_artboard);
    current = step;
    mark_changed(now);
}

void History::select(std::vector<Id> ids) {
    if (ids == selection) return;
    selection = std::move(ids);
    merge_time.reset();  // what follows concerns other objects
    ++view_revision;
}

void History::mark_changed(Time now) {
    ++content_revision;
    ++view_revision;
    if (!first_change_time) first_change_time = now;
    last_change_time = now;
    const Document& drawing = state().drawing;
    next_id = std::max(next_id, drawing.next_id);
    active_artboard = std::min(active_artboard, std::max<std::size_t>(drawing.artboards.size(), 1) - 1);
    if (!find_layer(drawing, active_layer)) active_layer = drawing.layers.empty() ? 0 : drawing.layers.back()->id;
}

void History::keep_to_budget() {
    while (size > budget && current != 0) {
        size -= steps.front().size;
        steps.pop_front();
        --current;
        if (saved_step) saved_step = *saved_step == 0 ? std::nullopt : std::optional(*saved_step - 1);
    }
}
