/*
 * Times the splitting of a line of text and its full reading, on synthetic lines of growing
 * length. The reader and the line are built before the loop, so only Split or Read is counted.
 */
#include "Support/Hypotheses/LineReader.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

// Sixty letters, so many times over.
CTestLine MakeCleanLine(int repeats)
{
    std::u32string text;
    // The space that ends the phrase keeps the last word of one copy apart from the first word of
    // the next.
    for (int i = 0; i < repeats; ++i)
        text += U"Many warm mornings passed before William returned to the old green village ";
    return CTestLine(text);
}

void SplitLine(benchmark::State& state)
{
    CLineReader reader;
    const CTestLine text = MakeCleanLine(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(reader.Split(text.line));
}
BENCHMARK(SplitLine)->Arg(1)->Arg(4)->Arg(16)->Unit(benchmark::kMillisecond);

void ReadLine(benchmark::State& state)
{
    CLineReader reader;
    const CTestLine text = MakeCleanLine(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(reader.Read(text));
}
BENCHMARK(ReadLine)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel
