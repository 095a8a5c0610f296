#include "render/region_image.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <new>
#include <thread>

#include "base/export_error.h"
#include "base/large_pages.h"
#include "render/region.h"

namespace {

constexpr std::uint32_t longest_tile = 2048;
constexpr double most_pixels = 400e6;
constexpr double least_pixels_a_thread = 65536;

struct Tile {
    std::uint32_t x, y, width, height;
};

// Enough for all threads, as some parts of a drawing take longer than others.
std::vector<Tile> tiles_of(std::uint32_t width, std::uint32_t height, unsigned threads) {
    const std::uint32_t rows = std::clamp((height + 4 * threads - 1) / (4 * threads), 64u, longest_tile);
    const std::uint32_t tile_height = threads == 1 ? longest_tile : rows;
    std::vector<Tile> tiles;
    for (std::uint32_t y = 0; y < height; y += tile_height)
        for (std::uint32_t x = 0; x < width; x += longest_tile)
            tiles.push_back({x, y, std::min(longest_tile, width - x), std::min(tile_height, height - y)});
    return tiles;
}

}  // namespace

Result<DecodedImage> render_region_image(const Document& document, const Rect& region,
                                         const RegionImageOptions& options) {
    const double scale = options.scale;
    const Rect rect = spanned({region.x0, region.y0}, {region.x1, region.y1});
    const double across = std::ceil(rect.width() * scale), down = std::ceil(rect.height() * scale);
    if (!(across >= 1) || !(down >= 1) || !std::isfinite(across + down) || !(scale > 0) || !std::isfinite(scale))
        return fail(export_error::geometry("empty export region"));
    if (across * down > most_pixels) return fail(export_error::limit(ExportErrorLimit::image_size));

    DecodedImage image{static_cast<std::uint32_t>(across), static_cast<std::uint32_t>(down), {}};
    try {
        image.rgba = large_vector<std::uint8_t>(std::size_t{4} * image.width * image.height);
    } catch (const std::bad_alloc&) {
        return fail(export_error::limit(ExportErrorLimit::image_size));
    }

    const auto useful = static_cast<unsigned>(std::clamp(across * down / least_pixels_a_thread, 1.0, 64.0));
    const unsigned threads = std::clamp(std::thread::hardware_concurrency(), 1u, useful);
    const std::vector<Tile> tiles = tiles_of(image.width, image.height, threads);
    const RenderOptions render_options{
        .pictures = options.pictures ? options.pictures : std::make_shared<PictureCache>(),
        .background = options.background,
        .hide_templates = true,
    };
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        raster::Picture::Pixels pixels;
        for (std::size_t at; (at = next++) < tiles.size();) {
            const Tile& tile = tiles[at];
            pixels.width = static_cast<int>(tile.width), pixels.height = static_cast<int>(tile.height);
            pixels.px.assign(std::size_t{tile.width} * tile.height, 0);
            render(document, {scale, 0, 0, scale, -rect.x0 * scale - tile.x, -rect.y0 * scale - tile.y},
                   {pixels.px.data(), pixels.width, pixels.height, pixels.width}, render_options);
            for (std::uint32_t y = 0; y != tile.height; ++y)
                copy_straight_rgba(std::span(pixels.px).subspan(std::size_t{tile.width} * y, tile.width),
                                   image.rgba.data() + 4 * (std::size_t{image.width} * (tile.y + y) + tile.x));
        }
    };
    {
        std::vector<std::jthread> helpers;
        for (unsigned i = 1; i < std::min<std::size_t>(threads, tiles.size()); ++i) helpers.emplace_back(work);
        work();
    }
    return image;
}
