#include "pictures/profile.h"

#include <lcms2.h>

#include <cstdlib>
#include <vector>

std::optional<ColorProfile> ColorProfile::read(std::string_view icc) {
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    const Profile stored(cmsOpenProfileFromMem(icc.data(), static_cast<cmsUInt32Number>(icc.size())), cmsCloseProfile);
    if (!stored || cmsGetColorSpace(stored.get()) != cmsSigRgbData) return {};
    const Profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
    ColorProfile profile;
    profile.to_screen_.reset(
        cmsCreateTransform(
            stored.get(), TYPE_RGBA_8, screen.get(), TYPE_RGBA_8, INTENT_PERCEPTUAL, cmsFLAGS_COPY_ALPHA),
        [](void* transform) {
            if (transform) cmsDeleteTransform(transform);
        });
    if (!profile.to_screen_) return {};

    constexpr int hardly_seen = 3;
    std::vector<std::uint8_t> samples;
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
