#include "json/json.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "json/values.h"

namespace json {
namespace {

std::string printed(std::string_view text, const Form& form = compact) {
    const auto value = parse(text);
    return value ? print(*value, form) : value.error().text();
}

TEST(Json, NumbersHaveTheFewestDigitsThatReadBack) {
    const struct {
        double value;
        std::string_view text;
    } doubles[] = {
        {1, "1.0"},
        {0.5, "0.5"},
        {-0.0, "-0.0"},
        {123456789.123, "123456789.123"},
        {1e15, "1000000000000000.0"},
        {1e16, "1e+16"},
        {0.00001, "0.00001"},
        {0.000001, "1e-6"},
        {-1.5e-7, "-1.5e-7"},
        {5e-324, "5e-324"},
        {1.7976931348623157e308, "1.7976931348623157e+308"},
        {std::nan(""), "null"},
        {-INFINITY, "null"},
    };
    for (const auto& [value, text] : doubles) EXPECT_EQ(print(value), text);

    std::string floats;
    Writer out(floats, compact);
    for (float value : {0.1f, 0.000001f, 1e12f, 1e13f}) {
        out.number(value);
        floats += ' ';
    }
    EXPECT_EQ(floats, "0.1 0.000001 1000000000000.0 1e+13 ");
    floats.clear();
    Writer(floats, native).number(0.3f);
    EXPECT_EQ(floats, "0.30000001192092896");
}

TEST(Json, ValuesComeBack) {
    for (std::string_view text : {
             R"({})",
             R"([18446744073709551615,1.8446744073709552e+19,-9223372036854775808,-9.223372036854776e+18,-0.0])",
             R"({"b":[true,false,null],"a":{"é/":"\"\\\b\f\n\r\t\u0001"}})",
         })
        EXPECT_EQ(printed(text), text);
    EXPECT_EQ(printed(R"({"a":1,"b":2,"a":3})"), R"({"a":3,"b":2})");
    EXPECT_EQ(printed(R"("\ud834\udd1e\u00e9\/")"), "\"𝄞é/\"");
    EXPECT_EQ(printed(R"({"a":[1,{"b":[]}],"c":{}})", pretty),
              "{\n  \"a\": [\n    1,\n    {\n      \"b\": []\n    }\n  ],\n  \"c\": {}\n}");
    EXPECT_EQ(print("a\xff\xc3\xa9\xe2\x82"), "\"a\uFFFDé\uFFFD\uFFFD\"");
}

TEST(Json, EqualValuesMayDifferInTheOrderOfTheirMembersOnly) {
    EXPECT_EQ(parse(R"({"a":1,"b":{"c":2,"d":3}})"), parse(R"({"b":{"d":3,"c":2},"a":1})"));
    EXPECT_NE(parse(R"({"a":1,"b":2})"), parse(R"({"a":2,"b":1})"));
    EXPECT_NE(Value(1), Value(1.0));
    EXPECT_EQ(Value(1), parse("1"));
    EXPECT_EQ(Value(-1), parse("-1"));
}

TEST(Json, BadTextFailsWhereItIsBad) {
    const struct {
        std::string_view text, failure;
    } cases[] = {
        {"", "EOF while parsing a value at line 1 column 0"},
        {"{}x", "trailing characters at line 1 column 3"},
        {"{}\n [", "trailing characters at line 2 column 2"},
        {"[1,2", "EOF while parsing a list at line 1 column 4"},
        {"[1 2]", "expected `,` or `]` at line 1 column 4"},
        {"[1,]", "trailing comma at line 1 column 4"},
        {"{\"a\"", "EOF while parsing an object at line 1 column 4"},
        {"{\"a\" 1}", "expected `:` at line 1 column 6"},
        {"{\"a\":1 \"b\"}", "expected `,` or `}` at line 1 column 8"},
        {"{1:1}", "key must be a string at line 1 column 2"},
        {"[tru]", "expected ident at line 1 column 5"},
        {"\"a", "EOF while parsing a string at line 1 column 2"},
        {"\"\x01\"", "control character (\\u0000-\\u001F) found while parsing a string at line 1 column 2"},
        {R"("\q")", "invalid escape at line 1 column 3"},
        {R"("\ud834x")", "unexpected end of hex escape at line 1 column 8"},
        {R"("\udd1e")", "lone leading surrogate in hex escape at line 1 column 8"},
        {"\"\xff\"", "invalid unicode code point at line 1 column 3"},
        {"01", "invalid number at line 1 column 2"},
        {"1.", "EOF while parsing a value at line 1 column 2"},
        {"1e999", "number out of range at line 1 column 5"},
    };
    for (const auto& [text, failure] : cases) EXPECT_EQ(printed(text), failure) << text;
}

TEST(Json, NestingIsLimited) {
    const auto nested = [](int levels) { return std::string(levels, '[') + std::string(levels, ']'); };
    EXPECT_EQ(printed(nested(127)), nested(127));
    EXPECT_EQ(printed(nested(128)), "recursion limit exceeded at line 1 column 128");
    EXPECT_TRUE(parse(nested(1000), drawing));
    EXPECT_FALSE(parse(nested(1001), drawing));
}

// A linear search for repeated names would take minutes here.
TEST(Json, ManyMembersReadQuickly) {
    std::string text = "{";
    for (int i = 0; i != 200'000; ++i) text += "\"" + std::to_string(i % 150'000) + "\":0,";
    text += "\"\":0}";
    EXPECT_EQ(std::get<Object>(parse(text).value()).members.size(), 150'001u);
}

}  // namespace
}  // namespace json
