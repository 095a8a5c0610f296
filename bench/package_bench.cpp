// A drawing of 10,000 objects to the disk and back.
#include <benchmark/benchmark.h>

#include "base/temporary_folder.h"
#include "package/document_tab.h"
#include "varied_drawing.h"

static void package_save(benchmark::State& state) {
    const TemporaryFolder folder;
    const DocumentState drawing = varied_drawing(10'000, 1);
    for (auto _ : state)
        if (!write_document_package(folder.path / "a.qvec", write_document_json(drawing, {}), false))
            state.SkipWithError("not saved");
}
BENCHMARK(package_save)->Unit(benchmark::kMillisecond)->UseRealTime();

static void package_open(benchmark::State& state) {
    const TemporaryFolder folder;
    const auto path = folder.path / "a.qvec";
    if (!write_document_package(path, write_document_json(varied_drawing(10'000, 1), {}), false))
        state.SkipWithError("not saved");
    for (auto _ : state) benchmark::DoNotOptimize(open_package(path));
}
BENCHMARK(package_open)->Unit(benchmark::kMillisecond)->UseRealTime();
