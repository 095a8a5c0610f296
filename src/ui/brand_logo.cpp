#include "ui/brand_logo.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "gui/paint/icon.h"
#include "gui/window/window.h"
#include "raster/picture.h"

using namespace gui;

namespace {

// Small logos lose their edges to the pixels between them. This brings the edges back.
void sharpen(std::vector<std::uint32_t>& px, int size, float amount) {
    const std::vector<std::uint32_t> soft = px;
    const auto channel = [&](int x, int y, int shift) {
        const int column = std::clamp(x, 0, size - 1), row = std::clamp(y, 0, size - 1);
        return float(soft[std::size_t(row * size + column)] >> shift & 255);
    };
    constexpr float weights[] = {0.25f, 0.5f, 0.25f};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            std::uint32_t pixel = 0;
            float alpha = 255;
            for (const int shift : {24, 16, 8, 0}) {  // alpha first: no color may exceed it
                float blurred = 0;
                for (int i = 0; i < 9; ++i)
                    blurred += weights[i % 3] * weights[i / 3] * channel(x + i % 3 - 1, y + i / 3 - 1, shift);
                const float value = channel(x, y, shift);
                const float sharp = std::clamp(std::round(value + (value - blurred) * amount), 0.f, alpha);
                if (shift == 24) alpha = sharp;
                pixel |= std::uint32_t(sharp) << shift;
            }
            px[std::size_t(y * size + x)] = pixel;
        }
}

Image draw_logo(int size) {
    std::vector<std::uint32_t> px(std::size_t(size) * std::size_t(size));
    if (const Drawing* logo = find_icon("logo")) {
        raster::Canvas canvas({px.data(), size, size, size});
        draw(*logo, canvas, scaling(size / logo->size.width, size / logo->size.height), black);
    }
    if (size <= 32) sharpen(px, size, size <= 20 ? 0.6f : 0.4f);
    return std::make_shared<raster::Picture>(size, size, std::move(px));
}

}  // namespace

El BrandLogo::render(Window& window) const {
    static std::map<int, Image> drawn;
    const int pixels = std::max(1, int(std::lround(size * window.scale())));
    Image& image = drawn[pixels];
    if (!image) image = draw_logo(pixels);
    return picture(image, Fit::stretch).size(size).shrink(0);
}
