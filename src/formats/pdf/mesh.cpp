#include "formats/pdf/mesh.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t side = 7, most_points = side * side, most_corners = 200'000;

enum Kind : int { surface = 1, triangles = 4, lattice = 5, patches = 6, tensors = 7 };

class Mesh {
public:
    Mesh(PdfFile& file, const PdfDictionary& shading) : file_(file), shading_(shading) {
        spots_ = PdfSpotInks::load(file, file.get(shading, "ColorSpace"));
        function_ = PdfFunction::load(file, file.get(shading, "Function"));
    }

    // Its colour is a function of the place.
    void read_surface() {
        std::vector<double> domain = pdf_numbers(file_, shading_, "Domain");
        const std::vector<double> n = pdf_numbers(file_, shading_, "Matrix");
        if (domain.size() != 4) domain = {0, 1, 0, 1};
        const Transform place = n.size() == 6 ? Transform{n[0], n[1], n[2], n[3], n[4], n[5]} : Transform();
        if (!function_) return;
        for (std::size_t i = 0; i != most_points; ++i) {
            const double x = std::lerp(domain[0], domain[1], (double(i % side) + 0.5) / side);
            const double y = std::lerp(domain[2], domain[3], (double(i / side) + 0.5) / side);
            add(place * Point{x, y}, std::array{x, y});
        }
    }

    // Its corners stand in a stream of bits.
    void read_corners(Kind kind, std::string_view data) {
        const auto setting = [&](const char* key) {
            return static_cast<int>(std::clamp(file_.get(shading_, key).number().value_or(0), 0.0, 32.0));
        };
        const int place_bits = setting("BitsPerCoordinate"), color_bits = setting("BitsPerComponent");
        const int flag_bits = kind == lattice ? 0 : setting("BitsPerFlag");
        const std::vector<double> decode = pdf_numbers(file_, shading_, "Decode");
        if (decode.size() < 6 || place_bits == 0 || color_bits == 0) return;
        const std::size_t channels = decode.size() / 2 - 2;
        Bits bits{data};
        while (!bits.at_end() && points_.size() < most_corners) {
            const bool joined = bits.take(flag_bits) >= 1;  // shares some corners with the one before
            std::size_t points = 1, colors = 1;
            if (kind == patches) points = joined ? 8 : 12, colors = joined ? 2 : 4;
            if (kind == tensors) points = joined ? 12 : 16, colors = joined ? 2 : 4;
            std::vector<Point> places;
            for (std::size_t i = 0; i != points; ++i) {
                const double x = bits.take(place_bits, decode[0], decode[1]);
                places.push_back({x, bits.take(place_bits, decode[2], decode[3])});
            }
            for (std::size_t corner = 0; corner != colors; ++corner) {
                std::vector<double> numbers;
                for (std::size_t i = 0; i != channels; ++i)
                    numbers.push_back(bits.take(color_bits, decode[4 + 2 * i], decode[5 + 2 * i]));
                // Three points of the edge lead from one corner to the next.
                add(places[std::min(colors == 2 ? 3 * corner + 2 : 3 * corner, points - 1)], numbers);
            }
            if (kind == triangles || kind == patches || kind == tensors) bits.finish_byte();
        }
    }

    // So many points that the colours can still be told apart.
    std::optional<FreeformGradient> gradient() const {
        if (points_.empty()) return {};
        FreeformGradient made;
        const std::size_t count = std::min(points_.size(), most_points);
        for (std::size_t i = 0; i != count; ++i) made.points.push_back(points_[i * points_.size() / count]);
        return made;
    }

private:
    struct Bits {
        std::string_view data;
        std::size_t at = 0;

        bool at_end() const { return at / 8 >= data.size(); }
        double take(int count) {
            double value = 0;
            for (; count; --count, ++at)
                value = value * 2 + (at_end() ? 0 : static_cast<std::uint8_t>(data[at / 8]) >> (7 - at % 8) & 1);
            return value;
        }
        double take(int count, double from, double to) {
            return from + take(count) * (to - from) / (std::exp2(count) - 1);
        }
        void finish_byte() { at = (at + 7) / 8 * 8; }
    };

    void add(Point at, std::span<const double> numbers) {
        const std::vector<double> found =
            function_ ? (*function_)(numbers) : std::vector(numbers.begin(), numbers.end());
        points_.push_back({at, spots_ ? spots_->color(found) : pdf_color(found)});
    }

    PdfFile& file_;
    const PdfDictionary& shading_;
    std::shared_ptr<const PdfSpotInks> spots_;
    std::optional<PdfFunction> function_;
    std::vector<FreeformPoint> points_;
};

}  // namespace

std::optional<FreeformGradient> load_pdf_mesh(PdfFile& file, const PdfObject& shading) {
    if (!shading.dictionary()) return {};
    const auto kind =
        static_cast<Kind>(std::clamp(file.get(*shading.dictionary(), "ShadingType").number().value_or(0), 0.0, 8.0));
    Mesh mesh(file, *shading.dictionary());
    if (kind == surface) {
        mesh.read_surface();
    } else if (const auto* stream = std::get_if<PdfStream>(&shading); stream && kind >= triangles && kind <= tensors) {
        const auto data = file.decode(*stream);
        if (data && file.spend(8 * data->size())) mesh.read_corners(kind, *data);
    }
    return mesh.gradient();
}
