// The history of an open drawing. Every edit is a step with a whole state, which shares all that the edit left alone.
#pragma once

#include <array>
#include <chrono>
#include <deque>

#include "base/texts.h"
#include "document/state.h"

using Time = std::chrono::steady_clock::time_point;

struct Differences;

// Keeps old steps outside of the memory.
struct SpillSink {
    using Handle = std::array<std::uint8_t, 16>;

    virtual ~SpillSink() = default;
    virtual std::optional<Handle> spill(const DocumentState& state) = 0;  // none: refused
    virtual std::optional<DocumentState> load(const Handle& handle) = 0;
    virtual void release(const Handle& handle) = 0;
};

struct HistoryStep {
    std::vector<Id> selection_before, selection_after;
    Text label;
    std::variant<DocumentState, SpillSink::Handle> state;
    std::uint64_t size = 0;         // about the memory that the step adds
    bool shows_all_assets = false;  // no picture data is left over; false when not known

    const DocumentState* in_memory() const { return std::get_if<DocumentState>(&state); }
};

struct History {
    explicit History(DocumentState state);

    const DocumentState& state() const;  // of the current step

    // Adds the edited state as a step. False when it equals the current one: then only the selection is taken over.
    // Also false, with the old selection, when the edit would nest objects so deep that they are no longer drawn.
    bool commit(Text label, DocumentState edited, std::vector<Id> new_selection, Time now);
    // Edits of one kind that follow each other quickly become one step. The selection stays.
    bool commit_merging(int key, Text label, DocumentState edited, Time now);

    void end_merging() { merge_time.reset(); }  // the next edit is a step of its own

    bool undo(Time now);
    bool redo(Time now);

    void select(std::vector<Id> ids);

    std::deque<HistoryStep> steps;  // oldest first, never empty
    std::size_t current = 0;        // always in memory
    std::optional<std::size_t> saved_step = 0;
    std::uint64_t dropped_steps = 0;  // from the front

    std::vector<Id> selection;
    std::uint64_t content_revision = 1;
    std::uint64_t view_revision = 1;  // of content and selection
    std::optional<Time> first_change_time, last_change_time;
    std::size_t active_artboard = 0;  // where new content goes
    Id active_layer = 0;              // at the top level; 0 while there is none

    SpillSink* spill_sink = nullptr;
    std::uint64_t live_budget = std::uint64_t{2} << 30;  // of the steps in memory together
    std::uint64_t spilled_budget = std::uint64_t{8} << 30;

private:
    void push_step(Text label, DocumentState state, std::vector<Id> selection_before, bool shows_all_assets,
                   const Differences& differing);
    void replace_current_step(DocumentState state, bool shows_all_assets);
    void mark_changed(Time now);
    void enforce_budgets();
    bool spill_oldest_step();
    bool drop_oldest_step();
    void drop_first_steps(std::size_t count);
    void forget(const HistoryStep& step);
    bool load(std::size_t number);

    std::uint64_t live_size = 0, spilled_size = 0;  // all steps in memory, and all others
    int merge_key = 0;
    std::optional<Time> merge_time;  // none unless the last change was a merging commit
};
