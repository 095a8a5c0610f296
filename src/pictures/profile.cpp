/*
 * Converts the colors of RGB profiles to sRGB with Little CMS, and puts ICC profiles into JPEG
 * files. ColorProfile::read builds a transform, tries it out through show_on_screen and returns it
 * only if it changes colors enough. Copies of a ColorProfile share one transform.
 */
#include "pictures/profile.h"

#include <lcms2.h>

#include <cstdlib>
#include <vector>

#include "pictures/bytes.h"
#include "pictures/exif.h"

std::optional<ColorProfile> ColorProfile::read(std::string_view icc) {
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    const Profile stored(cmsOpenProfileFromMem(icc.data(), static_cast<cmsUInt32Number>(icc.size())), cmsCloseProfile);
    if (!stored || cmsGetColorSpace(stored.get()) != cmsSigRgbData) return {};
    const Profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
    ColorProfile profile;
    // A shared_ptr calls its deleter even for a null pointer, hence the test in there. The
    // transform stays usable after both profiles are closed.
    profile.to_screen_.reset(
        cmsCreateTransform(
            stored.get(), TYPE_RGBA_8, screen.get(), TYPE_RGBA_8, INTENT_PERCEPTUAL, cmsFLAGS_COPY_ALPHA),
        [](void* transform) {
            if (transform) cmsDeleteTransform(transform);
        });
    if (!profile.to_screen_) return {};

    constexpr int hardly_seen = 3;
    std::vector<std::uint8_t> samples;
    // Six steps of 51 for each color make 216 test colors. One sample that moves by more than 3 is
    // enough to keep the transform.
    for (int red = 0; red <= 255; red += 51)
        for (int green = 0; green <= 255; green += 51)
            for (int blue = 0; blue <= 255; blue += 51)
                for (const int part : {red, green, blue, 255}) samples.push_back(static_cast<std::uint8_t>(part));
    std::vector<std::uint8_t> shown = samples;
    profile.show_on_screen(shown);
    for (std::size_t i = 0; i != samples.size(); ++i)
        if (std::abs(samples[i] - shown[i]) > hardly_seen) return profile;
    return {};
}

void ColorProfile::show_on_screen(std::span<std::uint8_t> rgba) const {
    cmsDoTransform(to_screen_.get(), rgba.data(), rgba.data(), static_cast<cmsUInt32Number>(rgba.size() / 4));
}

std::string with_profile(std::string jpeg, std::string_view icc) {
    if (!jpeg_metadata(jpeg).icc.empty()) return jpeg;
    const auto u16 = [](std::size_t value) { return big_endian(static_cast<std::uint32_t>(value)).substr(2); };
    // With its name, two counters and the length, a segment comes to 65,016 bytes, below the
    // 65,535 that its length can state. A profile of 150,000 bytes takes 3 segments.
    constexpr std::size_t most = 65'000;  // in one segment
    const std::size_t count = (icc.size() + most - 1) / most;
    std::string segments;
    for (std::size_t i = 0; i != count; ++i) {
        std::string segment("ICC_PROFILE\0", 12);
        segment += static_cast<char>(i + 1);
        segment += static_cast<char>(count);
        segment += icc.substr(i * most, most);
        segments += "\xff\xe2" + u16(segment.size() + 2) + segment;
    }
    const bool has_head = jpeg.substr(2, 2) == "\xff\xe0";  // which has to stay the first
    // The length at byte 4 counts itself, so a head of length 16 ends at 20.
    const std::size_t at = has_head ? 4 + BigEndian{jpeg}.u16(4) : 2;
    return at <= jpeg.size() ? jpeg.insert(at, segments) : jpeg;
}
