/*
 * Packs PNG data unchanged into icon files: ICO gets a directory of sizes and offsets ahead of the
 * pictures, ICNS a chain of entries with a type and a length each.
 */
#include "pictures/icons.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "pictures/bytes.h"

std::string write_ico(std::span<const IconImage> images) {
    std::string file =
        little_endian(0, 2) + little_endian(1, 2) + little_endian(std::min<std::size_t>(images.size(), 65535), 2);
    // Pictures start behind the 6-byte header and 16 bytes for each entry: at 38 for two.
    std::size_t at = 6 + 16 * images.size();
    for (const IconImage& image : images) {
        // The side has one byte, where 0 means 256.
        const std::string side = little_endian(image.size < 256 ? image.size : 0, 1);
        file += side + side + little_endian(0, 2) + little_endian(1, 2) + little_endian(32, 2);
        file += little_endian(image.png.size(), 4) + little_endian(at, 4);
        at += image.png.size();
    }
    for (const IconImage& image : images) file += image.png;
    return file;
}

std::string write_icns(std::span<const IconImage> images) {
    constexpr std::pair<std::uint32_t, std::string_view> types[] = {
        {16, "icp4"}, {32, "icp5"}, {64, "icp6"}, {128, "ic07"}, {256, "ic08"}, {512, "ic09"}, {1024, "ic10"}};
    std::string entries;
    for (const IconImage& image : images)
        for (const auto& [size, type] : types)
            if (size == image.size) entries.append(type).append(big_endian(image.png.size() + 8)).append(image.png);
    // Lengths include the 8 bytes of type and length themselves, here as in each entry.
    return "icns" + big_endian(entries.size() + 8) + entries;
}
