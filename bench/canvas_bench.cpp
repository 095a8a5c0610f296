// The canvas with 10,000 varied objects, in a window of 1,920 × 1,080, through the real editor.
#include <benchmark/benchmark.h>

#include "document/hits.h"
#include "editor/canvas/tiles.h"
#include "editor/editor_testing.h"
#include "gui/element/window_parts.h"
#include "gui/platform/headless.h"
#include "varied_drawing.h"

namespace {

struct Opened {
    gui::Stage stage{{1920, 1080}};
    gui::Entity<Editor> editor = gui::make<Editor>();

    explicit Opened(DocumentState drawing) {
        editor->tabs.push_back(std::make_unique<OpenDocument>(DocumentTab(std::move(drawing))));
        editor->active_tab = 0;
        stage.open(gui::make<CanvasWindow>(editor));
        stage.advance(200);
    }
    // One frame as the display asks for it, without waiting for tiles.
    void frame() {
        stage.platform().time += 16;
        stage.window().parts().draw();
    }
};

// What the main thread worked. Waiting for a busy machine does not count.
double thread_time() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// The median and the slowest of the frames, in milliseconds.
template <class Change>
void measure_frames(benchmark::State& state, Change change) {
    Opened opened(varied_drawing(10'000, 1));
    std::vector<double> times;
    for (auto _ : state) {
        const double start = thread_time();
        change(opened);
        opened.frame();
        times.push_back(thread_time() - start);
    }
    std::ranges::sort(times);
    state.counters["median_ms"] = times[times.size() / 2];
    state.counters["slowest_ms"] = times.back();
}

void canvas_pan(benchmark::State& state) {
    int step = 0;
    measure_frames(state, [&](Opened& opened) {
        const double by = step++ / 100 % 2 ? -17 : 17;
        opened.editor->view.pan_by({by, by / 2});
        opened.editor->notify();
    });
}
BENCHMARK(canvas_pan)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(300);

void canvas_zoom(benchmark::State& state) {
    int step = 0;
    measure_frames(state, [&](Opened& opened) {
        opened.editor->view.wheel_zoom(step++ / 60 % 2 ? -10 : 10, {900, 500});
        opened.editor->notify();
    });
}
BENCHMARK(canvas_zoom)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(300);

// From the drawing in memory to its whole picture.
void canvas_open(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        DocumentState drawing = varied_drawing(10'000, 1);
        state.ResumeTiming();
        Opened opened(std::move(drawing));
        if (!opened.editor->tiles->complete()) state.SkipWithError("not complete");
    }
}
BENCHMARK(canvas_open)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

// An arrow key, until the tiles are new.
void canvas_nudge(benchmark::State& state) {
    Opened opened(varied_drawing(10'000, 1));
    opened.stage.window().focus(opened.editor->canvas_focus);
    opened.editor->select({opened.editor->objects().query_rect({500, 500, 600, 600})[0].owner});
    opened.stage.key("right");
    for (auto _ : state) opened.stage.key("right");
}
BENCHMARK(canvas_nudge)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(50);

}  // namespace
