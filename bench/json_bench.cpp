#include <benchmark/benchmark.h>

#include "json/json.h"

static void json_parse(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(json::parse("[1,2,3]"));
}
BENCHMARK(json_parse);
