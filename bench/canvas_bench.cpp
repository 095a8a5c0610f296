// The canvas with 10,000 varied objects, in a window of 1,920 × 1,080.
#include <benchmark/benchmark.h>

#include "render/region.h"
#include "varied_drawing.h"

static void canvas_tile(benchmark::State& state) {
    const DocumentState drawing = varied_drawing(10'000, 1);
    const Rect page = drawing.drawing.artboards.front().rect;
    const double scale = std::min(1800 / page.width(), 900 / page.height()) * state.range(0);
    std::vector<std::uint32_t> px(512 * 512);
    RenderOptions options{
        .pictures = std::make_shared<PictureCache>(), .background = Color{1, 1, 1, 1}, .artboards = true};
    const Point at = page.center() * scale;
    for (auto _ : state)
        render(drawing.drawing, {scale, 0, 0, scale, -at.x, -at.y}, {px.data(), 512, 512, 512}, options);
}
BENCHMARK(canvas_tile)->Unit(benchmark::kMillisecond)->Arg(1)->Arg(4)->Arg(16)->Arg(64);
