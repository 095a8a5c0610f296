#include "base/texts.h"

#include <gtest/gtest.h>

TEST(Texts, CountsInTheFormsOfTheLanguage) {
    const struct {
        Language language;
        std::uint32_t n;
        const char* expected;
    } cases[] = {
        {Language::en, 1, "1 step"},     {Language::en, 0, "0 steps"}, {Language::de, 1, "1 Schritt"},
        {Language::de, 2, "2 Schritte"}, {Language::sk, 3, "3 kroky"}, {Language::sk, 5, "5 krokov"},
        {Language::sk, 1, "1 krok"},
    };
    for (const auto& c : cases) {
        set_language(c.language);
        EXPECT_EQ(tr_count("{n} step", "{n} steps", c.n), c.expected);
    }
    set_language(Language::en);
}

TEST(Texts, FillsNamesInBraces) {
    EXPECT_EQ(fill("{a} of {b}{a}", {{"a", "{b}"}, {"b", "2"}}), "{b} of 2{b}");
    EXPECT_EQ(fill("{unknown} {", {{"a", "1"}}), "{unknown} {");
}
