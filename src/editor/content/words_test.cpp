// What eyes miss on the sheet of `workbench pictures`: words that leave their page, or each other no room.
#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/text/text_layout.h"
#include "editor/content/tasks.h"
#include "editor/content/templates/templates.h"
#include "state/preferences.h"

namespace {

void expect_room_for_words(const DocumentState& drawn) {
    const double safe = drawn.settings->safe;
    const Rect page = grown(drawn.drawing.artboards.front().rect, -safe);
    struct Words {
        std::string text;
        Rect box;
    };
    std::vector<Words> all;
    walk_nodes(drawn.drawing.layers, {}, [&](const Node& node, const Transform&) {
        const auto* text = std::get_if<TextObject>(&node.kind);
        if (!text) return;
        EXPECT_FALSE(text_outline_paths(*text)->overflowed) << "“" << node.name << "” is cut";
        const Rect box = *node_world_bounds(drawn.drawing, node.id, Extent::geometric);
        EXPECT_TRUE(contains(page, {box.x0, box.y0}) && contains(page, {box.x1, box.y1}))
            << "“" << node.name << "” leaves the page: " << box.x0 - page.x0 << " " << box.y0 - page.y0 << " "
            << page.x1 - box.x1 << " " << page.y1 - box.y1;
        for (const Words& other : all)
            EXPECT_FALSE(overlap(box, other.box)) << "“" << node.name << "” touches “" << other.text << "”";
        all.push_back({node.name, box});
    });
}

TEST(Content, HasRoomForItsWordsInEveryLanguage) {
    for (std::size_t i = 0; i < names(Language()).size(); ++i) {
        set_language(static_cast<Language>(i));
        SCOPED_TRACE(names(Language())[i]);
        for (const Template& shown : templates()) {
            SCOPED_TRACE(shown.id);
            expect_room_for_words(draw_template(shown));
        }
        for (const Task& task : tasks()) {
            SCOPED_TRACE(task.id);
            expect_room_for_words(draw_task(task));
        }
    }
    set_language(Language::en);
}

// Else a white line shows where the paper is not cut quite at the edge.
TEST(Content, GoesOnToWhereThePaperIsCut) {
    const auto card = std::ranges::find(templates(), std::string_view("card-band"), &Template::id);
    const DocumentState drawn = draw_template(*card);
    const Rect page = drawn.drawing.artboards.front().rect;
    const Rect band = *node_world_bounds(drawn.drawing, 2, Extent::geometric);
    EXPECT_NEAR(band.x0, -3 * mm, 1e-9);
    EXPECT_NEAR(band.y0, -3 * mm, 1e-9);
    EXPECT_NEAR(band.x1, page.x1 + 3 * mm, 1e-9);
    EXPECT_NEAR(band.y1, page.y1 / 2, 1e-9);
}

}  // namespace
