#include "document/hits.h"

#include <gmock/gmock.h>

#include <numbers>
#include <numeric>

#include "document/commands/transform.h"
#include "document/drawing_testing.h"
#include "document/tree.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Node outlined(Id id, Rect rect, double width) {
    Node node = box(id, rect);
    Stroke stroke;
    stroke.width = width;
    appearance(node)->items = {stroke};
    return node;
}
SpatialIndex index_of(const Document& document) {
    SpatialIndex index;
    index.follow(document);
    return index;
}
Id hit_at(const Document& document, Point point, double radius = 1) {
    return index_of(document).query_point(point, radius).value_or(Hit()).node;
}

TEST(Hits, FindsWhatThePersonPointsAt) {
    Node locked = box(2, {0, 0, 10, 10}), clip = box(3, {0, 0, 5, 10});
    locked.locked = true;
    const Node text = object(2, TextObject{AreaFrame{{0, 0, 10, 10}}, {}});
    const Node wide_clip = box(4, {0, 0, 100, 100});
    Node slanted = text;
    slanted.transform = rotation(std::numbers::pi / 4);  // from 0,0 to 0,14, and 7 to each side
    Stroke pointed, thick;
    pointed.width = 4;
    thick.width = 20;
    pointed.end_arrow = Arrowhead();
    const Node arrow = object(2, ShapeObject{LineShape{{0, 5}, {100, 5}}, {{pointed}}});
    Node closed = box(2, {20, 20, 60, 60}), sign = object(2, Instance{1});
    appearance(closed)->items = {pointed};
    sign.transform = slanted.transform;
    const struct {
        const char* name;
        Nodes objects;
        Point point;
        Id hit;
    } cases[] = {
        {"the topmost object", {box(2, {0, 0, 10, 10}), box(3, {5, 5, 15, 15})}, {7, 7}, 3},
        {"the only one there", {box(2, {0, 0, 10, 10}), box(3, {5, 5, 15, 15})}, {2, 2}, 2},
        {"a stroke within its reach", {outlined(2, {0, 0, 10, 10}, 4)}, {5, 3}, 2},
        {"an arrow", {arrow}, {50, 4}, 2},
        {"its head", {arrow}, {98, 11}, 2},
        {"what lies beside it", {arrow}, {50, 11}, 0},
        {"and at its tail", {arrow}, {-2, 11}, 0},
        {"a closed line has no arrowhead", {closed}, {12, 12}, 0},
        {"nothing within an outline", {outlined(2, {0, 0, 10, 10}, 4)}, {5, 5}, 0},
        {"an unpainted outline", {outlined(2, {0, 0, 10, 10}, 0)}, {5, 0.9}, 2},
        {"text anywhere in its bounds", {text}, {-1, 5}, 2},
        {"text does not include the far edge", {text}, {11, 5}, 0},
        {"slanted text", {slanted}, {0, 13}, 2},
        {"nothing beside slanted text", {slanted}, {6, 12}, 0},
        {"a thick line in a slanted symbol", {sign}, {30, 41}, 2},  // 8 beside its middle
        {"a picture", {object(2, ImageObject{.rect = {0, 0, 10, 10}})}, {5, 5}, 2},
        {"what a locked object covers", {box(3, {0, 0, 10, 10}), locked}, {5, 5}, 3},
        {"nothing outside the clip", {clip_group(5, clip, {box(2, {0, 0, 10, 10})})}, {7, 5}, 0},
        {"nothing outside of any clip",
         {clip_group(5, clip, {clip_group(6, wide_clip, {box(2, {0, 0, 10, 10})})})},
         {7, 5},
         0},
    };
    for (const auto& c : cases) {
        Document document = drawing({layer(1, c.objects)});
        document.symbols.push_back(Symbol{1, "", {object(1, ShapeObject{LineShape{{0, 0}, {100, 0}}, {{thick}}})}});
        EXPECT_EQ(hit_at(document, c.point), c.hit) << c.name;
    }
}

TEST(Hits, CopiesAreTakenHoldOfWhereTheyShow) {
    const Effect mirrored = RepeatEffect{.mode = RepeatMode::mirror, .distance = 10},
                 lowered = TransformEffect{.x = 0, .y = 50, .copies = 1};
    Node single = box(3, {0, 0, 10, 10}), whole = group(2, {single}),
         clipped = clip_group(2, box(4, {0, 0, 10, 5}), {single});
    single.effects = whole.effects = clipped.effects = {mirrored, lowered};
    for (const Node& object : {single, whole, clipped}) {
        const Document document = drawing({layer(1, {object})});
        const SpatialIndex index = index_of(document);
        for (const Point at : {Point{5, 3}, {25, 3}, {5, 53}, {25, 53}})
            EXPECT_EQ(index.query_point(at, 1), (Hit{3, object.id, 0})) << object.id << " at " << at.x << ", " << at.y;
        EXPECT_FALSE(index.query_point({15, 3}, 1));
        EXPECT_EQ(index.query_point({25, 58}, 1).has_value(), !std::holds_alternative<ClipGroup>(object.kind));
        EXPECT_THAT(index.query_rect({0, 0, 100, 100}), ElementsAre(Hit{3, object.id, 0}));
    }

    Node instance = object(3, Instance{1});
    instance.effects = {mirrored};
    Document document = drawing({layer(1, {instance})});
    document.symbols.push_back(Symbol{1, "", {box(1, {0, 0, 10, 10})}});
    SpatialIndex index = index_of(document);
    document.symbols.edit(0).edit().children = {box(1, {0, 0, 40, 10})};
    index.follow(document);
    EXPECT_TRUE(index.query_point({85, 5}, 1)) << "of a symbol that has grown";
}

TEST(Hits, ClicksSelectWholeObjectsOfALayer) {
    const Document document =
        drawing({layer(1, {}), layer(2, {group(3, {group(4, {box(5, {0, 0, 1, 1})})}),
                                         layer(6, {box(7, {5, 0, 6, 1}), group(8, {box(9, {8, 0, 9, 1})})})})});
    EXPECT_THAT(index_of(document).query_rect({9, 1, 0, 0}), ElementsAre(Hit{5, 3, 1}, Hit{7, 7, 1}, Hit{9, 8, 1}));
}

// Follows random edits, and must answer as an index that was made anew.
TEST(Hits, FollowsACopyThatIsMadeAnewForEachMove) {
    Document document = drawing({layer(1, {group(2, {box(3, {0, 0, 10, 10})})})});
    SpatialIndex index;
    index.follow(document);
    children(*find_node_mut(document, 2))->edit_each([](Node&) {});
    transform_selection(document, std::vector<Id>{2}, translation({100, 0}), {});
    index.follow(document);
    EXPECT_FALSE(index.query_point({5, 5}, 0));
    EXPECT_TRUE(index.query_point({105, 5}, 0));
}

TEST(Hits, FollowsEdits) {
    std::uint32_t seed = 1;
    const auto random = [&](std::size_t below) { return (seed = seed * 1664525 + 1013904223) / 65536 % below; };
    const auto random_box = [&](Id id) {
        const double x = static_cast<double>(random(100)), y = static_cast<double>(random(100));
        return box(id, {x, y, x + 10, y + 10});
    };
    Nodes many;
    for (Id id = 20; id != 1200; ++id) many.push_back(random_box(id));
    Document document = drawing(
        {layer(1, many), layer(2, {group(3, {}), clip_group(4, box(5, {0, 0, 50, 50}), {}), layer(6, {})})}, 2000);
    document.symbols.push_back(Symbol{1, "", {random_box(1)}});
    add_to_layer(document, 1, object(7, Instance{1}));
    SpatialIndex index;
    for (int step = 0; step != 300; ++step) {
        const Id id = 20 + random(1180), container = std::vector<Id>{1, 2, 3, 4, 6}[random(5)];
        switch (random(8)) {
            case 0:
                if (Node* node = find_node_mut(document, id)) node->kind = random_box(id).kind;
                break;
            case 1:
                for (auto& node : remove_nodes(document, std::vector<Id>{id}))
                    insert_node(document, container, random(1200), std::move(node));
                break;
            case 2:
                find_node_mut(document, container)->transform = translation({static_cast<double>(random(20)), 0});
                break;
            case 3: find_node_mut(document, container)->visible = random(4) != 0; break;
            case 4: document.symbols.edit(0).edit().children = {random_box(1)}; break;
            case 5: std::get<ClipGroup>(find_node_mut(document, 4)->kind).clip = random_box(5); break;
            case 6: {
                std::vector<Effect>& effects = find_node_mut(document, 3 + random(2))->effects;
                const Effect choice[] = {
                    EnvelopeEffect{.shape = rect_path({0, 0, 40, 30})}, RepeatEffect(), TransformEffect()};
                effects = {choice[random(3)]};
                effects[0].set_on(random(2) != 0);
                break;
            }
            case 7:
                transform_selection(document, std::vector<Id>{id, id + 1, 7, 3 + random(2)}, translation({5, 1}), {});
                break;
        }
        index.follow(document);
        const Rect rect{20, 20, 45, 45};
        ASSERT_EQ(index.query_rect(rect), index_of(document).query_rect(rect)) << "step " << step;
        ASSERT_EQ(index.query_point({30, 30}, 2), index_of(document).query_point({30, 30}, 2)) << "step " << step;
    }
}

}  // namespace
