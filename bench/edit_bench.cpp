// One object among many is changed, and the change undone: what an edit costs must not grow with the drawing.
#include <benchmark/benchmark.h>

#include <random>

#include "document/create.h"
#include "document/history.h"
#include "document/tree.h"

namespace {

DocumentState drawing_of(std::size_t objects) {
    Document document = new_default_document();
    std::mt19937 random(1);
    const auto point = [&] {
        return Point{static_cast<double>(random() % 2000), static_cast<double>(random() % 2000)};
    };
    for (std::size_t i = 0; i != objects; ++i) {
        PathObject object;
        object.path.push_back(move_to(point()));
        for (int curve = 0; curve != 6; ++curve) object.path.push_back(cubic_to(point(), point(), point()));
        object.path.push_back(close_path());
        object.appearance.items = {Fill{Solid{{1, 0, 0, 1}}}, Stroke{}};
        Node node;
        node.id = document.next_id++;
        node.kind = std::move(object);
        add_to_layer(document, 0, std::move(node));
    }
    return DocumentState(std::move(document));
}

// As a command does it: copies the state, finds the object, changes it and commits.
void change_one(History& history, Id id, float opacity) {
    DocumentState edited = history.state();
    find_node_mut(edited.drawing, id)->opacity = opacity;
    history.commit("Opacity", std::move(edited), {id}, {});
}

void edit(benchmark::State& state) {
    const std::size_t objects = state.range(0);
    History history(drawing_of(objects));
    history.budget = 32 << 20;     // as late in a long day: every new step drops an old one
    change_one(history, 2, 0.5f);  // the first edit learns where everything is
    std::mt19937 random(2);
    float opacity = 0;
    for (auto _ : state) change_one(history, 2 + random() % objects, opacity += 1e-6f);
    state.counters["step_bytes"] = static_cast<double>(history.steps.back().size);
}
BENCHMARK(edit)->Name("edit")->Arg(1000)->Arg(100000);

void undo(benchmark::State& state) {
    const std::size_t objects = state.range(0);
    History history(drawing_of(objects));
    std::mt19937 random(2);
    for (int step = 0; step != 1000; ++step) change_one(history, 2 + random() % objects, 1e-4f * (step + 1));
    // Back and forth, and each time something is looked up as the editor does after it.
    for (auto _ : state) {
        if (!history.undo({}))
            while (history.redo({})) benchmark::DoNotOptimize(find_node(history.state().drawing, 2));
        benchmark::DoNotOptimize(find_node(history.state().drawing, 2));
    }
}
BENCHMARK(undo)->Name("undo")->Arg(1000)->Arg(100000);

}  // namespace
