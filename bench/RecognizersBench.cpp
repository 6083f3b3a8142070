/*
 * Times three kinds of work on single letters: tracing their contours, calculating contour
 * features and matching them against the cache. The letters are cut from a rendered page before
 * the loop starts, and the count of processed items turns each time into letters per second.
 */
#include "Images/Contours/ContourFeatures.h"
#include "Images/Contours/ContourImage.h"
#include "Patterns/Cache/Cache.h"
#include "Rendering/RenderedText.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

constexpr std::u32string_view Line =
    U"Alice was beginning to get very tired of sitting by her sister on the bank, and of having nothing to do";

// Fifty such lines, of 82 letters each, fill an A4 page at 300 dpi.
CRenderedText RenderLines(int64_t count)
{
    // Starting with one line puts the break between lines and not after the last; a count below 2
    // still gives one line.
    std::u32string text(Line);
    for (int64_t line = 1; line < count; ++line)
        text += U'\n' + std::u32string(Line);
    return RenderText(CTypeface("PTF55F.ttf"), text, { .pointSize = 11 }, TypicalScan(1));
}

std::vector<CMetricImage> CutLetters(const CRenderedText& page)
{
    std::vector<CMetricImage> cells;
    // The cells come out in reading order, which CacheMatchOfAllLetters needs to pair them with
    // the text. The base line is made relative to the crop: 120 on the page with a box top of 95
    // gives 25.
    for (const CRenderedLine& line : page.lines)
        for (const CRenderedLetter& letter : line.letters)
            cells.emplace_back(page.image.Crop(letter.box), letter.box, line.baseLine - letter.box.top, line.xHeight);
    return cells;
}

void ContoursOfAllLetters(benchmark::State& state)
{
    const std::vector<CMetricImage> cells = CutLetters(RenderLines(state.range(0)));
    for (auto _ : state)
        for (const CMetricImage& cell : cells)
            benchmark::DoNotOptimize(CContourImage(cell.image).GetBlackArea());
    state.SetItemsProcessed(state.iterations() * std::ssize(cells));
}
BENCHMARK(ContoursOfAllLetters)->Arg(50)->Arg(200)->Unit(benchmark::kMillisecond);

void ContourFeaturesOfAllLetters(benchmark::State& state)
{
    const std::vector<CMetricImage> cells = CutLetters(RenderLines(50));
    for (auto _ : state)
        for (const CMetricImage& cell : cells)
            benchmark::DoNotOptimize(CalculateContourFeatures(cell));
    state.SetItemsProcessed(state.iterations() * std::ssize(cells));
}
BENCHMARK(ContourFeaturesOfAllLetters)->Unit(benchmark::kMillisecond);

// The cache has learned the first ten lines and reads the whole page.
void CacheMatchOfAllLetters(benchmark::State& state)
{
    const std::vector<CMetricImage> cells = CutLetters(RenderLines(50));
    std::u32string letters(Line);
    // Cells and characters are paired by index, so the spaces, which have no cell to pair with,
    // must go. The 83 characters left include the comma, and index 83 is again the A, now of the
    // second line.
    std::erase(letters, U' ');
    CCache cache;
    CRecResult result;
    for (size_t index = 0; index < 10 * letters.size(); ++index) {
        // The cast to char loses nothing, because the text is plain ASCII.
        const GridId grid = GetGridByName(std::string(1, static_cast<char>(letters[index % letters.size()])));
        // Each cell is first matched with learning on and then confirmed with the letter it was
        // rendered from.
        cache.CollectMatches(cells[index], CGridSet::AllValid(), false, CacheLearning::On, result);
        cache.Confirm(cells[index], nullptr, nullptr, { .grid = grid });
    }
    for (auto _ : state) {
        for (const CMetricImage& cell : cells) {
            // Clearing keeps the memory, so the loop need not allocate it anew for each cell.
            result.clear();
            cache.CollectMatches(cell, CGridSet::AllValid(), false, CacheLearning::Off, result);
        }
    }
    state.SetItemsProcessed(state.iterations() * std::ssize(cells));
    state.counters["patterns"] = static_cast<double>(cache.GetPatternIds(false).size());
}
BENCHMARK(CacheMatchOfAllLetters)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel
