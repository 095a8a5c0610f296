#include "shell/search.h"

#include <gtest/gtest.h>

TEST(Search, TitlesCountMoreThanTheRest) {
    const struct {
        const char *query, *title, *rest;
        std::optional<int> score;
    } cases[] = {
        {"bus", "Business card", "", 5},
        {"bus", "Make a business card", "", 3},
        {"ness", "Make a business card", "", 2},
        {"print", "Make a business card", "ready for the print shop", 1},
        {" ÉFFECTS ", "Add shadows and effects", "", 3},
        {"card\u00a0make", "Make a business card", "", 6},
        {"make a", "Make a poster", "", 8},
        {"card photo", "Make a business card", "", {}},
        {"kor", "Kör és csillag", "", 5},
        {"strasse", "Straße", "", {}},
        {"", "Anything", "", {}},
        {" \t", "Anything", "", {}},
        {"a", "", "", {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(match_score(c.query, c.title, c.rest), c.score) << c.query << " in " << c.title;
}
