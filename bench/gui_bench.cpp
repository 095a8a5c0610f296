// The interface's frames, on a wall of controls that fills a window of 1,920 × 1,080.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "gui/test/stage.h"
#include "gui/window/tree.h"
#include "gui/window/window_parts.h"

using namespace gui;

namespace {

struct Wall : View {
    int version = 0;

    El render(Window&) override {
        constexpr Hsla ink{0, 0, 0.1f, 1}, line{0, 0, 0.85f, 1};
        El all = col().bg(Hsla{0, 0, version % 2 ? 0.99f : 1.f, 1}).pad(8).gap(3);
        for (int r = 0; r < 36; ++r) {
            El cells = row().fill().gap(4);
            for (int c = 0; c < 20; ++c)
                cells.add(
                    row()
                        .id({"cell", r * 100 + c})
                        .fill()
                        .items(Center)
                        .pad_x(6)
                        .gap(4)
                        .radius(6)
                        .border(1, line)
                        .hover(look().bg(ink.alpha(0.08f)))
                        .on_click([] {})
                        .add(row().fill().ellipsis().add("Value " + std::to_string((r * 20 + c + version) % 997)),
                             icon("lock", 14)));
            all.add(cells);
        }
        return all;
    }
};

struct Fixture {
    Stage stage{{1920, 1080}};
    Entity<Wall> wall = stage.open<Wall>();
    Window::Parts& parts = stage.window().parts();
};

}  // namespace

// Builds, lays out and paints 2,900 elements to a scene.
static void frame(benchmark::State& state) {
    Fixture f;
    for (auto _ : state) {
        ++f.wall->version;
        f.parts.frame.build(*f.wall, f.parts.input);
        f.parts.frame.lay_out();
        paint(f.parts.frame, f.parts.input, 1, f.parts.scene);
    }
}
BENCHMARK(frame)->Unit(benchmark::kMillisecond);

static void hover(benchmark::State& state) {
    Fixture f;
    for (double x = 200; auto _ : state) {
        x = x == 200 ? 300 : 200;
        Mouse mouse;
        mouse.at = {x, 500};
        f.parts.mouse(mouse);
        f.parts.draw();
    }
}
BENCHMARK(hover)->Unit(benchmark::kMillisecond);

static void repaint(benchmark::State& state) {
    Fixture f;
    for (auto _ : state) {
        ++f.wall->version;
        f.parts.refresh();
        f.parts.draw();
    }
}
BENCHMARK(repaint)->Unit(benchmark::kMillisecond)->UseRealTime();

// From the start of a process to the first frame of its empty window, on the display at hand.
static void first_frame(benchmark::State& state) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("empty_window");
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        std::FILE* const window = popen(program.c_str(), "r");
        const bool shown = window && std::fgetc(window) != EOF;
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        if (window) pclose(window);
        if (!shown) return state.SkipWithError("no window opens");
        state.SetIterationTime(passed.count());
    }
}
BENCHMARK(first_frame)->Unit(benchmark::kMillisecond)->Iterations(10)->UseManualTime();
