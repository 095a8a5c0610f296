#include "document/history.h"

#include <gmock/gmock.h>

#include <limits>

#include "document/assets.h"
#include "document/changes.h"
#include "document/drawing_testing.h"
#include "document/tree.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

Time at(std::chrono::milliseconds since) { return Time(since); }

DocumentState renamed(const History& history, std::string name) {
    DocumentState state = history.state();
    find_node_mut(state.drawing, 2)->name = std::move(name);
    return state;
}
std::string name_in(const History& history) { return find_node(history.state().drawing, 2)->node->name; }

History start() { return History(DocumentState(drawing({layer(1, {box(2, {0, 0, 10, 10}), box(3, {})})}))); }

TEST(History, UndoAndRedoBringBackStatesAndSelections) {
    History history = start();
    history.select({3});
    EXPECT_TRUE(history.commit("Name", renamed(history, "a"), {2}, at(0s)));
    history.select({2, 3});
    EXPECT_TRUE(history.undo(at(0s)));
    EXPECT_EQ(name_in(history), "");
    EXPECT_THAT(history.selection, ElementsAre(3));
    EXPECT_FALSE(history.undo(at(0s)));
    EXPECT_TRUE(history.redo(at(0s)));
    EXPECT_EQ(name_in(history), "a");
    EXPECT_THAT(history.selection, ElementsAre(2));
    EXPECT_FALSE(history.redo(at(0s)));
}

TEST(History, TheActiveLayerStaysTheSameWhereverItMoves) {
    History history{DocumentState(drawing({layer(1, {}), layer(2, {}), layer(3, {})}))};
    EXPECT_EQ(history.active_layer, 3);
    history.active_layer = 1;
    DocumentState edited = history.state();
    edited.drawing.layers = {layer(3, {}), layer(2, {}), layer(1, {})};
    history.commit("Arrange", edited, {}, at(0s));
    history.undo(at(0s));
    EXPECT_EQ(history.active_layer, 1);
    edited.drawing.layers = {layer(3, {}), layer(2, {})};
    history.commit("Delete", edited, {}, at(0s));
    EXPECT_EQ(history.active_layer, 2);
}

TEST(History, AnEqualStateIsNoStep) {
    History history = start();
    EXPECT_FALSE(history.commit("Nothing", history.state(), {}, at(0s)));
    EXPECT_EQ(history.view_revision, 1);
    EXPECT_FALSE(history.commit("Nothing", renamed(history, ""), {3}, at(0s)));
    EXPECT_EQ(history.view_revision, 2);
    EXPECT_EQ(history.content_revision, 1);
    EXPECT_EQ(history.steps.size(), 1);
}

TEST(History, AStateWithAnUndefinedNumberNeverEqualsItsCopy) {
    History history = start();
    DocumentState state = history.state();
    find_node_mut(state.drawing, 3)->opacity = std::numeric_limits<float>::quiet_NaN();
    history.commit("Opacity", state, {}, at(0s));
    EXPECT_TRUE(history.commit("Nothing", history.state(), {}, at(0s)));
}

TEST(History, QuickEditsOfOneKindMerge) {
    const struct {
        const char* name;
        int key;
        std::chrono::milliseconds after;
        std::size_t steps;
    } cases[] = {
        {"soon after", 1, 599ms, 2},
        {"too late", 1, 600ms, 3},
        {"of another kind", 2, 100ms, 3},
        {"a clock that ran back", 1, -100ms, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        History history = start();
        history.commit_merging(1, "Move", renamed(history, "a"), at(1s));
        history.commit_merging(c.key, "Move", renamed(history, "b"), at(1s + c.after));
        EXPECT_EQ(history.steps.size(), c.steps);
        EXPECT_EQ(name_in(history), "b");
    }
    History history = start();
    history.commit_merging(1, "Move", renamed(history, "a"), at(1s));
    history.commit_merging(1, "Move", renamed(history, "b"), at(1s));
    history.undo(at(1s));
    EXPECT_EQ(name_in(history), "");
    history.redo(at(1s));
    history.commit_merging(1, "Move", renamed(history, "c"), at(1s));
    EXPECT_EQ(history.steps.size(), 3) << "after an undo nothing merges";
}

TEST(History, ANewEditEndsWhatCouldBeRedone) {
    History history = start();
    for (const char* name : {"a", "b", "c"}) history.commit("Name", renamed(history, name), {}, at(0s));
    history.saved_step = 3;
    history.undo(at(0s));
    history.undo(at(0s));
    history.commit("Name", renamed(history, "d"), {}, at(0s));
    EXPECT_EQ(history.steps.size(), 3);
    EXPECT_FALSE(history.saved_step);
}

TEST(History, OldStepsAreDroppedBeyondTheBudget) {
    History history = start();
    history.budget = 0;
    for (const char* name : {"a", "b", "c"}) history.commit("Name", renamed(history, name), {}, at(0s));
    EXPECT_EQ(history.steps.size(), 1);
    EXPECT_EQ(name_in(history), "c");
}

TEST(History, PicturesThatNothingShowsGoWithTheNextCommit) {
    Document document = drawing({layer(1, {box(2, {})})});
    const auto picture = [&](Id id, std::string data) {
        ImageObject image;
        image.source = EmbeddedSource{add_asset(document, "image/png", data)};
        return object(id, image);
    };
    const Node in_layer = picture(3, "a"), in_mask = picture(4, "b"), in_symbol = picture(5, "c"),
               gone = picture(6, "d");
    add_to_layer(document, 0, in_layer);
    find_node_mut(document, 2)->mask = OpacityMask{in_mask};
    document.symbols.push_back(Symbol{1, "", {in_symbol}});

    History history{DocumentState(document)};
    history.commit("Name", renamed(history, "a"), {}, at(0s));
    EXPECT_EQ(history.state().drawing.assets->size(), 3);
    DocumentState without = history.state();
    remove_nodes(without.drawing, std::vector<Id>{3});
    history.commit("Delete", without, {}, at(0s));
    EXPECT_EQ(history.state().drawing.assets->size(), 2);
    history.undo(at(0s));
    EXPECT_EQ(history.state().drawing.assets->size(), 3);
}

TEST(History, NothingIsNestedTooDeepToBeDrawn) {
    const auto nested = [](int groups, Id id) {
        Node node = box(id, {});
        while (groups--) node = group(++id, {node});
        return node;
    };
    const auto with_effects = [](Node node, std::size_t count) {
        node.effects.resize(count);
        return node;
    };
    const struct {
        const char* name;
        Node before, after;
        bool refused;
    } cases[] = {
        {"63 levels", box(2, {}), nested(62, 2), false},
        {"64 levels", box(2, {}), nested(63, 2), true},
        {"already deeper", nested(70, 2), nested(70, 3), false},
        {"deeper still", nested(70, 2), nested(71, 2), true},
        {"effects add two levels each", nested(58, 2), with_effects(nested(58, 2), 3), true},
        {"two effects fit", nested(58, 2), with_effects(nested(58, 2), 2), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        History history{DocumentState(drawing({layer(1, {c.before})}))};
        EXPECT_EQ(history.commit("Group", DocumentState(drawing({layer(1, {c.after})})), {7}, at(0s)), !c.refused);
        EXPECT_EQ(history.selection.empty(), c.refused);
    }
}

// What an edit copies is what it costs, however large the drawing is.
TEST(Changes, OneEditAmongManyCopiesOneObjectAndWhatHoldsIt) {
    Nodes many, more;
    for (Id id = 10; id != 20010; ++id) many.push_back(box(id, {})), more.push_back(box(id + 50000, {}));
    History history{DocumentState(drawing({layer(1, {group(2, many)}), layer(3, more)}))};
    DocumentState edited = history.state();
    find_node_mut(edited.drawing, 15000)->name = "changed";
    std::vector<Id> copied;
    for (const Node* node : differences(history.state().drawing, edited.drawing).after) copied.push_back(node->id);
    EXPECT_THAT(copied, ElementsAre(1, 2, 15000));
    history.commit("Name", edited, {}, at(0s));
    EXPECT_LT(history.steps.back().size, 50'000);
}

}  // namespace
