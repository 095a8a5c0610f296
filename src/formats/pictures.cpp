#include "formats/pictures.h"

#include "pictures/encode.h"
#include "render/region_image.h"

namespace {

constexpr int jpeg_quality = 90;

Result<DecodedImage> picture(const ExportJob& job, bool transparent) {
    std::optional<Color> background;
    if (!transparent) background = Color{1, 1, 1, 1};
    return render_region_image(job.document, job.region, {job.options.scale, background, job.pictures});
}

using Encoder = Result<std::string> (*)(const DecodedImage&);
Result<std::string> write(const ExportJob& job, bool transparent, Encoder encode) {
    const auto image = picture(job, transparent);
    if (!image) return fail(image.error());
    return encode(*image);
}

}  // namespace

Result<std::string> write_png(const ExportJob& job) {
    return write(job, job.options.transparent, [](const DecodedImage& image) { return encode_png(image); });
}
Result<std::string> write_jpeg(const ExportJob& job) {
    return write(job, false, [](const DecodedImage& image) { return encode_jpeg(image, jpeg_quality); });
}
Result<std::string> write_tiff(const ExportJob& job) { return write(job, job.options.transparent, encode_tiff); }
Result<std::string> write_webp(const ExportJob& job) { return write(job, job.options.transparent, encode_webp); }
