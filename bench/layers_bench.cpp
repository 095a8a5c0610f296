// The list of layers beside a drawing of 10 and of 100,000 objects: its frames must hardly differ.
#include <benchmark/benchmark.h>

#include "document/paints.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/panels/layers.h"
#include "gui/platform/headless.h"
#include "gui/window/window_parts.h"

namespace {

struct Panel : gui::View {
    explicit Panel(gui::Entity<Editor> editor) : editor(std::move(editor)) {}
    gui::Entity<Editor> editor;

    gui::El render(gui::Window& window) override {
        editor->window = &window;
        return gui::col().w(304).h(700).add(layers_panel(*editor));
    }
};

std::vector<Node> lines(benchmark::State& state) {
    std::vector<Node> all(static_cast<std::size_t>(state.range()));
    for (Node& node : all) node.kind = PathObject{{move_to({}), line_to({10, 10})}, {}, plain_fill({0, 0, 0, 1})};
    return all;
}

struct Opened {
    TestEditor editor;
    explicit Opened(benchmark::State& state) : editor(lines(state)) {
        editor.stage.open(gui::make<Panel>(editor.entity));
    }
    void frame() {
        editor->notify();
        editor.stage.platform().time += 16;
        editor.stage.settle();
    }
};

void sizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->Arg(10)->Arg(100'000);
}

void layers_frame(benchmark::State& state) {
    Opened opened(state);
    for (auto _ : state) opened.frame();
}
BENCHMARK(layers_frame)->Apply(sizes);

void layers_frame_after_edit(benchmark::State& state) {
    Opened opened(state);
    for (Id id = 2; auto _ : state) {
        state.PauseTiming();
        edit(*opened.editor, "Opacity", [&](Edit& e) { find_node_mut(e.drawing(), id)->opacity /= 2; });
        id = id == 11 ? 2 : id + 1;
        state.ResumeTiming();
        opened.frame();
    }
}
BENCHMARK(layers_frame_after_edit)->Apply(sizes);

void layers_frame_all_selected(benchmark::State& state) {
    Opened opened(state);
    std::vector<Id> all;
    for (const auto& node : *children(*opened.editor.drawing().layers[0])) all.push_back(node->id);
    opened.editor->select(std::move(all));
    for (auto _ : state) opened.frame();
}
BENCHMARK(layers_frame_all_selected)->Apply(sizes);

}  // namespace
