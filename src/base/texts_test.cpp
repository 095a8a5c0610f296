#include "base/texts.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Texts, CountsInTheFormsOfTheLanguage) {
    const struct {
        Language language;
        std::uint32_t n;
        const char* expected;
    } cases[] = {
        {Language::en, 1, "1 object"},       {Language::en, 0, "0 objects"}, {Language::de, 1, "1 Objekt"},
        {Language::de, 2, "2 Objekte"},      {Language::sk, 1, "1 objekt"},  {Language::sk, 3, "3 objekty"},
        {Language::sk, 5, "5 objektov"},     {Language::fr, 0, "0 objet"},   {Language::ro, 19, "19 obiecte"},
        {Language::ro, 20, "20 de obiecte"},
    };
    for (const auto& c : cases) {
        set_language(c.language);
        EXPECT_EQ(tr_count("{n} object", "{n} objects", c.n), c.expected);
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
