#include "text/letter_case.h"

#include <gtest/gtest.h>

#include <vector>

TEST(LetterCase, GoesOnFromPieceToPiece) {
    using enum LetterCase;
    const struct {
        LetterCase to;
        std::vector<std::string_view> pieces;
        std::string_view expected;
    } cases[] = {
        {upper, {"straße"}, "STRASSE"},
        {lower, {"ΟΔΟΣ"}, "οδος"},
        {upper, {"μενού ημέρας"}, "ΜΕΝΟΥ ΗΜΕΡΑΣ"},
        {title, {"άνοιξη"}, "Άνοιξη"},
        {title, {"hello  wORLD-wide web"}, "Hello  World-wide Web"},
        {title, {"(hello) o'neil"}, "(hello) O'neil"},
        {title, {"hel", "lo wor", "ld"}, "Hello World"},
        {title, {"ΟΔΟΣ ΣΟΦΟΥ"}, "Οδος Σοφου"},
        {sentence, {"HELLO. how ARE you? 3.5 APPLES"}, "Hello. How are you? 3.5 Apples"},
        {sentence, {"ONE.", "\n", "TWO and", " THREE"}, "One.\nTwo and three"},
    };
    for (const auto& c : cases) {
        CaseConverter convert(c.to);
        std::string converted;
        for (const std::string_view piece : c.pieces) converted += convert(piece);
        EXPECT_EQ(converted, c.expected);
    }
}
