// What one cell costs in each classifier, with the patterns of all languages.

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Rendering/RenderedText.h"
#include "Support/ScopedSetting.h"

#include <benchmark/benchmark.h>

#include <deque>

namespace Kestrel {
namespace {

// Calls work(cell) once in each iteration, on one letter after another.
template <class Work>
void ForEachCell(benchmark::State& state, Work work)
{
    const CTypeface typeface("LiberationSerif-Regular.ttf");
    // Adding to the end of a deque leaves the cells already in it where they are, so a cell need
    // not be movable.
    std::deque<CRecognizerImage> cells;
    for (const char32_t& letter : std::u32string_view(U"Packmyboxwithfivedozenliquorjugs"))
        cells.emplace_back(RenderCell(typeface, { &letter, 1 }, {}, TypicalScan(letter)));
    size_t next = 0;
    // The text has 32 letters, so iteration 32 comes back to the P of iteration 0. Whatever a cell
    // keeps from its first use is then paid for only once.
    for (auto _ : state)
        benchmark::DoNotOptimize(work(cells[next++ % cells.size()]));
}

template <class Store>
const Store& GetStore()
{
    // Each instance of the template has its own manager, built at the first call and kept until
    // the process ends, so the returned reference outlives the benchmark. Callers fetch the store
    // before ForEachCell, which keeps the loading out of the measured time.
    static CRecognizerPatternsManager manager;
    return manager.GetPatterns<Store>({});
}

void CharacterFeatures(benchmark::State& state)
{
    ForEachCell(
        state, [](const CRecognizerImage& cell) { return CalculateFeatures(cell.GetGraphemeImage()); });
}
BENCHMARK(CharacterFeatures);

void OmnifontSearch(benchmark::State& state)
{
    const CFeaturePatternSet& patterns = GetStore<COmnifontPatterns>().Data().patterns;
    ForEachCell(state, [&](const CRecognizerImage& cell) {
        return patterns.FindNearestPatterns(GetFeatures(cell), OmnifontDistanceLimit);
    });
}
BENCHMARK(OmnifontSearch);

void RasterScan(benchmark::State& state)
{
    const CRasterPatterns& store = GetStore<CRasterPatterns>();
    // Kept outside the loop so that its memory is used again for the next cell.
    std::vector<CRasterMatch> matches;
    ForEachCell(state, [&](const CRecognizerImage& cell) {
        store.Data().table.FindMatches(cell.GetStretchedImage(store.GetStretchKey()), matches);
        return matches.size();
    });
}
BENCHMARK(RasterScan);

// The raster answers of a cell's rivals, by generated code and by the portable routine.
void RasterAnswers(benchmark::State& state, const char* isCodeGenerated)
{
    // Declared first, so it is in place before the store is fetched and any code is made, and it
    // is destroyed last.
    const CScopedSetting setting("JitCodeEnabled", isCodeGenerated);
    const CRasterPatterns& store = GetStore<CRasterPatterns>();
    ForEachCell(state, [&](const CRecognizerImage& cell) {
        // Made once for a cell and shared by the five searches below, so one iteration costs one
        // making and five searches.
        const CRasterCompareCode code = store.MakeCompareCode(cell);
        int sum = 0;
        for (const GridId grid : "C O e a S"_grids)
            sum += store.FindBestPattern(grid, cell, code).distance;
        return sum;
    });
}
BENCHMARK_CAPTURE(RasterAnswers, Generated, "true");
BENCHMARK_CAPTURE(RasterAnswers, Portable, "false");

void LoadPatterns(benchmark::State& state)
{
    // A new manager in each iteration has to load everything again; its destruction is part of the
    // time too.
    for (auto _ : state)
        CRecognizerPatternsManager().PreloadPatterns({});
}
BENCHMARK(LoadPatterns)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel
