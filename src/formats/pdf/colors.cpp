#include "formats/pdf/colors.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t most_inks = 32;

float share(double value) { return static_cast<float>(std::clamp(value, 0.0, 1.0)); }

// Lightness from 0 to 100, and how red and how yellow.
Color from_lab(std::span<const double> n) {
    const auto light = [](double f) { return f > 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841; };
    const double f = (n[0] + 16) / 116;
    // The white of paper is warmer than that of screens.
    const double x = 0.9642 * light(f + n[1] / 500), y = light(f), z = 0.8249 * light(f - n[2] / 200);
    const auto shown = [](double linear) {
        return share(linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055);
    };
    return {shown(3.1339 * x - 1.6169 * y - 0.4906 * z), shown(-0.9788 * x + 1.9161 * y + 0.0335 * z),
            shown(0.0719 * x - 0.2290 * y + 1.4052 * z), 1};
}

}  // namespace

Color pdf_color(std::span<const double> n) {
    const auto light = [&](int ink) { return share((1 - n[ink]) * (1 - n[3])); };
    switch (n.size()) {
        case 1: return {share(n[0]), share(n[0]), share(n[0]), 1};
        case 3: return {share(n[0]), share(n[1]), share(n[2]), 1};
        case 4: return {light(0), light(1), light(2), 1};
        default: return {128 / 255.f, 128 / 255.f, 128 / 255.f, 1};
    }
}

std::shared_ptr<const PdfSpotInks> PdfSpotInks::load(PdfFile& file, const PdfObject& space) {
    const PdfObject found = file.resolved(space);
    const PdfArray* parts = found.array();
    if (!parts || parts->size() < 4) return nullptr;
    const PdfObject kind = file.resolved((*parts)[0]), inks = file.resolved((*parts)[1]);
    const PdfObject screen = file.resolved((*parts)[2]);
    if (!kind.name() || (*kind.name() != "Separation" && *kind.name() != "DeviceN")) return nullptr;
    auto look = PdfFunction::load(file, (*parts)[3]);
    auto made = std::make_shared<PdfSpotInks>();
    if (inks.array()) made->inks_ = inks.array()->size();
    if (!look || made->inks_ == 0 || made->inks_ > most_inks) return nullptr;
    made->look_ = std::move(*look);
    const PdfObject name = screen.array() && !screen.array()->empty() ? file.resolved(screen.array()->front()) : screen;
    made->gives_lab_ = name.name() && *name.name() == "Lab";
    return made;
}

Color PdfSpotInks::color(std::span<const double> amounts) const {
    const std::vector<double> look = look_(amounts);
    return gives_lab_ && look.size() == 3 ? from_lab(look) : pdf_color(look);
}
