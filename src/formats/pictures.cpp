#include "formats/pictures.h"

#include "document/tree.h"
#include "render/region_image.h"

namespace {

constexpr int jpeg_quality = 90;

RegionImageOptions look(const ExportJob& job, bool transparent) {
    std::optional<Color> background;
    if (!transparent) background = Color{1, 1, 1, 1};
    return {job.options.scale, background, lies_on_white(job), job.options.scope != ExportScope::selection};
}

using Encoder = Result<std::string> (*)(const DecodedImage&);
Result<std::string> write(const ExportJob& job, bool transparent, Encoder encode) {
    const auto image = render_region_image(job.document, job.region, look(job, transparent));
    if (!image) return fail(image.error());
    return encode(*image);
}

}  // namespace

bool lies_on_white(const ExportJob& job) {
    constexpr Color white{1, 1, 1, 1};
    return job.options.scope != ExportScope::selection &&
           std::ranges::none_of(job.document.artboards, [&](const Artboard& each) {
               return touch(upright(each.rect), job.region) && each.background.value_or(white) != white;
           });
}

static bool has_light(const Nodes& nodes) {
    const auto counts = [](BlendMode blend) {  // others look on white as on nothing
        return blend != BlendMode::normal && blend != BlendMode::darken && blend != BlendMode::multiply;
    };
    bool found = false;
    for (const Shared<Node>& each : nodes)
        visit_all(*each, [&](const Node& node) {
            found |= counts(node.blend);
            if (const Appearance* look = appearance(node))
                for (const PaintItem& item : look->items)
                    found |= std::visit([&](const auto& paint) { return counts(paint.blend); }, item);
        });
    return found;
}

bool needs_paper(const ExportJob& job) {
    const Document& drawing = job.document;
    const auto shows_light = [](const auto& definition) { return has_light(definition->children); };
    const bool has_any =
        has_light(drawing.layers) || std::ranges::any_of(drawing.symbols, shows_light) ||
        std::ranges::any_of(drawing.patterns, shows_light);
    if (!has_any || !lies_on_white(job)) return false;
    constexpr double side = 256;
    const Rect page = upright(job.region);
    const double scale = side / std::max({page.width(), page.height(), 1e-6});
    const auto apart = render_region_image(drawing, page, {.scale = scale});
    const auto seen = render_region_image(drawing, page, {.scale = scale, .on_paper = true});
    if (!apart || !seen) return false;
    const auto is_patch = [&](std::uint32_t x, std::uint32_t y) {  // no mere edge
        constexpr int unseen = 8;
        for (std::uint32_t i = 0; i != 9; ++i) {
            const std::size_t alpha = 4 * (std::size_t{y + i / 3} * seen->width + x + i % 3) + 3;
            if (apart->rgba[alpha] - seen->rgba[alpha] <= unseen) return false;
        }
        return true;
    };
    for (std::uint32_t y = 0; y + 2 < seen->height; ++y)
        for (std::uint32_t x = 0; x + 2 < seen->width; ++x)
            if (is_patch(x, y)) return true;
    return false;
}

Result<std::string> write_png(const ExportJob& job) {
    const auto rows = region_rows(job.document, job.region, look(job, job.options.transparent));
    if (!rows) return fail(rows.error());
    return encode_png(*rows);
}
Result<std::string> write_jpeg(const ExportJob& job) {
    return write(job, false, [](const DecodedImage& image) { return encode_jpeg(image, jpeg_quality); });
}
Result<std::string> write_tiff(const ExportJob& job) { return write(job, job.options.transparent, encode_tiff); }
Result<std::string> write_webp(const ExportJob& job) { return write(job, job.options.transparent, encode_webp); }
