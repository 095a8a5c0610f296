#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "document/state.h"

namespace {

template <class T>
std::string again(std::string_view text, const json::Form& form = json::compact) {
    const auto value = json::read<T>(text, form);
    return value ? json::write(*value, form) : value.error().message;
}

struct Case {
    std::string_view text, result;
};

TEST(Records, PaintsAndStrokes) {
    const Case paints[] = {
        {R"({"color":[2,-1,0.5,1e39],"type":"solid","note":1})", R"({"type":"solid","color":[1.0,0.0,0.5,0.0]})"},
        {R"(["gradient","radial",[50,50],[100,50],[60,50],[[0,[1,1,1,1]],[1,[0,0,0,1],0.3]],"pad",[1,0,0,1,0,5]])",
         R"({"type":"gradient","kind":"radial","start":[50.0,50.0],"end":[100.0,50.0],"focus":[60.0,50.0],)"
         R"("stops":[{"offset":0.0,"color":[1.0,1.0,1.0,1.0]},{"offset":1.0,"color":[0.0,0.0,0.0,1.0],)"
         R"("midpoint":0.3}],"extend":"pad","transform":[1.0,0.0,0.0,1.0,0.0,5.0]})"},
        {R"({"type":"gradient","kind":"linear","start":[0,0],"end":[1,0],"stops":[],"transform":[1,0,-0.0,1,0,0]})",
         R"({"type":"gradient","kind":"linear","start":[0.0,0.0],"end":[1.0,0.0],"stops":[],"extend":"pad"})"},
        {R"({"type":"freeform","points":[{"position":[1,2],"color":[0,0,1,1]}]})",
         R"({"type":"freeform","points":[{"position":[1.0,2.0],"color":[0.0,0.0,1.0,1.0],"spread":0.5}]})"},
        {R"({"type":"pattern","pattern":7})", R"({"type":"pattern","pattern":7})"},
        {R"({"type":"gradient","kind":"linear","start":[0,0],"end":[1,0]})", "missing field `stops`"},
        {R"(["gradient","linear",[0,0],[1,0]])", "invalid length 3, expected struct Gradient with 7 elements"},
    };
    for (const auto& [text, result] : paints) EXPECT_EQ(again<Paint>(text), result) << text;

    const Case items[] = {
        {R"(["stroke",{"type":0,"color":[0,0,0,1]},2])",
         R"({"item":"stroke","paint":{"type":"solid","color":[0.0,0.0,0.0,1.0]},"width":2.0,"cap":"butt",)"
         R"("join":"miter","miter_limit":10.0,"align":"center"})"},
        {R"({"item":"stroke","paint":["solid",[0,0,0,1]],"width":1,"opacity":0.3,"blend":"color-dodge",)"
         R"("visible":false,"dashes":[4,2],"dash_offset":1,"profile":[[[0,1],[1,0]]],"start_arrow":["circle"],)"
         R"("end_arrow":null})",
         R"({"item":"stroke","paint":{"type":"solid","color":[0.0,0.0,0.0,1.0]},"width":1.0,"opacity":0.3,)"
         R"("blend":"color-dodge","visible":false,"cap":"butt","join":"miter","miter_limit":10.0,)"
         R"("dashes":[4.0,2.0],"dash_offset":1.0,"align":"center","profile":{"points":[[0.0,1.0],[1.0,0.0]]},)"
         R"("start_arrow":{"kind":"circle","scale":1.0}})"},
        {R"({"item":"stroke","paint":["solid",[0,0,0,1]]})", "missing field `width`"},
        {R"(["stroke",["solid",[0,0,0,1]]])", "invalid length 1, expected struct Stroke with 14 elements"},
    };
    for (const auto& [text, result] : items) EXPECT_EQ(again<PaintItem>(text), result) << text;
}

TEST(Records, Objects) {
    const Case nodes[] = {
        {R"({"id":7,"kind":{"type":"group","children":[]}})", R"({"id":7,"kind":{"type":"group","children":[]}})"},
        {R"({"id":1,"zeta":1,"visible":true,"transform":[1,0,0,1,0.5,0],"opacity":0.5,"mask":null,"locked":true,)"
         R"("kind":{"children":[],"type":"group","x":1},"alpha":{"b":1,"a":2}})",
         R"({"id":1,"locked":true,"transform":[1.0,0.0,0.0,1.0,0.5,0.0],"opacity":0.5,)"
         R"("kind":{"type":"group","children":[]},"alpha":{"b":1,"a":2},"zeta":1})"},
        {R"({"id":1,"mask":{"node":{"id":2,"kind":["instance",3]}},"kind":["layer",[],[0,0,0,1],true]})",
         R"({"id":1,"mask":{"node":{"id":2,"kind":{"type":"instance","symbol":3}},"clip":true},)"
         R"("kind":{"type":"layer","children":[],"color":[0.0,0.0,0.0,1.0],"template":true}})"},
        // Numbers may name kinds, but not in the outermost object.
        {R"({"id":1,"kind":["clip",{"id":2,"kind":{"type":7,"symbol":1}},[]]})",
         R"({"id":1,"kind":{"type":"clip","clip":{"id":2,"kind":{"type":"instance","symbol":1}},"children":[]}})"},
        {R"({"id":1,"kind":{"type":1}})", "invalid type: integer `1`, expected variant identifier"},
        {R"({"id":1,"kind":["group",[{"id":2,"kind":{"type":9}}]]})",
         "invalid value: integer `9`, expected variant index 0 <= i < 8"},
        {R"({"id":1,"type":"group","children":[]})", "missing field `kind`"},
        {R"({"id":1,"kind":"group"})", "invalid type: string \"group\", expected internally tagged enum NodeKind"},
        {R"([1])", "invalid type: sequence, expected struct Node"},
        {R"({"id":1,"kind":{"shape":"rect","rect":[0,0,100,50],"type":"shape",)"
         R"("corners":[[10],[10,"chamfer"],{"radius":5},{"kind":"inverted-round","radius":2}]}})",
         R"({"id":1,"kind":{"type":"shape","shape":"rect","rect":[0.0,0.0,100.0,50.0],"corners":[)"
         R"({"radius":10.0,"kind":"round"},{"radius":10.0,"kind":"chamfer"},{"radius":5.0,"kind":"round"},)"
         R"({"radius":2.0,"kind":"inverted-round"}],"appearance":{"items":[]}}})"},
        {R"({"id":1,"kind":{"type":"shape","shape":"star","center":[0,0],"inner":1}})", "missing field `outer`"},
        {R"({"id":1,"kind":{"type":"path","path":"M0,0 H5Z"}})",
         R"({"id":1,"kind":{"type":"path","path":"M0,0 L5,0 Z","fill_rule":"non-zero","appearance":{"items":[]}}})"},
        {R"({"id":1,"kind":{"type":"image","rect":[0,0,4,3],"pixel_width":8,"pixel_height":6,"source":"linked",)"
         R"("path":"a.png","cached":"k"}})",
         R"({"id":1,"kind":{"type":"image","source":"linked","path":"a.png","cached":"k","rect":[0.0,0.0,4.0,3.0],)"
         R"("pixel_width":8,"pixel_height":6}})"},
        {R"({"id":1,"kind":{"type":"text","frame":"area","rect":[0,0,9,9],"vertical":true,"paragraphs":[)"
         R"([{"align":"right"},[["a",{"family":"Inter","size":12,"ligatures":false}]]]]}})",
         R"({"id":1,"kind":{"type":"text","frame":"area","rect":[0.0,0.0,9.0,9.0],"columns":1,"gutter":0.0,)"
         R"("paragraphs":[{"style":{"align":"right","indent_left":0.0,"indent_right":0.0,"indent_first":0.0,)"
         R"("space_before":0.0,"space_after":0.0},"runs":[{"text":"a","style":{"family":"Inter","size":12.0,)"
         R"("tracking":0.0,"baseline_shift":0.0,"caps":"normal","position":"normal","ligatures":false}}]}],)"
         R"("vertical":true,"appearance":{"items":[]}}})"},
        {R"({"id":1,"kind":{"type":"text"}})", "missing field `paragraphs`"},
    };
    for (const auto& [text, result] : nodes) EXPECT_EQ(again<Node>(text), result) << text;
}

TEST(Records, DrawingsAndWhatBelongsToThem) {
    EXPECT_EQ(
        again<Document>(R"({"next_id":9,"zeta":1,"alpha":2,"version":1,"layers":[],"artboards":[["A",[0,0,1,1]]],
                               "symbols":[[1,"S",[]]],"patterns":[],"assets":{"k":["image/png","YWJj"]}})",
                        json::native),
        R"({"version":1,"artboards":[{"name":"A","rect":[0.0,0.0,1.0,1.0]}],"layers":[],)"
        R"("symbols":[{"id":1,"name":"S","children":[]}],"assets":{"k":{"mime":"image/png","data":"YWJj"}},)"
        R"("next_id":9,"alpha":2,"zeta":1})");
    EXPECT_EQ(again<Document>(R"({"version":1,"artboards":[],"layers":[[]],"next_id":1})"),
              "invalid type: sequence, expected struct Node");
    EXPECT_EQ(again<DocumentSettings>(
                  R"({"future":1,"units":{"inches":null},"guides":[["vertical",4],["vertical",-1e9]],"bleed":-0.0})"),
              R"({"units":"inches","grid":72.0,"subdivisions":8,"guides":[{"axis":"vertical","at":4.0}],)"
              R"("guides_locked":false,"future":1})");
    EXPECT_EQ(again<Swatch>(R"({"z":1,"a":2,"name":"","color":[0,0,0,1]})"),
              R"({"name":"","color":[0.0,0.0,0.0,1.0],"global":false,"z":1,"a":2})");
    EXPECT_EQ(again<GraphicStyle>(R"({"appearance":{},"name":"s","effects":[7,{"kind":"new"}],"made_for":[0,1,2,3]})"),
              R"({"name":"s","appearance":{"items":[]},"effects":[7,{"kind":"new"}],"made_for":[0.0,1.0,2.0,3.0]})");
    EXPECT_EQ(
        again<TextStyle>(R"({"id":"a","name":"b","paragraph":1})"), "invalid type: integer `1`, expected a boolean");
}

// The history adds a step only when something differs.
TEST(Records, EqualityIsExact) {
    const auto path = [](PathElement element) {
        Node node;
        node.kind = PathObject{{move_to({0, 0}), element}, {}, {}};
        return Nodes{node};
    };
    PathElement closing = close_path();
    closing.points[0] = {5, 5};
    EXPECT_EQ(path(line_to({0, 1})), path(line_to({-0.0, 1})));
    EXPECT_EQ(path(close_path()), path(closing));
    EXPECT_NE(path(line_to({0, 1})), path(line_to({0, 2})));
    const Nodes broken = path(line_to({NAN, 0})), copy = broken;
    EXPECT_NE(broken, copy);

    const Fill red{.paint = Solid{{1, 0, 0, 1}}}, black{.paint = Solid{}};
    EXPECT_EQ((Appearance{{red, black}}), (Appearance{{red, black}}));
    EXPECT_NE((Appearance{{red, black}}), (Appearance{{black, red}}));

    const auto picture = [](std::string mime) {
        Document drawing;
        drawing.assets.edit()["k"] = Asset{std::move(mime), std::string("bytes")};
        return drawing;
    };
    EXPECT_EQ(picture("image/png"), picture("image/png"));
    EXPECT_NE(picture("image/png"), picture("image/jpeg"));

    Swatch first, second;
    first.extra = {{{"a", 1}, {"b", 2}}};
    second.extra = {{{"b", 2}, {"a", 1}}};
    EXPECT_EQ(first, second);
    second.extra.set("b", 2.0);
    EXPECT_NE(first, second);
}

// Sorted members put each kind behind its children: looking ahead must not take the square of the depth.
TEST(Records, DeepAndBackwardsDrawingsReadQuickly) {
    const auto nested = [](int groups) {
        std::string text = R"({"id":1,"kind":{"children":[],"type":"group"}})";
        for (int i = 1; i != groups; ++i) text = R"({"id":1,"kind":{"children":[)" + text + R"(],"type":"group"}})";
        return text;
    };
    std::string wide = nested(300);
    for (int i = 0; i != 500; ++i) wide += "," + nested(300);
    const std::string text = R"({"id":1,"kind":{"children":[)" + wide + R"(],"type":"group"}})";
    EXPECT_TRUE(json::read<Node>(text, json::drawing));
    EXPECT_TRUE(json::read<Node>(nested(333), json::drawing));
    EXPECT_EQ(again<Node>(nested(334), json::drawing), "recursion limit exceeded");
}

// Whatever happens to a file, reading it ends with a drawing that is saved and opens again, or with a failure.
TEST(Records, DamagedTextsNeverBreakTheReader) {
    const std::string_view sound[] = {
        R"({"id":1,"name":"a\u00e9\n","transform":[1,0,0,1,0.5,0],"mask":{"node":{"id":2,"kind":["instance",3]}},"kind":
{"type":"group","children":[{"id":3,"kind":{"shape":"rect","type":"shape","rect":[0,0,100,50],"corners":[[10],[10,
"chamfer"],{"radius":5},[2]],"appearance":{"items":[{"item":"stroke","paint":{"type":"gradient","kind":"radial","start":
[0,0],"end":[1,0],"stops":[[0,[1,0,0,1]]]},"width":2,"dashes":[1,2]}]}}}]},"zz":{"a":[1,-2,3e5,null,true]}})",
        R"({"id":1,"kind":{"type":"text","frame":"area","rect":[10,20,1,1],"paragraphs":[[{},[["a",{"family":"Inter",
"size":12,"caps":{"normal":null}}]]]]}})",
        R"({"id":1,"kind":{"type":"path","path":"M0,0 L100,0.25 C1,1 2,2 3e-3,4 a5,5 1 0 1 5,5Z","fill_rule":"even-odd"}})",
    };
    const std::string_view pieces[] = {
        "\"",   "{",  "}",           "[",  "]", ",", ":",   "null", "1e400", "-", "\\u",
        "\xff", "{}", "\"type\":1,", "[]", "0", " ", "1.5", "Z",    "A",     "\\"};
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) { return random() % limit; };
    int readable = 0;
    for (int run = 0; run != 100'000; ++run) {
        std::string text(sound[below(std::size(sound))]);
        for (std::size_t changes = 1 + below(4); changes; --changes) {
            const std::size_t at = below(text.size());
            switch (below(4)) {
                case 0: text.erase(at, below(12)); break;
                case 1: text.insert(at, pieces[below(std::size(pieces))]); break;
                case 2: text[at] = static_cast<char>(random()); break;
                case 3: text.insert(at, text.substr(below(text.size()), below(40))); break;
            }
            if (text.empty()) text = "{}";
        }
        for (const json::Form& form : {json::compact, json::native}) {
            const auto node = json::read<Node>(text, form);
            if (!node) {
                ASSERT_FALSE(node.error().message.empty()) << text;
                continue;
            }
            ++readable;
            ASSERT_TRUE(json::parse(text, form)) << text;
            const std::string written = json::write(*node, form);
            ASSERT_EQ(again<Node>(written, form), written) << text;
        }
    }
    EXPECT_GT(readable, 1000);
}

}  // namespace
