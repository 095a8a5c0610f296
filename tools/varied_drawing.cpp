/*
 * Builds a drawing from a seed, object by object, on a grid of cells. Each choice of a kind comes
 * from a counter that goes round, and sizes, colours and places come from the random engine.
 * make() first adds the picture, patterns and symbols, since later objects refer to them, then
 * fills four layers through object(), which calls look() for the content and adds transform,
 * opacity, blend mode and mask. The methods share at_, the place being drawn at, and made_, which
 * counts objects and also picks the next cell, so the order of calls shapes the result.
 */
#include "varied_drawing.h"

#include <map>
#include <numbers>
#include <random>

#include "document/assets.h"
#include "pictures/encode.h"

namespace {
constexpr double cell = 48;  // each object's share of the page, in points

class Maker {
public:
    // Columns and rows stand about 16 to 9, with at least 8 columns. 900 objects give sqrt(1600) =
    // 40 columns, and make() takes ceil(22.5) = 23 rows: 920 cells, enough for one each.
    Maker(std::uint32_t objects, std::uint32_t seed)
        : random_(seed),
          all_(objects),
          columns_(std::max(8u, static_cast<std::uint32_t>(std::ceil(std::sqrt(objects * 16.0 / 9))))) {}

    DocumentState make() {
        page_ = {0, 0, columns_ * cell, std::ceil(columns_ * 9.0 / 16) * cell};
        drawing_.artboards = {{.name = "1", .rect = page_, .background = Color{1, 1, 1, 1}}};
        // Must come before any object: picture() takes the first asset, and paint() and look()
        // index two patterns and two symbols.
        add_picture();
        add_patterns_and_symbols();

        constexpr std::uint32_t layers = 4;
        for (std::uint32_t layer = 1; layer <= layers; ++layer) {
            Layer content{.children = {}, .color = color()};
            // Each layer fills up to its share of the total: 10 objects stop at 2, 5, 7 and 10. A
            // group may run past the share of its layer, and the next layer then gets fewer. The
            // product is taken in 64 bits, as a large count times 4 would overflow 32.
            while (made_ < std::uint64_t{all_} * layer / layers) {
                // Asked before object() raises made_, so the first object gets cell 0.
                at_ = next_place();
                content.children.push_back(object());
            }
            drawing_.layers.push_back(node("Layer " + std::to_string(layer), std::move(content)));
        }

        DocumentState state(drawing_);
        state.settings.edit().guides = {{GuideAxis::vertical, page_.x1 / 2}, {GuideAxis::horizontal, page_.y1 / 2}};
        state.styles.edit().push_back({.name = "Sketch", .appearance = appearance(), .effects = {}, .extra = {}});
        state.text_styles.edit().push_back(
            {.id = "title",
             .name = "Title",
             .is_paragraph = true,
             .chars = characters(),
             .paragraph = {.align = ParagraphAlign::center, .named = {}},
             .extra = {}});
        return state;
    }

private:
    // Scales a raw 32-bit draw, so the result stays just below the upper end. As a float,
    // fraction() can still round up to 1.
    double number(double from, double to) { return from + (to - from) * random_() / 0x1p32; }
    float fraction() { return static_cast<float>(number(0, 1)); }
    Point near(double reach) { return at_ + Point{number(-reach, reach), number(-reach, reach)}; }
    // Reaches 8 to 30 from at_ to each side, so it holds at_ and its sides are 16 to 60 long.
    Rect box() { return spanned(at_ - Point{number(8, 30), number(8, 30)}, at_ + Point{number(8, 30), number(8, 30)}); }

    // Choices take turns, so that each comes up as often as the others, also in a small drawing.
    std::uint32_t turn(std::string_view question, std::uint32_t choices) { return turns_[question]++ % choices; }
    template <class E>
    E each(std::uint32_t choices) {
        // Counts per enum type, wherever it is asked, and casts 0 to choices - 1; the enum needs
        // values for all of these.
        return static_cast<E>(turn(typeid(E).name(), choices));
    }

    // Nodes take their ids here, and patterns and symbols draw on the same next_id, so no id comes
    // twice.
    Node node(std::string name, NodeKind kind) {
        Node made;
        made.id = drawing_.next_id++;
        made.name = std::move(name);
        made.kind = std::move(kind);
        return made;
    }

    // ---- Paints

    Color color() { return {fraction(), fraction(), fraction(), turn("clear", 5) == 0 ? 0.5f : 1.0f}; }

    // Of twelve paints, two are gradients, one is freeform, one a pattern, and eight are solid.
    Paint paint() {
        switch (turn("paint", 12)) {
            case 3:
            case 9:
                return Gradient{
                    .kind = each<GradientKind>(2),
                    .start = near(20),
                    .end = near(40),
                    .focus = {},
                    .stops = {{0, color()}, {0.4f, color(), 0.3f}, {1, color()}},
                    .extend = each<GradientExtend>(3),
                    .transform = {}};
            case 5:
                return FreeformGradient{{{near(20), color(), 20}, {near(20), color(), 30}, {near(20), color(), 10}}};
            case 7: return PatternPaint{drawing_.patterns[turn("pattern", 2)]->id, rotation(number(0, 1))};
            default: return Solid{color()};
        }
    }

    Stroke stroke() {
        Stroke made;
        made.width = number(0.5, 5);
        made.cap = each<StrokeCap>(3);
        made.join = each<StrokeJoin>(3);
        made.align = each<StrokeAlign>(3);
        if (turn("dashes", 4) == 0) made.dashes = {6, 3, 1, 3};
        if (turn("profile", 9) == 0) made.profile = WidthProfile{{{0, 0.2}, {0.5, 1.5}, {1, 0.2}}};
        // Both ends share one counter, which rises by two per stroke. It hits 0, 7 and 14: a start
        // arrow on the first stroke, an end arrow on the fourth, a start arrow on the eighth.
        if (turn("arrows", 7) == 0) made.start_arrow = Arrowhead{each<ArrowKind>(6)};
        if (turn("arrows", 7) == 0) made.end_arrow = Arrowhead{each<ArrowKind>(6), 1.5};
        made.paint = paint();
        return made;
    }

    Appearance appearance() {
        Appearance made;
        // 0 and 4 give a fill under a stroke, 1 and 3 a fill, 2 a stroke alone, and 5 two fills,
        // the upper one multiplied.
        const std::uint32_t kind = turn("appearance", 6);
        if (kind != 2) made.items.push_back(Fill{.paint = paint()});
        if (kind % 2 == 0) made.items.push_back(stroke());
        if (kind == 5) made.items.push_back(Fill{.paint = paint(), .opacity = 0.5f, .blend = BlendMode::multiply});
        return made;
    }

    // ---- Objects

    Point next_place() const { return {(made_ % columns_ + 0.5) * cell, (made_ / columns_ + 0.5) * cell}; }

    Node object() {
        // Counts the object before its content is made, so that the members of a group take the
        // cells after its own and the total includes the group itself.
        ++made_;
        Node made = look();
        if (turn("turned", 3) == 0) {
            const Transform turned = rotation(number(-1, 1)) * scaling(number(0.7, 1.2), number(0.7, 1.2));
            // Turns and scales about at_ instead of the page's origin, which would throw the
            // object far off. After a group, at_ is the place of its last member.
            made.transform = translation(at_) * turned * translation(-at_);
        }
        if (turn("opacity", 8) == 0) made.opacity = fraction();
        if (turn("blend", 10) == 0) made.blend = each<BlendMode>(16);
        // Comes with the fortieth object, so smaller drawings have no mask. The mask's ellipse is
        // made by node() directly and does not count as an object.
        if (turn("mask", 40) == 39) {
            Appearance white{{Fill{.paint = Solid{{1, 1, 1, 1}}}}};
            made.mask = OpacityMask{node("Mask", ShapeObject{EllipseShape{box(), {}}, white}), turn("invert", 2) == 1};
        }
        return made;
    }

    Node look() {
        // Of 25 turns, two are groups, one a clip group, two texts, one a picture, one a symbol,
        // eight shapes and ten paths. Where nesting_ is 2 or more, the turns for groups fall
        // through to the default and become paths, which ends the recursion.
        const std::uint32_t kind = turn("object", 25);
        if (nesting_ < 2 && (kind == 8 || kind == 18)) return group();
        if (nesting_ < 2 && kind == 15) return clip_group();
        switch (kind) {
            case 2:
            case 12: return node("Text", text());
            case 5: return node("Picture", picture());
            case 20: {
                Node made = node("Symbol", Instance{drawing_.symbols[turn("symbol", 2)]->id});
                made.transform = translation(at_);
                return made;
            }
            case 1:
            case 4:
            case 7:
            case 10:
            case 13:
            case 16:
            case 19:
            case 22: return node("Shape", ShapeObject{shape(), appearance()});
            default: return node("Path", PathObject{path(), each<FillRule>(2), appearance()});
        }
    }

    // Makes two to five members, or fewer once the total is reached, which keeps the count exact.
    // With apart, each member moves on to a cell of its own; otherwise they pile up at at_, where
    // the clip can cut them. Groups can lie in groups, but the members of an inner one see
    // nesting_ at 2 and stay single.
    Nodes some_objects(bool apart) {
        ++nesting_;
        Nodes objects;
        for (std::uint32_t count = 2 + turn("members", 4); count != 0 && made_ != all_; --count) {
            if (apart) at_ = next_place();
            objects.push_back(object());
        }
        --nesting_;
        return objects;
    }

    Node group() {
        return node("Group", Group{some_objects(true), turn("knockout", 5) == 4, turn("isolated", 3) == 2});
    }

    Node clip_group() {
        const Node clip = node("Clip", PathObject{blob(at_, 40), FillRule::non_zero, {}});
        ++nesting_;  // nothing but single objects within
        Nodes objects = some_objects(false);
        --nesting_;
        return node("Clip group", ClipGroup{clip, std::move(objects)});
    }

    // A closed, smooth outline around the center, with corners at 0.6 to 1.2 of the radius: 14.4
    // to 28.8 for 24.
    Path blob(Point center, double radius) {
        constexpr int corners = 7;
        Path made;
        Point before, first_control;
        for (int i = 0; i <= corners; ++i) {
            const double angle = i * 2 * std::numbers::pi / corners, far = radius * number(0.6, 1.2);
            // The eighth point repeats the first one exactly; a new random distance would leave a
            // gap for close_path to bridge with a straight line.
            const Point corner =
                i == corners ? made[0].points[0] : center + far * Point{std::cos(angle), std::sin(angle)};
            // Lies at a right angle to the spoke. The controls before and after a corner are on
            // this one line, so the curve has no kink there.
            const Point along = 0.25 * radius * Point{-std::sin(angle), std::cos(angle)};
            made.push_back(i == 0 ? move_to(corner) : cubic_to(before, corner - along, corner));
            before = corner + along;
        }
        made.push_back(close_path());
        return made;
    }

    Path path() {
        switch (turn("path", 4)) {
            case 0: {  // a ring
                // The outer corners are at least 15.6 away and the inner ones at most 14.4. Both
                // outlines turn the same way, so non_zero fills the middle too.
                Path made = blob(at_, 26);
                for (const PathElement& element : blob(at_, 12)) made.push_back(element);
                return made;
            }
            case 1: return {move_to(near(30)), quad_to(near(30), near(30)), cubic_to(near(30), near(30), near(30))};
            case 2: return {move_to(near(25)), line_to(near(25)), line_to(near(25)), line_to(near(25)), close_path()};
            default: return blob(at_, 24);
        }
    }

    LiveShape shape() {
        // Made for each shape, though rectangles alone use it. They are turns 7, 8 and 9, three in
        // a row, and so get all three kinds.
        const Corner corner{number(0, 8), each<CornerKind>(3)};
        switch (turn("shape", 10)) {
            case 0: return EllipseShape{box(), {}};
            case 1: return EllipseShape{box(), {{0.5, 4}}};
            case 2: return PolygonShape{at_, number(10, 25), 3 + turn("sides", 6), fraction(), number(0, 4)};
            case 3: return StarShape{at_, 24, number(8, 16), 5 + turn("points", 4), fraction()};
            case 4: return LineShape{near(25), near(25)};
            case 5: return ArcShape{near(25), near(25), turn("concave", 2) == 1, turn("closed", 3) == 2};
            case 6: return SpiralShape{at_, 24, 0.8, 12, turn("clockwise", 2) == 1};
            default: return RectShape{box(), {corner, corner, corner, corner}};
        }
    }

    // ---- Text and pictures

    CharStyle characters() {
        constexpr const char* families[] = {"Inter", "Liberation Serif", "Liberation Sans", "Liberation Mono"};
        constexpr const char* faces[] = {"Regular", "Bold", "Italic"};
        CharStyle made;
        // Four families and three faces have no common divisor, so twelve styles bring each pair
        // once.
        made.family = families[turn("family", 4)];
        made.face = faces[turn("face", 3)];
        made.size = number(7, 18);
        // The rarer features wait for the last turn of their round, so the first texts are plain.
        made.tracking = turn("tracking", 5) == 4 ? 50 : 0;
        made.caps = each<CapsStyle>(3);
        made.position = turn("position", 6) == 5 ? each<BaselinePosition>(3) : BaselinePosition::normal;
        made.underline = turn("underline", 7) == 6;
        made.strikethrough = turn("strikethrough", 9) == 8;
        if (turn("text fill", 3) == 2) made.fill = paint();
        return made;
    }

    TextObject text() {
        constexpr const char* words[] = {"Crème brûlée", "Quick brown fox", "Ελληνικά", "fi ffl", "Кириллица", "1984"};
        const auto frame = [&]() -> TextFrame {
            switch (turn("frame", 5)) {
                // A square of 60 around at_, in one or two columns.
                case 0: return AreaFrame{grown({at_.x, at_.y, at_.x, at_.y}, 30), 1 + turn("columns", 2), 6};
                case 1: return ShapeFrame{blob(at_, 35)};
                case 2: return OnPathFrame{blob(at_, 25), fraction(), turn("flip", 2) == 1};
                default: return PointFrame{at_ - Point{20, 0}};
            }
        };
        TextObject made{.frame = frame(), .paragraphs = {}, .vertical = turn("vertical", 12) == 11, .appearance = {}};
        made.appearance.items.push_back(Fill{.paint = Solid{color()}});
        for (std::uint32_t left = 1 + turn("paragraphs", 2); left != 0; --left) {
            ParagraphStyle style;
            style.align = each<ParagraphAlign>(4);
            // Each paragraph takes two words from a round of six, so neighbours in the list come
            // together; each has its own style, and the style changes within a line.
            made.paragraphs.push_back(
                {std::move(style), {{words[turn("words", 6)], characters()}, {words[turn("words", 6)], characters()}}});
        }
        return made;
    }

    ImageObject picture() {
        // The only asset that make() adds. Linked pictures, every third one, name a file but keep
        // this key as well.
        const std::string& key = drawing_.assets->begin()->first;
        ImageSource source = EmbeddedSource{key};
        if (turn("linked", 3) == 2) source = LinkedSource{"photo.png", key};
        return {std::move(source), box(), picture_size, picture_size};
    }

    static constexpr std::uint32_t picture_size = 96;

    void add_picture() {
        DecodedImage image{picture_size, picture_size, {}};
        // Red grows to the right, green downwards, and blue is a pattern of both. With x and y at
        // most 95, x ^ y stays below 128, so its double fits into a byte.
        for (std::uint32_t y = 0; y != picture_size; ++y)
            for (std::uint32_t x = 0; x != picture_size; ++x)
                for (const std::uint32_t value : {x * 2, y * 2, (x ^ y) * 2, 255u})
                    image.rgba.push_back(static_cast<std::uint8_t>(value));
        add_asset(drawing_, "image/png", *encode_png(image));
    }

    void add_patterns_and_symbols() {
        for (const char* name : {"Dots", "Rings"}) {
            // Solid, as paint() might ask for a pattern before there are two.
            Fill fill{.paint = Solid{color()}};
            // The dot leaves 2 free on each side of the tile of 10, so dots lie 4 apart.
            Nodes dots = {node("Dot", ShapeObject{EllipseShape{{2, 2, 8, 8}, {}}, {{fill}}})};
            drawing_.patterns.push_back(PatternDef{drawing_.next_id++, name, {0, 0, 10, 10}, std::move(dots)});
        }
        // Both symbols are made around the origin. They come after the patterns, since
        // appearance() may use one.
        at_ = {};
        for (const char* name : {"Badge", "Flower"}) {
            Nodes parts = {node("Back", PathObject{blob(at_, 22), FillRule::non_zero, appearance()}),
                           node("Star", ShapeObject{StarShape{at_, 12, 6, 5, 0}, appearance()})};
            drawing_.symbols.push_back(Symbol{drawing_.next_id++, name, std::move(parts)});
        }
    }

    std::mt19937 random_;
    // Keyed by views, so a question must be a literal or another string that outlives the map.
    std::map<std::string_view, std::uint32_t> turns_;
    const std::uint32_t all_, columns_;
    // Groups and their members count; layers, clips, masks and the parts of symbols do not.
    std::uint32_t made_ = 0;
    int nesting_ = 0;
    Document drawing_;
    Rect page_;
    Point at_;  // the middle of the next object
};
}  // namespace

DocumentState varied_drawing(std::uint32_t objects, std::uint32_t seed) { return Maker(objects, seed).make(); }
