/*
 * Checks that paths survive being turned into addresses and back, and that odd addresses are read
 * leniently.
 */
#include "base/file_url.h"

#include <gtest/gtest.h>

TEST(FileUrl, NamesAnyFile) {
    // The names hold a literal percent sign, a two-byte UTF-8 letter and a byte that is not valid
    // UTF-8.
    for (const char* name : {"/a/My Drawing #1 100%.qvec", "/\xc3\xa9", "/\xff"})
        EXPECT_EQ(file_of_url(file_url(name)), name);
    EXPECT_EQ(file_url("/my drawing"), "file:///my%20drawing");
}

TEST(FileUrl, StrayPercentSignsStay) {
    const struct {
        const char *url, *file;
    } cases[] = {
        {"file:///C:/My%20Drawings/a.qvec", "/C:/My Drawings/a.qvec"},
        {"file://localhost/a.qvec", "/a.qvec"},
        {"file://%4", "%4"},
        {"file://%zz", "%zz"},
        {"file://%-1", "%-1"}};
    for (const auto& c : cases) EXPECT_EQ(file_of_url(c.url), c.file);
    EXPECT_FALSE(file_of_url("https://example.com/a.qvec"));
}
