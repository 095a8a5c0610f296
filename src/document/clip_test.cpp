#include "document/clip.h"

#include <gtest/gtest.h>

TEST(Clip, ReadsOnlyWholePayloads) {
    const std::string node = R"({"id":7,"kind":{"type":"group","children":[]}})",
                      picture = R"({"mime":"a/b","data":"YWJj"})";
    const std::string whole =
        R"({"vector-suite-clipboard":1,"nodes":[)" + node + R"(],"assets":{"k":)" + picture + "}}";
    const struct {
        std::string text, result;
    } cases[] = {
        {whole, whole},
        {R"({"assets":{"k":)" + picture + R"(},"more":[1],"nodes":[)" + node + R"(],"vector-suite-clipboard":1})",
         whole},
        {"[1,[" + node + R"(],{"k":)" + picture + "}]", whole},
        {"[1,[]]", "invalid length 2, expected struct Clip with 6 elements"},
        {R"({"vector-suite-clipboard":1,"nodes":[]})", "missing field `assets`"},
        {R"({"nodes":[],"nodes":[]})", "duplicate field `nodes`"},
        {whole + "1", "trailing characters"},
        {"some text", "expected value"},
    };
    for (const auto& c : cases) {
        const auto clip = read_clipboard_payload(c.text);
        EXPECT_EQ(clip ? json::write(*clip) : clip.error().message, c.result) << c.text;
    }
}
