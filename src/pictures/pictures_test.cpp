#include <gtest/gtest.h>

#include <random>

#include "pictures/encode.h"

TEST(Pictures, SurviveAsPng) {
    DecodedImage image{3, 2, {}};
    for (int i = 0; i != 24; ++i) image.rgba.push_back(static_cast<std::uint8_t>(i * 10));
    const std::string png = *encode_png(image, 144);
    EXPECT_EQ(decode_image(png)->rgba, image.rgba);
    EXPECT_EQ(picture_size(png)->width, 3u);
}

TEST(Pictures, DamagedFilesGiveAReason) {
    const std::string png = *encode_png({2, 2, std::vector<std::uint8_t>(16)});
    std::string wide = png;
    wide[18] = '\x7f';  // two thousand times as wide as a picture can be
    for (const std::string& bytes : {std::string(), std::string("text"), png.substr(0, 30), wide,
                                     std::string("\xff\xd8\xff\xe0"), std::string("RIFF\x10\0\0\0WEBPVP8 ", 16)})
        EXPECT_TRUE(decode_image(bytes).error().message.starts_with("image: "));

    std::mt19937 random(1);
    for (int i = 0; i != 2000; ++i) {
        std::string damaged = png;
        for (int changes = 1 + random() % 4; changes; --changes)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        (void)decode_image(damaged);
    }
}
