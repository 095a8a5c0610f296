/*
 * Times text layout in three ways: one long paragraph broken into lines, a thousand short labels
 * that are only itemized, and the first paragraph of a fresh process. For the last, the program
 * starts itself again with FIRST_PARAGRAPH set. A static initializer then lays out one paragraph,
 * prints the seconds and exits before main runs, and the parent reads that number from a pipe.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "text/layout.h"

static const char* const sentence = "The quick brown fox jumps over the lazy dog, and nobody asks why it would. ";

static TextLayout lay_out(int characters) {
    std::string text;
    while (text.size() < static_cast<std::size_t>(characters)) text += sentence;
    // The cut may fall inside a word, but not inside a character, since the sentence is plain
    // ASCII.
    text.resize(characters);
    LayoutParagraph paragraph;
    paragraph.push(text, {.font = {"Inter"}});
    return layout_text_frame(text_layout_context(), {&paragraph, 1}, {.area = Rect{0, 0, 400, 100000}});
}

// 10,000 characters, in lines.
static void shape(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(lay_out(10000));
}
BENCHMARK(shape)->Unit(benchmark::kMillisecond);

static void labels(benchmark::State& state) {
    int number = 0;
    // The number runs on from one iteration to the next, so no label text comes back within a run.
    for (auto _ : state)
        for (int i = 0; i < 1000; ++i)
            benchmark::DoNotOptimize(itemize_paragraph(
                text_layout_context(),
                StyledText("Label " + std::to_string(++number), {.font = {"Inter"}, .size = 13})));
}
BENCHMARK(labels)->Unit(benchmark::kMillisecond);

// This program again, as a new process that only tells how long its first paragraph took.
static const bool is_first_paragraph = [] {
    if (!std::getenv("FIRST_PARAGRAPH")) return false;
    auto start = std::chrono::steady_clock::now();
    lay_out(500);
    std::printf("%f", std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    // _Exit neither flushes stdio nor runs destructors, so without this the parent could read
    // nothing.
    std::fflush(stdout);
    std::_Exit(0);
}();

static void first_paragraph(benchmark::State& state) {
    for (auto _ : state) {
        // popen runs a shell whose parent is this process, so $PPID leads to this very executable.
        std::unique_ptr<FILE, int (*)(FILE*)> process(popen("FIRST_PARAGRAPH=1 /proc/$PPID/exe", "r"), pclose);
        double seconds = 0;
        if (!process || std::fscanf(process.get(), "%lf", &seconds) != 1) return state.SkipWithError("no answer");
        // The child's own figure, which leaves out starting the process and the pipe.
        state.SetIterationTime(seconds);
    }
}
BENCHMARK(first_paragraph)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);
