#include "geometry/point_edits.h"

#include <gtest/gtest.h>

#include "geometry/path_testing.h"

namespace {

const char* const wave = "M0,0 C0,5 5,10 10,10 C15,10 20,15 20,20";

TEST(PointEdits, ChangeTheOutline) {
    const struct {
        const char* name;
        const char* path;
        std::function<void(AnchorPath&)> edit;
        const char* expected;
    } cases[] = {
        {"a point takes its handles along", wave,
         [](AnchorPath& p) {
             move_with_handles(p.anchors[1], {1, 2});
         },
         "M0,0 C0,5 6,12 11,12 C16,12 20,15 20,20"},
        {"a smooth point stays smooth, and its other handle as long", wave,
         [](AnchorPath& p) {
             move_handle(p.anchors[1], PointPart::out, {-5, 10}, false);
         },
         "M0,0 C0,5 10,5 10,10 C10,20 20,15 20,20"},
        {"one handle alone", wave,
         [](AnchorPath& p) {
             move_handle(p.anchors[1], PointPart::out, {-5, 10}, true);
         },
         "M0,0 C0,5 5,10 10,10 C10,20 20,15 20,20"},
        {"a handle on its point leaves the other one", wave,
         [](AnchorPath& p) {
             move_handle(p.anchors[1], PointPart::out, {-5, 0}, false);
         },
         "M0,0 C0,5 5,10 10,10 C10,10 20,15 20,20"},
        {"a handle that is not there", wave,
         [](AnchorPath& p) {
             move_handle(p.anchors[0], PointPart::in, {1, 1}, false);
         },
         wave},
        {"a line moves as a whole", "M0,0 L10,0 L10,10",
         [](AnchorPath& p) {
             bend_segment(p, 0, 0.3, {0, 2});
         },
         "M0,2 L10,2 L10,10"},
        {"the line that closes a path", "M0,0 L10,0 L10,10 Z",
         [](AnchorPath& p) {
             bend_segment(p, 2, 0.3, {1, 0});
         },
         "M1,0 L10,0 L11,10 Z"},
        {"handles are pulled to both sides", "M0,0 L10,0 L20,0",
         [](AnchorPath& p) {
             pull_handles(p.anchors[1], {12, 5});
         },
         "M0,0 C0,0 8,-5 10,0 C12,5 20,0 20,0"},
        {"a corner becomes smooth", "M0,0 L9,9 L18,0", [](AnchorPath& p) { make_smooth(p, 1); },
         "M0,0 C0,0 4.7574,9 9,9 C13.2426,9 18,0 18,0"},
        {"at the start of a closed path", "M0,0 L6,0 L6,6 L0,6 Z", [](AnchorPath& p) { make_smooth(p, 0); },
         "M0,0 C1.4142,-1.4142 6,0 6,0 L6,6 L0,6 C0,6 -1.4142,1.4142 0,0 Z"},
        {"an open end stays a corner", "M0,0 L9,9 L18,0", [](AnchorPath& p) { make_smooth(p, 2); }, "M0,0 L9,9 L18,0"},
        {"a smooth point becomes a corner", wave, [](AnchorPath& p) { make_corner(p.anchors[1]); },
         "M0,0 C0,5 10,10 10,10 C10,10 20,15 20,20"},
    };
    for (const auto& c : cases) {
        std::vector<AnchorPath> path = anchors_from_path(path_of(c.path));
        c.edit(path.front());
        EXPECT_EQ(text_of(path_from_anchors(path)), c.expected) << c.name;
    }
}

TEST(PointEdits, TheCurveFollowsThePointer) {
    for (const double t : {0.05, 0.3, 0.5, 0.9}) {
        std::vector<AnchorPath> path = anchors_from_path(path_of(wave));
        const Point before = point_at(segment_at(path[0], 1), t);
        bend_segment(path[0], 1, t, {3, -4});
        const Point moved = point_at(segment_at(path[0], 1), t) - before;
        EXPECT_NEAR(moved.x, 3, 1e-9);
        EXPECT_NEAR(moved.y, -4, 1e-9);
    }
}

}  // namespace
