#include <ImfIO.h>
#include <ImfRgbaFile.h>

#include <cstring>
#include <stdexcept>

#include "pictures/formats.h"
#include "pictures/light.h"

namespace {

class Source : public Imf::IStream {
public:
    explicit Source(std::string_view bytes) : IStream(""), bytes_(bytes) {}

    bool read(char to[], int count) override {
        if (at_ > bytes_.size() || static_cast<std::uint64_t>(count) > bytes_.size() - at_)
            throw std::runtime_error("the file ends too early");
        std::memcpy(to, bytes_.data() + at_, count);
        at_ += count;
        return at_ < bytes_.size();
    }
    std::uint64_t tellg() override { return at_; }
    void seekg(std::uint64_t to) override { at_ = to; }

private:
    std::string_view bytes_;
    std::uint64_t at_ = 0;
};

// The library throws.
template <class T, class Read>
Result<T> reading(std::string_view bytes, Read read) {
    try {
        Source source(bytes);
        Imf::RgbaInputFile file(source, 0);
        return read(file, file.dataWindow());
    } catch (const std::exception& problem) {
        return fail(problem.what());
    }
}

Result<PictureSize> size(std::string_view bytes) {
    return reading<PictureSize>(bytes, [](Imf::RgbaInputFile&, const Imath::Box2i& box) {
        const auto side = [](int from, int to) { return static_cast<std::uint32_t>(std::int64_t{to} - from + 1); };
        return PictureSize{side(box.min.x, box.max.x), side(box.min.y, box.max.y)};
    });
}

Result<PictureFile> decode(std::string_view bytes, Samples wanted) {
    return reading<PictureFile>(bytes, [&](Imf::RgbaInputFile& file, const Imath::Box2i& box) {
        const std::size_t width = box.max.x - box.min.x + 1, height = box.max.y - box.min.y + 1;
        const bool own = wanted == Samples::own;
        PictureFile picture = picture_of(
            static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height),
            own ? SampleKind::f32 : SampleKind::u8);
        SampleBuffer& samples = picture.image.samples;
        std::size_t at = 0;
        std::vector<Imf::Rgba> row(width);
        for (int y = box.min.y; y <= box.max.y; ++y) {
            file.setFrameBuffer(row.data() - box.min.x, 1, 0);
            file.readPixels(y);
            for (const Imf::Rgba& pixel : row) {
                // Light is multiplied by its alpha.
                const float alpha = pixel.a, by = alpha > 0 ? 1 / alpha : 1;
                for (const float light : {float(pixel.r), float(pixel.g), float(pixel.b)}) {
                    if (own)
                        samples.set(at, light * by);
                    else
                        samples.bytes[at] = screen_byte(light * by);
                    ++at;
                }
                samples.set(at++, alpha);
            }
        }
        return picture;
    });
}

}  // namespace

const PictureFormat exr_format{
    1 << 14, [](std::string_view bytes) { return bytes.starts_with("\x76\x2f\x31\x01"); }, size, decode};
