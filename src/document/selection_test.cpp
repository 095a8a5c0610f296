/*
 * Checks how ids become whole objects, what Select All takes and what counts as empty. The first
 * two tests start from the same small drawing, while the last one judges single nodes without a
 * document.
 */
#include "document/selection.h"

#include <gmock/gmock.h>

#include "document/drawing_testing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Ids rise in tree order, with the clip 8 before the 9 that it clips, so the expected lists rise
// too.
Document sample() {
    return drawing({layer(1, {box(2, {0, 0, 10, 10}), group(3, {box(4, {}), box(5, {})})}),
                    layer(6, {clip_group(7, box(8, {}), {box(9, {})}), box(10, {20, 0, 30, 10})})});
}

TEST(Selection, IsTakenAsWholeObjectsInTreeOrder) {
    const struct {
        const char* name;
        std::vector<Id> selected, expected;
    } cases[] = {
        {"a group and what it holds", {5, 3, 4}, {3}},
        {"a clip group and its clip", {8, 7}, {7}},
        {"the higher object first, and twice", {10, 2, 10}, {2, 10}},
        {"a layer counts only with its objects", {1, 4}, {4}},
        {"a clip comes before what it clips", {9, 8}, {8, 9}},
        {"objects that are gone", {99}, {}},
    };
    const Document document = sample();
    for (const auto& c : cases) EXPECT_EQ(top_level_selection(document, c.selected), c.expected) << c.name;
    // 8 is the clip of 7 and is left out, while 9 is an ordinary child.
    EXPECT_THAT(without_clips(document, {2, 8, 9}), ElementsAre(2, 9));
}

TEST(Selection, SelectAllSkipsWhatCannotBeEdited) {
    Document document = sample();
    // 4, 5, 8 and 9 are not direct children of a layer, so their groups 3 and 7 are taken instead.
    EXPECT_THAT(selectable_ids_in_rect(document), ElementsAre(2, 3, 7, 10));
    // Box 2 ends at x = 10, just where the rectangle begins.
    EXPECT_THAT(selectable_ids_in_rect(document, Rect{10, 0, 25, 20}), ElementsAre(10)) << "touching is not enough";
    find_node_mut(document, 2)->locked = true;
    std::get<Layer>(find_node_mut(document, 6)->kind).is_template = true;
    // The lock takes out 2, and the template layer takes out both 7 and 10.
    EXPECT_THAT(selectable_ids_in_rect(document), ElementsAre(3));
}

TEST(Selection, CleanUpFindsWhatCannotBeSeen) {
    const auto path = [](Id id, Path outline, std::size_t fills = 1) {
        return object(id, PathObject{std::move(outline), {}, {std::vector<PaintItem>(fills, Fill())}});
    };
    const auto text = [](std::string words) {
        return object(2, TextObject{PointFrame(), {{{}, {{std::move(words), {}}}}}});
    };
    // Both paths have no elements and would count as empty without the lock or the effect.
    Node locked = path(2, {}), with_effect = path(2, {});
    // The path inside has no paint, so without live_paint this group would be empty.
    Node regions = group(2, {path(3, rect_path({0, 0, 1, 1}), 0)});
    regions.live_paint = true;
    locked.locked = true;
    with_effect.effects = {ShadowEffect()};
    // Without closings these have one, two and one elements, on both sides of the limit of two.
    const Path dot{move_to({})}, stroke{move_to({}), line_to({1, 0})}, closed_dot{move_to({}), close_path()};
    const struct {
        const char* name;
        Node node;
        bool empty;
        std::vector<Id> inside;
    } cases[] = {
        {"a single point", path(2, dot), true, {}},
        {"a closed point", path(2, closed_dot), true, {}},
        {"a line", path(2, stroke), false, {}},
        {"a line without paint", path(2, stroke, 0), true, {}},
        {"white space", text(" \n\u2003"), true, {}},
        {"words", text(" a"), false, {}},
        {"a locked object", locked, false, {}},
        {"an object with an effect", with_effect, false, {}},
        {"a group of nothing", group(2, {path(3, dot), group(4, {})}), true, {}},
        {"a group with something", group(2, {path(3, dot), path(4, stroke), group(5, {path(6, dot)})}), false, {3, 5}},
        {"regions to be filled", regions, false, {}},
        {"an instance", object(2, Instance{}), false, {}},
    };
    for (const auto& c : cases) {
        // is_empty_object appends to the list, so each case needs a fresh one.
        std::vector<Id> inside;
        EXPECT_EQ(is_empty_object(c.node, inside), c.empty) << c.name;
        EXPECT_EQ(inside, c.inside) << c.name;
    }
}

}  // namespace
