#include "pictures/profile.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "pictures/bytes.h"
#include "pictures/light.h"

namespace {

constexpr int shades = 4096;

double fixed(const BigEndian& from, std::size_t at) { return static_cast<std::int32_t>(from.u32(at)) / 65536.0; }

std::size_t place_of(std::string_view icc, const std::string& tag) {
    constexpr std::size_t table = 128, entry = 12, most = 100;
    const BigEndian from{icc};
    const std::size_t count = std::min<std::size_t>(from.u32(table), most);
    for (std::size_t at = table + 4; at != table + 4 + count * entry; at += entry)
        if (at + entry <= icc.size() && icc.substr(at, 4) == tag) return from.u32(at + 4);
    return 0;
}

// The light that a number from 0 to 1 stands for.
double light(std::string_view icc, std::size_t curve, double x) {
    const BigEndian from{icc};
    if (icc.substr(std::min(curve, icc.size()), 4) == "curv") {
        const std::size_t points = from.u32(curve + 8), first = curve + 12;
        if (points == 0) return x;
        if (points == 1) return std::pow(x, from.u16(first) / 256.0);
        const double along = x * static_cast<double>(points - 1);
        const auto before = static_cast<std::size_t>(along);
        const auto point = [&](std::size_t i) { return from.u16(first + 2 * std::min(i, points - 1)) / 65535.0; };
        return std::lerp(point(before), point(before + 1), along - static_cast<double>(before));
    }
    // A formula with up to seven numbers, of which simple kinds leave the last ones out.
    const int kind = static_cast<int>(from.u16(curve + 8));
    const auto number = [&](std::size_t i) { return fixed(from, curve + 12 + 4 * i); };
    const double power = number(0), a = kind > 0 ? number(1) : 1, b = kind > 0 ? number(2) : 0;
    const auto bent = [&] { return std::pow(std::max(a * x + b, 0.0), power); };
    switch (kind) {
        case 0:
        case 1: return bent();
        case 2: return bent() + number(3);
        case 3: return x >= number(4) ? bent() : number(3) * x;
        default: return x >= number(4) ? bent() + number(5) : number(3) * x + number(6);
    }
}

}  // namespace

std::optional<ColorProfile> ColorProfile::read(std::string_view icc) {
    if (icc.size() < 132 || icc.substr(16, 8) != "RGB XYZ ") return {};
    // From the colors that eyes see in the light of profiles to those of screens.
    constexpr double to_screen[3][3] = {
        {3.1338561, -1.6168667, -0.4906146}, {-0.9787684, 1.9161415, 0.0334540}, {0.0719453, -0.2289914, 1.4052427}};
    constexpr std::string_view names = "rgb";
    ColorProfile profile;
    for (std::size_t color = 0; color != 3; ++color) {
        const std::size_t place = place_of(icc, names[color] + std::string("XYZ"));
        const std::size_t curve = place_of(icc, names[color] + std::string("TRC"));
        if (place == 0 || curve == 0) return {};
        for (std::size_t row = 0; row != 3; ++row)
            for (std::size_t i = 0; i != 3; ++i)
                profile.mix_[row][color] +=
                    static_cast<float>(to_screen[row][i] * fixed(BigEndian{icc}, place + 8 + 4 * i));
        for (std::size_t byte = 0; byte != 256; ++byte)
            profile.light_[color][byte] = static_cast<float>(std::clamp(light(icc, curve, byte / 255.0), 0.0, 1.0));
    }
    constexpr int hardly_seen = 3;
    constexpr std::uint8_t steps[] = {0, 51, 102, 153, 204, 255};
    for (const std::uint8_t red : steps)
        for (const std::uint8_t green : steps)
            for (const std::uint8_t blue : steps) {
                const Rgb stored{red, green, blue}, shown = profile.shown(stored.data());
                for (std::size_t i = 0; i != 3; ++i)
                    if (std::abs(stored[i] - shown[i]) > hardly_seen) return profile;
            }
    return {};
}

ColorProfile::Rgb ColorProfile::shown(const std::uint8_t* rgb) const {
    static const std::vector<std::uint8_t> bytes = [] {
        std::vector<std::uint8_t> all;
        for (int i = 0; i <= shades; ++i) all.push_back(screen_byte(static_cast<float>(i) / shades));
        return all;
    }();
    const float red = light_[0][rgb[0]], green = light_[1][rgb[1]], blue = light_[2][rgb[2]];
    Rgb result;
    for (std::size_t i = 0; i != 3; ++i) {
        const float light = mix_[i][0] * red + mix_[i][1] * green + mix_[i][2] * blue;
        result[i] = bytes[static_cast<std::size_t>(std::clamp(light, 0.f, 1.f) * shades + 0.5f)];
    }
    return result;
}

void ColorProfile::show_on_screen(std::span<std::uint8_t> rgba) const {
    for (std::size_t i = 0; i + 4 <= rgba.size(); i += 4) std::ranges::copy(shown(&rgba[i]), &rgba[i]);
}
