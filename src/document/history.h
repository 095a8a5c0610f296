// The history of an open drawing. Every edit is a step with a whole state, which shares all that the edit left alone.
#pragma once

#include <chrono>
#include <deque>
#include <set>

#include "base/texts.h"
#include "document/state.h"

using Time = std::chrono::steady_clock::time_point;

struct Differences;

// An anchor point of a path.
struct PointRef {
    Id node = 0;
    std::size_t subpath = 0, point = 0;

    auto operator<=>(const PointRef&) const = default;
};

struct HistoryStep {
    std::vector<Id> selection_before, selection_after;
    Text label;
    DocumentState state;
    std::uint64_t size = 0;         // about the memory that the step adds
    bool shows_all_assets = false;  // no picture data is left over; false when not known
    std::set<PointRef> points;      // that were chosen when the drawing last went on from here, or back
};

struct History {
    explicit History(DocumentState state);

    const DocumentState& state() const { return steps[current].state; }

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
    std::size_t current = 0;
    std::optional<std::size_t> saved_step = 0;

    std::vector<Id> selection;
    std::uint64_t content_revision = 1;
    std::uint64_t view_revision = 1;  // of content and selection
    std::optional<Time> first_change_time, last_change_time;
    Id next_id = 1;                   // that no object of any step has had
    std::size_t active_artboard = 0;  // where new content goes
    Id active_layer = 0;              // at the top level; 0 while there is none

    std::uint64_t budget = std::uint64_t{2} << 30;  // of all steps together: the oldest are dropped beyond it

private:
    void push_step(Text label, DocumentState state, std::vector<Id> selection_before, bool shows_all_assets,
                   const Differences& differing);
    void replace_current_step(DocumentState state, bool shows_all_assets);
    void show_step(std::size_t step, Time now);
    void mark_changed(Time now);
    void keep_to_budget();

    std::uint64_t size = 0;  // of all steps
    int merge_key = 0;
    std::optional<Time> merge_time;  // none unless the last change was a merging commit
};
