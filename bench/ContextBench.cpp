// The context stage alone, on graphs written as text: the cost of an ordinary word, and of the worst that noise can do.
#include "Support/Context/WrittenLine.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

void ReadGraph(benchmark::State& state, const std::string& notation)
{
    CContextStage stage("English");
    int64_t wordCount = 0;
    for (auto _ : state) {
        state.PauseTiming();
        CWrittenLine line(stage, notation);
        state.ResumeTiming();
        benchmark::DoNotOptimize(line.Read());
        wordCount += std::ssize(line.Words());
    }
    state.counters["per word"] =
        benchmark::Counter(wordCount, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void ContextOfProse(benchmark::State& state)
{
    ReadGraph(state, "|n t[h:53 b:47][e:52 c:49] su{[m:50]|[r:44][n:46]}{[m:52]|[r:45][n:41]}[e:54 c:46]r of |887, "
                     "w[h:51 b:45]i|e t[h:55 b:40]e gov[e:50 o:44]{[m:47]|[r:50][n:51]}ment [a:53 s:42]t "
                     "Krzy[w:50 v:38]ic[k:52 h:44]i was sti|| unde[c:52 e:50]i{[d:53]|[c:45][l:50]}ed,");
}
BENCHMARK(ContextOfProse)->Unit(benchmark::kMicrosecond);

// A hundred cuts, with many poor answers for every cell.
void ContextOfNoise(benchmark::State& state)
{
    std::string notation;
    for (int i = 0; i < 50; ++i)
        notation += "{[n:36 u:35 a:34 o:33 e:32 h:31]|[l:46 i:45 1:44 t:43 r:42 .:41][i:46 l:45 r:44 t:43 ':42 c:41]}";
    ReadGraph(state, notation);
}
BENCHMARK(ContextOfNoise)->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace Kestrel
