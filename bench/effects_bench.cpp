// Live effects: from the object to its picture, beside OpenCV, which blurs as many pixels as the screen shows; and the
// pass over a drawing while one object is dragged.
#include <benchmark/benchmark.h>

#include <opencv2/imgproc.hpp>

#include "document/create.h"
#include "document/tree.h"
#include "effects/expand.h"

namespace {

constexpr double zoom = 4;

Node star(double size, double shadow) {
    Node node{.id = 10};
    node.kind = ShapeObject{StarShape{{size / 2, size / 2}, size / 2, size / 4, 12, 0}, {{Fill{.paint = Solid{}}}}};
    node.effects = {ShadowEffect{.blur = shadow}};
    return node;
}

// The argument is how far the shadow spreads, in points.
void shadow_ours(benchmark::State& state) {
    Document document = new_default_document();
    add_to_layer(document, 0, star(400, static_cast<double>(state.range())));
    for (auto _ : state) benchmark::DoNotOptimize(expand_effects(document, {.scale = zoom}));
}
BENCHMARK(shadow_ours)->Name("shadow/ours")->Arg(8)->Arg(2)->Unit(benchmark::kMillisecond);

template <int type>
void shadow_opencv(benchmark::State& state) {
    cv::setNumThreads(1);
    const auto radius = static_cast<double>(state.range());
    const int side = static_cast<int>((400 + 3.2 * radius) * zoom);
    const cv::Mat picture(side, side, type, cv::Scalar(9));
    cv::Mat blurred;
    for (auto _ : state) cv::GaussianBlur(picture, blurred, {}, radius * zoom / 2, radius * zoom / 2);
}
BENCHMARK(shadow_opencv<CV_8UC1>)->Name("shadow/opencv")->Arg(8)->Unit(benchmark::kMillisecond);
BENCHMARK(shadow_opencv<CV_8UC4>)->Name("shadow/opencv with colors")->Arg(2)->Unit(benchmark::kMillisecond);

// One of 1,000 objects with shadows moves; the argument is how many objects there are in all.
void drag(benchmark::State& state) {
    Document document = new_default_document();
    const auto count = static_cast<int>(state.range());
    for (int i = 0; i != count; ++i) {
        Node node = star(100, 8);
        node.id = static_cast<Id>(10 + i);
        node.transform = translation({i % 300 * 120.0, i / 300 * 120.0});
        if (i % (count / 1000)) node.effects.clear();
        add_to_layer(document, 0, std::move(node));
    }
    document.next_id = 1'000'000;
    Expansion expansion;
    expansion.of(document, {.scale = 2});
    for (auto _ : state) {
        state.PauseTiming();
        Node& dragged = *find_node_mut(document, 10);
        dragged.transform = translation({1, 1}) * dragged.transform;
        state.ResumeTiming();
        benchmark::DoNotOptimize(expansion.of(document, {.scale = 2}));
    }
}
BENCHMARK(drag)->Name("effects/drag")->Arg(1000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace
