// The drawing with its effects worked out, as the canvas shows it.
#pragma once

#include "effects/expand.h"
#include "gui/window/app.h"

class ExpandedDrawing {
public:
    // `arrived` runs on the main thread when there is a newer result.
    explicit ExpandedDrawing(gui::Fn<void()> arrived);
    ~ExpandedDrawing();

    // Where nothing has effects, the drawing itself. Else other threads work, and the latest result stands in for the
    // next. Null for a moment, while the first one may still come soon enough to show nothing else before. While the
    // drawing `moves`, new pictures are rough.
    const Document* of(const Document& drawing, double pixels_per_point, bool moves = false);
    // What it gave last, if that was for this very drawing.
    const Document* shown_for(const Document& drawing) const;
    bool complete() const { return complete_; }  // the last one shows all effects as they are
    // Objects that were to have more copies than there is room for.
    std::span<const Id> cut() const;

private:
    struct Wanted {
        Document drawing;
        double scale = 0;
        bool moves = false;

        bool operator==(const Wanted&) const = default;
    };
    struct Work {
        Expansion expansion;  // of the thread that is at work
        // What follows is for the main thread.
        std::optional<Wanted> made_for;
        Expansion::Result latest;
        bool goes_on = false;
        gui::Fn<void()> arrived;
        std::stop_source stop;  // nobody looks any more
    };
    void start(Wanted wanted);

    Document drawing_;  // the one that was asked for last
    std::size_t with_effects_ = 0;
    bool complete_ = true;
    std::shared_ptr<Work> work_;
    std::optional<double> waits_until_;
    gui::Subscription gives_up_;
};
