// Tracing: a drawing in black and white, beside potrace, with the points and the area of what each makes of it; and a
// photo's worth of colors.
#include <benchmark/benchmark.h>
#include <potracelib.h>

#include <climits>
#include <cmath>

#include "document/create.h"
#include "effects/trace.h"
#include "geometry/curve.h"
#include "render/region.h"

namespace {

constexpr int side = 1110;  // as many pixels as there are cells

// Stars and discs of many sizes.
const DecodedImage& logo() {
    // Drawn once, on the first call. Both black and white benchmarks call this before their loops,
    // so the rendering is not timed and both trace the same pixels.
    static const DecodedImage image = [] {
        Document document = new_default_document();
        for (int i = 0; i != 100; ++i) {
            const Point center{60.0 + i % 10 * 110, 60.0 + i / 10 * 110};
            // Runs from 10 to 49.6, less than half of the 110 between centers, so neighbors do not
            // touch.
            const double size = 10 + i * 0.4;
            Node node;
            if (i % 2)
                node.kind = ShapeObject{StarShape{center, size, size / 2, 5, 0}, {{Fill{.paint = Solid{}}}}};
            else
                node.kind = ShapeObject{
                    EllipseShape{grown({center.x, center.y, center.x, center.y}, size)}, {{Fill{.paint = Solid{}}}}};
            add_to_layer(document, 0, std::move(node));
        }
        // The opaque white ground is what trace_ours is told to leave out and what trace_potrace
        // leaves as zero bits.
        return straight_rgba(*render_region(document, {0, 0, side, side}, 1, {.background = Color{1, 1, 1, 1}}));
    }();
    return image;
}

void trace_ours(benchmark::State& state) {
    const TraceOptions options{.mode = TraceMode::black_white, .leave_out_white = true};
    const DecodedImage& image = logo();
    TracedImage traced;
    for (auto _ : state) traced = trace_image(image, options);
    double points = 0, area = 0;
    // A curve counts once, whatever its control points, and closing a contour adds no point.
    for (const PathElement& element : traced.paths[0].path) points += element.verb != Verb::close;
    // The shoelace formula on the flattened contours: half the cross product of each point with
    // the next, where the modulo joins the last to the first. The sum is signed, so a contour that
    // runs the other way, as a hole would, takes its area off.
    for (const Polyline& line : flatten(traced.paths[0].path, 0.001))
        for (std::size_t i = 0; i != line.points.size(); ++i)
            area += cross(line.points[i], line.points[(i + 1) % line.points.size()]) / 2;
    state.counters["points"] = points;
    state.counters["area"] = area;
}
BENCHMARK(trace_ours)->Name("trace/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void trace_potrace(benchmark::State& state) {
    // Rounded up to whole words: with 64 bits, 1110 pixels need (1110 + 63) / 64 = 18 words, and
    // the last 42 bits of a row stay unused.
    constexpr int word_bits = sizeof(potrace_word) * CHAR_BIT, words = (side + word_bits - 1) / word_bits;
    const DecodedImage& image = logo();
    double points = 0, area = 0;
    for (auto _ : state) {
        // Packing the pixels into bits is part of the timed work, as trace_image starts from the
        // same RGBA image.
        std::vector<potrace_word> map(std::size_t(words) * side);
        // potrace wants the leftmost pixel in the highest bit. With 64-bit words, x = 0 sets bit
        // 63 of the row's first word and x = 65 sets bit 62 of its second. Only the red byte is
        // compared, which is enough for a drawing in black and white.
        for (int y = 0; y != side; ++y)
            for (int x = 0; x != side; ++x)
                if (image.rgba[4 * (std::size_t(y) * side + x)] < 128)
                    map[y * words + x / word_bits] |= potrace_word(1) << (word_bits - 1 - x % word_bits);
        potrace_bitmap_t bitmap{side, side, words, map.data()};
        potrace_param_t* settings = potrace_param_default();
        potrace_state_t* traced = potrace_trace(settings, &bitmap);
        // Started afresh in each iteration, so that the counters tell of one tracing and not of
        // the sum.
        points = area = 0;
        for (const potrace_path_t* path = traced->plist; path; path = path->next) {
            // A corner segment is two straight lines by way of a vertex, so it counts as two
            // points; any other segment is a single curve.
            for (int i = 0; i != path->curve.n; ++i) points += path->curve.tag[i] == POTRACE_CORNER ? 2 : 1;
            // potrace gives a hole's area without a minus and marks it by its sign instead.
            area += path->sign == '+' ? path->area : -path->area;
        }
        potrace_state_free(traced);
        potrace_param_free(settings);
    }
    state.counters["points"] = points;
    state.counters["area"] = area;
}
BENCHMARK(trace_potrace)->Name("trace/potrace")->Unit(benchmark::kMillisecond)->UseRealTime();

// 8 megapixels of soft colors with a camera's noise.
void trace_photo(benchmark::State& state) {
    DecodedImage image{3456, 2304, {}};
    std::uint32_t random = 1;
    for (std::uint32_t y = 0; y != image.height; ++y)
        for (std::uint32_t x = 0; x != image.width; ++x) {
            // A linear congruential step that wraps at 32 bits. With its fixed seed, every run
            // gets the same noise.
            random = random * 1664525 + 1013904223;
            // The quotient lies in [0, 1), so the noise lies in [-30, 30).
            const double u = x / 300.0, v = y / 300.0, noise = random / 0x1p32 * 60 - 30;
            // One wave each for red, green and blue. The values stay between 128 - 90 - 30 = 8 and
            // 128 + 90 + 30 = 248, so the cast to a byte never overflows.
            for (const double wave : {u + 2 * std::sin(v), v * 1.7 + std::sin(u * 3), u * v / 4})
                image.rgba.push_back(static_cast<std::uint8_t>(128 + 90 * std::sin(wave) + noise));
            image.rgba.push_back(255);
        }
    for (auto _ : state)
        benchmark::DoNotOptimize(trace_image(image, {.colors = 24, .detail = 80, .smooth = 35, .specks = 6}));
}
BENCHMARK(trace_photo)->Name("trace/photo")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
