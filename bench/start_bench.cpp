// From the first line of the program to a window that shows a drawing of 100 objects, or the start screen, without a
// display.
#include <benchmark/benchmark.h>

#include "base/temporary_folder.h"
#include "editor/canvas/tiles.h"
#include "editor/editor.h"
#include "gui/test/stage.h"
#include "package/package.h"
#include "shell/launch.h"
#include "varied_drawing.h"

static void start(benchmark::State& state) {
    const TemporaryFolder home;
    const auto file = home.path / "drawing.qvec";
    if (!write_document_package(file, write_document_json(varied_drawing(100, 1), {}), false))
        return state.SkipWithError("the drawing can't be written");
    setenv("XDG_DATA_HOME", home.path.c_str(), 1);  // for the desktop's list of recent files
    for (auto _ : state) {
        gui::Stage stage({1360, 860});
        Launch start{.files = {file}, .folders = platform::Folders{.data = home.path}};
        start.state = std::async([&] { return load_app_state(home.path); });
        const auto editor = launch(start);
        do stage.settle();
        while (!editor->tiles || !editor->tiles->complete());
    }
}
BENCHMARK(start)->Unit(benchmark::kMillisecond);

static void start_screen(benchmark::State& state) {
    const TemporaryFolder home;
    for (auto _ : state) {
        gui::Stage stage({1360, 860});
        Launch start{.folders = platform::Folders{.data = home.path}};
        start.state = std::async([&] { return load_app_state(home.path); });
        const auto editor = launch(start);
        stage.settle();
    }
}
BENCHMARK(start_screen)->Unit(benchmark::kMillisecond);
