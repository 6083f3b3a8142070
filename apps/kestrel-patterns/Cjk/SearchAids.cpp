#include "Cjk/SearchAids.h"

#include "Parallel.h"

#include <algorithm>
#include <map>

namespace Kestrel {
namespace {

// What the samples of one grapheme say about the patterns of another.
struct CApproach {
    int count = 0;
    int distance = CNeighbour::MaxDistance;

    void Add(int sampleDistance)
    {
        ++count;
        distance = std::min(distance, sampleDistance);
    }
};
// By the other grapheme.
using CApproaches = std::map<size_t, CApproach>;

CPatternsNeighbours MakeBase(const CGeneralSamples& samples, size_t listLength,
                             const std::function<CApproaches(size_t grapheme)>& findApproaches)
{
    const std::vector<CSampleGrapheme>& graphemes = samples.Graphemes();
    std::vector<CApproaches> approaches(graphemes.size());
    ParallelFor(graphemes.size(), 16, [&](size_t grapheme) { approaches[grapheme] = findApproaches(grapheme); });

    std::vector<std::vector<std::pair<int, CNeighbour>>> visitors(graphemes.size());
    for (size_t grapheme = 0; grapheme < graphemes.size(); ++grapheme)
        for (const auto& [other, approach] : approaches[grapheme])
            visitors[other].emplace_back(-approach.count, CNeighbour(graphemes[grapheme].grid, approach.distance));

    CPatternsNeighbours base("");
    for (size_t grapheme = 0; grapheme < graphemes.size(); ++grapheme) {
        std::ranges::sort(visitors[grapheme]);
        std::vector<CNeighbour> list;
        for (const auto& [rarity, neighbour] :
             std::span(visitors[grapheme]).first(std::min(listLength, visitors[grapheme].size())))
            list.push_back(neighbour);
        std::ranges::sort(list);
        if (!list.empty())
            base.AddEntry(CPatId(graphemes[grapheme].grid), list);
    }
    return base;
}

} // namespace

CPatternsNeighbours LearnNeighbours(const CGeneralSamples& samples, const CUniversalLearner& learner)
{
    constexpr size_t ListLength = 12;
    return MakeBase(samples, ListLength, [&](size_t grapheme) {
        CApproaches approaches;
        for (size_t sample = samples.First(grapheme); sample < samples.End(grapheme); ++sample) {
            const int bound = 3 * learner.Standings()[sample].ownDistance / 2;
            learner.ForEachNearRival(grapheme, sample, bound,
                                     [&](size_t rival, int distance) { approaches[rival].Add(distance); });
        }
        return approaches;
    });
}

// Here a grapheme is its own neighbour too, or the universal patterns would not rate it.
CPatternsNeighbours LearnRasterNeighbours(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                          const CRasterLearner& learner, const CGridSet& graphemes,
                                          const CRasterScale& scale)
{
    constexpr size_t ListLength = 4;
    constexpr size_t SampleCount = 32;
    // None farther than this is ever tried.
    constexpr int Bound = 250;
    return MakeBase(samples, ListLength, [&](size_t grapheme) {
        const auto isKept = [&](size_t index) { return graphemes.Has(samples.Graphemes()[index].grid); };
        CApproaches approaches;
        if (isKept(grapheme))
            approaches[grapheme] = { INT32_MAX, 0 };
        for (const size_t sample : samples.PickSamples(grapheme, SampleCount)) {
            const std::vector<uint8_t> pixels = samples.GetPixels(sample);
            for (const size_t rival : statistics.RivalsOf(grapheme))
                if (const int distance = isKept(rival) ? scale.Convert(learner.GetDistance(rival, pixels)) : Bound;
                    distance < Bound)
                    approaches[rival].Add(std::max(distance, 0));
        }
        return approaches;
    });
}

} // namespace Kestrel
