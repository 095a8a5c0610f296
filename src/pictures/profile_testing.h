// Photos whose numbers stand for other colors, for tests.
#pragma once

#include "pictures/bytes.h"
#include "pictures/encode.h"

// A JPEG file of one color in Adobe RGB, as many photographers store theirs.
inline std::string adobe_photo(const Rgba& stored) {
    DecodedImage image{16, 16, {}};
    for (int i = 0; i != 16 * 16; ++i) image.rgba.insert(image.rgba.end(), stored.begin(), stored.end());
    const auto seen = [](double x, double y, double z) {
        std::string tag("XYZ \0\0\0\0", 8);
        for (const double part : {x, y, z}) tag += big_endian(static_cast<std::uint32_t>(part * 65536));
        return tag;
    };
    const std::string_view names[] = {"rXYZ", "gXYZ", "bXYZ", "rTRC", "gTRC", "bTRC"};
    std::string icc = std::string(16, '\0') + "RGB XYZ " + std::string(104, '\0') + big_endian(std::size(names));
    const std::size_t tags = icc.size() + 12 * std::size(names);
    for (std::size_t i = 0; i != std::size(names); ++i)
        icc += std::string(names[i]) + big_endian(static_cast<std::uint32_t>(tags + 20 * std::min<std::size_t>(i, 3))) +
               big_endian(20);
    icc += seen(0.60974, 0.31111, 0.01947) + seen(0.20528, 0.62567, 0.06087) + seen(0.14919, 0.06322, 0.74457);
    icc += std::string("curv\0\0\0\0\0\0\0\1\x02\x33", 14);  // a power of 2.2
    const std::string segment = std::string("ICC_PROFILE\0\1\1", 14) + icc;
    const std::string size = big_endian(static_cast<std::uint32_t>(segment.size() + 2)).substr(2);
    return encode_jpeg(image, 100)->insert(2, "\xff\xe2" + size + segment);
}
