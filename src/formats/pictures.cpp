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

}  // namespace

Result<std::string> write_png(const ExportJob& job) {
    const auto image = picture(job, job.options.transparent);
    if (!image) return fail(image.error());
    return encode_png(*image);
}

Result<std::string> write_jpeg(const ExportJob& job) {
    const auto image = picture(job, false);
    if (!image) return fail(image.error());
    return encode_jpeg(*image, jpeg_quality);
}
