// A tour of a window: points at one control after the other, and dims the rest.
#pragma once

#include <string>
#include <vector>

#include "base/texts.h"
#include "gui/window/window.h"

// Lets tours find the element, and bring it into sight where it lies in an area that scrolls.
gui::El tour_target(gui::El element, std::string name, std::optional<gui::State<double>> scrolled = {});

struct TourStep {
    std::string target;
    Text title, body;
};

struct TourEnded {
    bool skipped;
};

// A view to add where it may lie over everything. Draws nothing between tours; emits TourEnded.
class Tour final : public gui::View {
public:
    void start(std::vector<TourStep> steps, gui::Window& window);
    void finish(bool skipped, gui::Window& window);
    void next(gui::Window& window);
    void back();
    void skip(gui::Window& window) { finish(true, window); }

    gui::El render(gui::Window& window) override;

private:
    void go_to(std::size_t step);
    void key(gui::Key& key, gui::Window& window);
    gui::El bubble(Rect target, gui::Window& window);

    std::vector<TourStep> steps_;
    std::optional<std::size_t> current_;
    int misses_ = 0;  // frames without the target of this step
    bool in_sight_ = false;
    gui::Focus focus_ = gui::new_focus(), before_;
};

// For a window whose view has no tour of its own.
void start_tour(std::vector<TourStep> steps, gui::Window& window);
