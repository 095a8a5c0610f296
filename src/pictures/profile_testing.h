// Photos whose numbers stand for other colors, for tests.
#pragma once

#include <lcms2.h>

#include "pictures/encode.h"
#include "pictures/profile.h"

// Adobe RGB, as many photographers store theirs.
inline std::string adobe_profile() {
    constexpr cmsCIExyY daylight{0.3127, 0.3290, 1};
    constexpr cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, 563 / 256.0);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&daylight, &primaries, curves);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string icc(size, '\0');
    cmsSaveProfileToMem(profile, icc.data(), &size);
    cmsCloseProfile(profile);
    cmsFreeToneCurve(curve);
    return icc;
}

// A JPEG file of one color.
inline std::string adobe_photo(const Rgba& stored) {
    DecodedImage image{16, 16, {}};
    for (int i = 0; i != 16 * 16; ++i) image.rgba.insert(image.rgba.end(), stored.begin(), stored.end());
    return with_profile(*encode_jpeg(image, 100), adobe_profile());
}
