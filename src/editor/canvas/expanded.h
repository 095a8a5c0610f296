// The drawing with its effects worked out, as the canvas shows it.
#pragma once

#include "document/node.h"
#include "gui/core/app.h"

class ExpandedDrawing {
public:
    // `arrived` runs on the main thread when there is a newer result.
    explicit ExpandedDrawing(gui::Fn<void()> arrived);
    ~ExpandedDrawing();

    // Where nothing has effects, the drawing itself. Else other threads work, and the latest result stands in for the
    // next. Null for a moment, while the first one may still come soon enough to show nothing else before.
    const Document* of(const Document& drawing, double pixels_per_point);

private:
    struct Result {
        Document drawing, expanded;
        double scale = 0;
        bool depends_on_scale = false;
    };
    struct Work {  // of other threads; its fields are for the main thread
        std::optional<Result> latest;
        bool goes_on = false;
        gui::Fn<void()> arrived;
    };
    void start(const Document& drawing, double scale);

    Document drawing_;  // that was last asked for
    std::size_t with_effects_ = 0;
    std::shared_ptr<Work> work_;
    std::optional<double> waits_until_;
    gui::Subscription gives_up_;
};
