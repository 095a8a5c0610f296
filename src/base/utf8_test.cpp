#include "base/utf8.h"

#include <gtest/gtest.h>

TEST(Utf8, BytesOfNoCharacterAreMended) {
    const struct {
        std::string_view text, mended;
    } cases[] = {
        {"plain text, long enough", "plain text, long enough"},
        {"é€𝄞", "é€𝄞"},
        {"a\xff\xc3\xa9\xe2\x82", "a\uFFFDé\uFFFD\uFFFD"},
        {"\xc0\x80", "\uFFFD\uFFFD"},                      // two bytes where one is enough
        {"\xed\xa0\x80", "\uFFFD\uFFFD\uFFFD"},            // a surrogate
        {"\xf4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
    };
    for (const auto& [text, mended] : cases) {
        EXPECT_EQ(mended_utf8(text), mended);
        EXPECT_EQ(is_utf8(text), text == mended);
    }
}

TEST(Utf8, CharactersAreNeverSplit) {
    EXPECT_EQ(first_chars("héllo", 2), "hé");
    EXPECT_EQ(first_chars("hé", 5), "hé");
    EXPECT_EQ(first_chars("hé", 0), "");
    EXPECT_EQ(count_chars("hé𝄞"), 3u);
}
