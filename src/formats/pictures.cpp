#include "formats/pictures.h"

#include "render/region_image.h"

namespace {

constexpr int jpeg_quality = 90;

RegionImageOptions look(const ExportJob& job, bool transparent) {
    std::optional<Color> background;
    if (!transparent) background = Color{1, 1, 1, 1};
    return {job.options.scale, background, lies_on_white(job)};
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
