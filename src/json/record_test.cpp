#include "json/record.h"

#include <gtest/gtest.h>

#include <cmath>

#include "json/schema.h"

namespace json {
namespace {

enum class Cap : std::uint8_t { butt, round, square };
std::span<const std::string_view> names(Cap) {
    static constexpr std::string_view all[] = {"butt", "round", "square"};
    return all;
}

struct Stop {
    float offset = 0;
    std::array<double, 2> at{};
    double spread = 0.5;

    bool operator==(const Stop&) const = default;
    static const Record& record() {
        static constexpr Member members[] = {
            required<&Stop::offset>("offset"), required<&Stop::at>("at"), sparse<&Stop::spread>("spread")};
        static constexpr Record record{"struct Stop", members};
        return record;
    }
};
struct Blur {
    double radius = 0;
    Cap cap = Cap::butt;
    std::vector<Stop> stops;

    bool operator==(const Blur&) const = default;
    static const Record& record() {
        static constexpr Member members[] = {
            required<&Blur::radius>("radius"), sparse<&Blur::cap>("cap"), sparse<&Blur::stops>("stops")};
        static constexpr Record record{"struct variant Effect::Blur", members};
        return record;
    }
};
struct Copies {
    std::uint32_t count = 0;

    bool operator==(const Copies&) const = default;
    static const Record& record() {
        static constexpr Member members[] = {required<&Copies::count>("count")};
        static constexpr Record record{"struct variant Effect::Copies", members};
        return record;
    }
};
struct Effect : std::variant<Blur, Copies> {
    using variant::variant;
    static const Tagged& record() {
        static constexpr auto all = variants<Effect>({"blur", "copies"});
        static constexpr Tagged record = tagged<Effect>("internally tagged enum Effect", "kind", all);
        return record;
    }
};
// Holds one effect in its own object and others in a list, and keeps what it does not know.
struct Object2D {
    std::string name;
    Effect effect;
    std::optional<Stop> stop;
    std::vector<Effect> more;
    std::map<std::string, Value> extra;

    static const Record& record() {
        static constexpr Member members[] = {
            sparse<&Object2D::name>("name"), always<&Object2D::stop>("stop"), readable<&Object2D::more, 3>("more")};
        static constexpr Record record = keep<&Object2D::extra>(inner<&Object2D::effect>({"struct Object2D", members}));
        return record;
    }
};

// What a text becomes when it is read and written again, or why it does not read.
template <class T>
std::string again(std::string_view text, const Form& form = compact) {
    const auto value = read<T>(text, form);
    return value ? write(*value, form) : value.error().text();
}
template <class T>
std::string from_memory(std::string_view text) {
    const auto value = from_value<T>(parse(text).value());
    return value ? write(*value) : value.error().text();
}

TEST(Record, ReadsItsMembersInAnyOrderAndAsAList) {
    const struct {
        std::string_view text, result;
    } cases[] = {
        {R"({"at":[1,2],"other":{"a":[]},"offset":1,"spread":0.5})", R"({"offset":1.0,"at":[1.0,2.0]})"},
        {R"([1,[1,2],3])", R"({"offset":1.0,"at":[1.0,2.0],"spread":3.0})"},
        {R"([1,[1,2]])", R"({"offset":1.0,"at":[1.0,2.0]})"},
        {"{}", "missing field `offset` at line 1 column 2"},
        {"\n[1]", "invalid length 1, expected struct Stop with 3 elements at line 2 column 3"},
        {"[1,[1,2],3,4]", "trailing characters at line 1 column 12"},
        {"3", "invalid type: integer `3`, expected struct Stop at line 1 column 1"},
        {R"({"offset":1,"offset":1})", "duplicate field `offset` at line 1 column 21"},
        {R"({"offset":"a\""})", R"(invalid type: string "a\"", expected f32 at line 1 column 15)"},
        {R"({"at":null})", "invalid type: null, expected an array of length 2 at line 1 column 10"},
        {R"({"at":[1]})", "invalid length 1, expected an array of length 2 at line 1 column 9"},
        {R"({"at":[1,2,3]})", "trailing characters at line 1 column 12"},
        {R"({"other":[1,2)", "EOF while parsing a list at line 1 column 13"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(again<Stop>(text), result) << text;
}

TEST(Record, NamesAndNumbersAreExact) {
    const struct {
        std::string_view text, result;
    } caps[] = {
        {R"("round")", R"("round")"},
        {R"({"round":null})", R"("round")"},
        {R"("Round")", "unknown variant `Round`, expected one of `butt`, `round`, `square`"},
        {R"({"round":{}})", "invalid type: map, expected unit"},
        {R"({"round":null,"butt":null})", "invalid value: map, expected map with a single key"},
        {"{}", "invalid value: map, expected map with a single key"},
        {"1", "invalid type: integer `1`, expected string or map"},
    };
    for (const auto& [text, result] : caps) EXPECT_EQ(from_memory<Cap>(text), result) << text;
    EXPECT_EQ(again<Cap>("1"), "expected value at line 1 column 1");
    EXPECT_EQ(again<Cap>("{}"), "expected value at line 1 column 2");

    EXPECT_EQ(from_memory<std::uint32_t>("4294967296"), "invalid value: integer `4294967296`, expected u32");
    EXPECT_EQ(from_memory<std::uint32_t>("2.0"), "invalid type: floating point `2.0`, expected u32");
    EXPECT_EQ(from_memory<Size>("-1"), "invalid value: integer `-1`, expected usize");
    EXPECT_EQ(from_memory<std::int64_t>("-9223372036854775808"), "-9223372036854775808");
    EXPECT_EQ(from_memory<float>("1e39"), "null");
}

TEST(Tagged, TheTagMayStandAnywhere) {
    const struct {
        std::string_view text, result;
    } cases[] = {
        {R"({"kind":"copies","count":2})", R"({"kind":"copies","count":2})"},
        {R"({"count":2,"radius":[1],"kind":"copies"})", R"({"kind":"copies","count":2})"},
        {R"(["copies",2])", R"({"kind":"copies","count":2})"},
        {"[]", "missing field `kind` at line 1 column 2"},
        {R"({"count":2})", "missing field `kind` at line 1 column 11"},
        {R"({"kind":"copies","count":2,"kind":"copies"})", "duplicate field `kind` at line 1 column 43"},
        {R"({"kind":"Copies"})", "unknown variant `Copies`, expected `blur` or `copies` at line 1 column 17"},
        {R"({"kind":1,"count":2})", "invalid type: integer `1`, expected variant identifier at line 1 column 20"},
        {"3", "invalid type: integer `3`, expected internally tagged enum Effect at line 1 column 1"},
        // A failure stands at the end of the whole object; bad text behind it comes first.
        {R"({"kind":"copies","count":-1,"x":[1,2]} )", "invalid value: integer `-1`, expected u32 at line 1 column 38"},
        {R"({"kind":"copies","count":-1,"x":[1 2]} )", "expected `,` or `]` at line 1 column 36"},
        // Inside, names may be numbers, and other words tell of long lists.
        {R"({"kind":"blur","radius":1,"cap":{"round":{}}})", R"({"kind":"blur","radius":1.0,"cap":"round"})"},
        {R"({"kind":"blur","radius":1,"stops":[[1,[1,2,3]]]})",
         "invalid length 3, expected 2 elements in sequence at line 1 column 48"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(again<Effect>(text), result) << text;

    EXPECT_EQ(from_memory<Effect>(R"(["copies",2,3])"), "invalid length 2, expected 1 element in sequence");
    EXPECT_EQ(from_memory<Stop>(R"([1,[1,2,3]])"), "invalid length 3, expected fewer elements in array");
}

TEST(Record, HoldsATaggedUnionInItsOwnObject) {
    const struct {
        std::string_view text, result;
    } cases[] = {
        {R"({"z":1,"name":"n","count":2,"kind":"copies","a":{"d":1,"c":2}})",
         R"({"kind":"copies","count":2,"name":"n","stop":null,"a":{"d":1,"c":2},"z":1})"},
        {R"({"name":"n"})", "missing field `kind` at line 1 column 12"},
        {R"({"kind":"copies"})", "missing field `count` at line 1 column 17"},
        {R"(["copies"])", "invalid type: sequence, expected struct Object2D at line 1 column 1"},
        // Of a list, only the first three are looked at, and those that do not read are left out.
        {R"({"kind":"copies","count":2,"more":[["copies",3],{"x":[5]},["copies",4],["copies",5]]})",
         R"({"kind":"copies","count":2,"stop":null,"more":[{"kind":"copies","count":3},{"kind":"copies","count":4}]})"},
        {R"({"kind":"copies","count":2,"more":[{"x":[5 6]}]})", "expected `,` or `]` at line 1 column 44"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(again<Object2D>(text), result) << text;
}

TEST(Record, TheLastOfRepeatedMembersWinsInDrawings) {
    EXPECT_EQ(again<Object2D>(R"({"kind":"copies","count":2,"stop":[1,[1,2],3],"stop":{"at":[3,4],"offset":1},"count":3,
                                 "kind":"copies"})",
                              native),
              R"({"kind":"copies","count":3,"stop":{"offset":1.0,"at":[3.0,4.0]}})");
    EXPECT_EQ(again<Object2D>(R"({"kind":"copies","count":2,"kind":"blur"})", native), "duplicate field `kind`");
}

// A null in a number's place would keep the drawing from opening.
TEST(Record, DrawingsHoldFiniteNumbersOnly) {
    Blur blur{.radius = NAN, .stops = {{.offset = INFINITY, .at = {1, NAN}, .spread = NAN}}};
    EXPECT_EQ(write(blur), R"({"radius":null,"stops":[{"offset":null,"at":[1.0,null],"spread":null}]})");
    EXPECT_EQ(write(blur, native), R"({"radius":0.0,"stops":[{"offset":0.0,"at":[1.0,0.0]}]})");
}

struct ShapeArguments {
    std::string kind;
    double x = 0;
    std::optional<std::string> fill;
    std::optional<Size> artboard;
    std::vector<std::uint64_t> ids;
    bool keep = false;

    static const Record& record() {
        static constexpr Member members[] = {
            argument<&ShapeArguments::kind>("kind", "One of rectangle, ellipse."),
            argument<&ShapeArguments::x>("x"),
            argument<&ShapeArguments::fill>("fill", "rrggbb", "title"),
            argument<&ShapeArguments::artboard>("artboard"),
            argument<&ShapeArguments::ids>("ids"),
            argument<&ShapeArguments::keep>("keep")};
        static constexpr Record record{.expected = "struct ShapeArguments", .members = members, .strict = true};
        return record;
    }
};

TEST(Schema, DescribesArguments) {
    EXPECT_EQ(
        print(schema<ShapeArguments>()),
        R"({"type":"object","additionalProperties":false,"properties":{)"
        R"("kind":{"type":"string","description":"One of rectangle, ellipse."},)"
        R"("x":{"type":"number","format":"double"},)"
        R"("fill":{"type":["string","null"],"title":"rrggbb","default":null},)"
        R"("artboard":{"type":["integer","null"],"format":"uint","minimum":0,"default":null},)"
        R"("ids":{"type":"array","items":{"type":"integer","format":"uint64","minimum":0}},)"
        R"("keep":{"type":"boolean","default":false}},"required":["kind","x","ids"]})");
    EXPECT_EQ(from_memory<ShapeArguments>(R"({"kin":1})"),
              "unknown field `kin`, expected one of `kind`, `x`, `fill`, `artboard`, `ids`, `keep`");
}

}  // namespace
}  // namespace json
