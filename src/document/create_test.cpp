#include "document/create.h"

#include <gmock/gmock.h>

#include "document/assets.h"
#include "document/drawing_testing.h"

namespace {

TEST(Create, ObjectsAlwaysFindALayer) {
    Document document;
    document.next_id = 5;
    EXPECT_EQ(add_to_layer(document, 3, box(2, {})), 2);
    EXPECT_EQ(document.layers[0]->id, 5);
    EXPECT_EQ(document.next_id, 6);
    document = drawing({layer(1, {}), layer(2, {}), box(3, {})});
    add_to_layer(document, 1, box(4, {}));
    add_to_layer(document, 7, box(5, {}));  // the last one is no layer
    EXPECT_EQ(children(*document.layers[1])->size(), 1);
    EXPECT_EQ(document.layers.size(), 3);
}

TEST(Create, ADrawingHoldsSoManySwatches) {
    DocumentState state;
    const DocumentState before = state;
    state.swatches.edit().resize(9998);
    add_swatch_group(state, "Reds", std::vector<Color>(5));
    EXPECT_EQ(state.swatches->size(), 10000);
    EXPECT_EQ(state.swatches->back().group, "Reds");
    add_swatch_group(state, "More", std::vector<Color>(5));
    EXPECT_EQ(state.swatches->size(), 10000);
    EXPECT_EQ(before.swatches->size(), 7);
}

TEST(Create, EqualPicturesAreKeptOnce) {
    Document document;
    const std::string key = add_asset(document, "image/png", std::string("data"));
    EXPECT_EQ(add_asset(document, "image/jpeg", std::string("data")), key);
    EXPECT_EQ(document.assets->at(key)->mime, "image/png");
    EXPECT_EQ(key.size(), 32);
}

TEST(Create, AnObjectAloneShowsAllOfItself) {
    Node node = box(2, {0, 0, 1, 1});
    node.visible = false;
    node.opacity = 0;
    node.name = "kept";
    node.effects.emplace_back();
    const Document document = document_for_node(drawing({}), node);
    const Node& alone = *children(*document.layers[0])->front();
    EXPECT_TRUE(alone.visible);
    EXPECT_EQ(alone.opacity, 1);
    EXPECT_EQ(alone.name, "kept");
    EXPECT_TRUE(alone.effects.empty());
}

}  // namespace
