// Reading and writing the drawing of a large document.json.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <random>

#include "document/state.h"

namespace {

// Curved objects with a fill and a stroke, and a text in every tenth place.
Document large_drawing(std::size_t objects) {
    std::mt19937 random(1);
    const auto number = [&] { return static_cast<double>(random() % 1'000'000) / 1000; };
    const auto point = [&] { return Point{number(), number()}; };
    const auto color = [&] { return Color{static_cast<float>(number() / 1000), 0.5f, 0.25f, 1}; };

    Document drawing;
    drawing.artboards.push_back({"Page", {0, 0, 612, 792}, {}});
    Layer layer;
    for (Id id = 2; id != objects + 2; ++id) {
        Node node;
        node.id = id;
        Appearance appearance{{Fill{.paint = Solid{color()}}}};
        if (id % 10 == 0) {
            const Paragraph paragraph{{}, {{"The quick brown fox", {.family = "Inter", .size = 12}}}};
            node.kind = TextObject{PointFrame{point()}, {paragraph}, false, appearance};
        } else {
            Path path{move_to(point())};
            for (int i = 0; i != 12; ++i) path.push_back(cubic_to(point(), point(), point()));
            path.push_back(close_path());
            Stroke stroke;
            stroke.paint = Solid{color()};
            appearance.items.push_back(stroke);
            node.kind = PathObject{std::move(path), FillRule::non_zero, appearance};
        }
        layer.children.push_back(std::move(node));
    }
    Node top;
    top.id = 1;
    top.kind = std::move(layer);
    drawing.layers.push_back(std::move(top));
    drawing.next_id = objects + 2;
    return drawing;
}

const Document& drawing() {
    static const Document drawing = large_drawing(56'000);
    return drawing;
}

void json_read(benchmark::State& state) {
    const std::string text = json::write(drawing(), json::native);
    // Freed memory stays in the program, or this would measure how fast the system gives it out again.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    benchmark::DoNotOptimize(json::read<Document>(text, json::native));
    for (auto _ : state) benchmark::DoNotOptimize(json::read<Document>(text, json::native));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(json_read)->Unit(benchmark::kMillisecond);

void json_write(benchmark::State& state) {
    std::size_t size = 0;
    for (auto _ : state) size = json::write(drawing(), json::native).size();
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * size));
    state.counters["size"] = static_cast<double>(size);
}
BENCHMARK(json_write)->Unit(benchmark::kMillisecond);

}  // namespace
