/*
 * Compares both hash functions with known values and checks how strictly hexadecimal digits are
 * read back.
 */
#include "base/hash.h"

#include <gtest/gtest.h>

TEST(Hash, Sha256GivesThePublishedValue) {
    EXPECT_EQ(to_hex(sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

// The algorithm's own test values: the bytes 0 to 250, over and over.
TEST(Hash, Blake3GivesThePublishedValues) {
    // BLAKE3 splits its input into chunks of 1024 bytes and joins them in a tree. The sizes cover
    // no input, one full chunk, one byte more, and trees of 8, 31 and 100 chunks.
    const struct {
        std::size_t size;
        const char* hash;
    } cases[] = {
        {0, "af1349b9f5f9a1a6a0404dea36dcc9499bcb25c9adc112b7cc9a93cae41f3262"},
        {1, "2d3adedff11b61f14c886e35afa036736dcd87a74d27b5c1510225d0f592e213"},
        {1024, "42214739f095a406f3fc83deb889744ac00df831c10daa55189b5d121c855af7"},
        {1025, "d00278ae47eb27b34faecf67b4fe263f82d5412916c1ffd97c8cb7fb814b8444"},
        {8192, "aae792484c8efe4f19e2ca7d371d8c467ffb10748d8a5a1ae579948f718a2a63"},
        {31744, "62b6960e1a44bcc1eb1a611a8d6235b6b4b78f32e7abc4fb4c6cdcce94895c47"},
        {102400, "bc3e3d41a1146b069abffad3c0d44860cf664390afce4d9661f7902e7943e085"},
    };
    for (const auto& c : cases) {
        std::string bytes(c.size, '\0');
        // The period of 251 does not divide the chunk size, so neighbouring chunks differ and
        // mixing up their order would show.
        for (std::size_t i = 0; i != bytes.size(); ++i) bytes[i] = static_cast<char>(i % 251);
        EXPECT_EQ(to_hex(blake3(bytes)), c.hash) << c.size << " bytes";
    }
}

TEST(Hash, ReadsOnlySixtyFourLowerCaseDigits) {
    const Hash hash = blake3("a");
    const std::string digits = to_hex(hash);
    EXPECT_EQ(hash_from_hex(digits), hash);
    EXPECT_FALSE(hash_from_hex(digits.substr(1)));
    EXPECT_FALSE(hash_from_hex(digits + "0"));
    // The length stays at 64, so only the capital letter can be the reason for the refusal.
    EXPECT_FALSE(hash_from_hex("A" + digits.substr(1)));
}
