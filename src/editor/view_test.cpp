#include "editor/view.h"

#include <gtest/gtest.h>

namespace {

void expect_near(Point a, Point b) {
    EXPECT_NEAR(a.x, b.x, 1e-6);
    EXPECT_NEAR(a.y, b.y, 1e-6);
}

CanvasView view_of(double width, double height) {
    CanvasView view;
    view.resize({width, height}, 1);
    view.fit({0, 0, 612, 792}, 16);
    return view;
}

}  // namespace

TEST(CanvasView, FitsAndStaysCentred) {
    CanvasView view = view_of(1000, 800);
    EXPECT_NEAR(view.zoom(), 768.0 / 792, 1e-12);
    expect_near(view.to_screen({306, 396}), {500, 400});
    view.resize({1200, 800}, 2);
    expect_near(view.to_screen({306, 396}), {600, 400});
    view.fit({5, 5, 5, 5}, 0);
    EXPECT_EQ(view.zoom(), 128);

    CanvasView unseen;
    unseen.fit({0, 0, 612, 792}, 16);
    EXPECT_EQ(unseen.zoom(), 1) << "nobody knows yet how much room there is";
}

TEST(CanvasView, StepsThroughItsStops) {
    const struct {
        double from;
        int direction;
        double to;
    } cases[] = {{1, 1, 1.5},   {1, -1, 0.6667},  {1.0005, 1, 1.5},  {1.0005, -1, 0.6667}, {0.0833, -1, 0.05},
                 {128, 1, 128}, {0.01, -1, 0.01}, {0.7, -1, 0.6667}, {0.7, 1, 1}};
    for (const auto& c : cases) {
        CanvasView view = view_of(1000, 800);
        view.zoom_to(c.from, {});
        const Point under = view.to_document({300, 200});
        view.zoom_step(c.direction, {300, 200});
        EXPECT_EQ(view.zoom(), c.to) << c.from;
        expect_near(view.to_document({300, 200}), under);
    }
}

TEST(CanvasView, MovesSmoothlyAndQuickStepsAddUp) {
    CanvasView view = view_of(1000, 800);
    view.zoom_to(1, {});
    const Point under = view.to_document({300, 200});
    view.zoom_step(1, {300, 200}, 0);
    EXPECT_TRUE(view.animate(80));
    EXPECT_GT(view.zoom(), 1);
    EXPECT_LT(view.zoom(), 1.5);
    expect_near(view.to_document({300, 200}), under);
    view.zoom_step(1, {300, 200}, 80);
    EXPECT_FALSE(view.animate(300));
    EXPECT_EQ(view.zoom(), 2);
    expect_near(view.to_document({300, 200}), under);
}

TEST(Rulers, LabelRoundValues) {
    auto labels = [](double start, double units_per_pixel, double length) {
        std::string all;
        for (const RulerTick& tick : ruler_ticks(start, units_per_pixel, length))
            if (tick.major) all += tick.label + " ";
        return all;
    };
    EXPECT_EQ(labels(-37.5, 1, 250), "0 100 200 ");
    EXPECT_EQ(labels(0, 0.01, 250), "0 1 2 ");
    EXPECT_EQ(labels(0, 0.004, 250), "0.0 0.5 1.0 ");
    EXPECT_EQ(ruler_ticks(0, 1, 100).size(), 11u);
    EXPECT_TRUE(ruler_ticks(NAN, 1, 100).empty());
}
