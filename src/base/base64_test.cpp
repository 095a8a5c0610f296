/*
 * Checks that decoding undoes encoding, for zero to four bytes, and that malformed text is
 * refused.
 */
#include "base/base64.h"

#include <gtest/gtest.h>

TEST(Base64, OnlyWhatAnEncoderWritesIsRead) {
    for (std::string bytes : {"", "a", "ab", "abc", "\xff\xfe\xfd\xfc"})
        EXPECT_EQ(from_base64(to_base64(bytes)), bytes);
    EXPECT_EQ(to_base64("abc"), "YWJj");
    EXPECT_EQ(to_base64("a"), "YQ==");
    // Among them are missing, misplaced and surplus padding, whitespace, and stray bits.
    for (std::string_view text : {"YWJ", "YW Jj", "YQ", "YR==", "YQ=a", "=", "Y===", "====", "YWJj\n", "YQ==YQ=="})
        EXPECT_FALSE(from_base64(text)) << text;
}
