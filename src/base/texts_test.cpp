#include "base/texts.h"

#include <gtest/gtest.h>

#include <vector>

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

TEST(Texts, SpeaksTheFirstLanguageItKnows) {
    const auto spoken = [](std::vector<std::string> tags) { return spoken_language(tags); };
    EXPECT_EQ(spoken({"pt-BR", "sk_SK.UTF-8"}), Language::sk);
    EXPECT_EQ(spoken({"eng", "DE-at"}), Language::de);
    EXPECT_EQ(spoken({"zh-Hans"}), Language::en);
}
