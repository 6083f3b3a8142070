#include "General/SimpleStore.h"

#include "General/Percentiles.h"
#include "General/RasterLearner.h"
#include "Patterns/Stores/PatternsManager.h"

#include <cmath>

namespace Kestrel {

void LearnSimpleStore(CSscPatterns& store, std::vector<CSampleGrapheme> graphemes,
                      const CGeneralSamples::CCellMaker& makeCell, const CFeatureSelection& features, int handicap)
{
    constexpr size_t FeatureCount = 192;
    constexpr CRasterShape Shape{ .stretching = StretchFlag::FitStrokes, .thresholdRows = 0 };

    CGridSet all;
    for (const CSampleGrapheme& grapheme : graphemes)
        all.Add(grapheme.grid);
    const CGeneralSamples samples(std::move(graphemes), makeCell, features, Shape);
    const std::vector<CCluster> clusters =
        FindClusters(samples, [](const CSampleGrapheme& grapheme) { return grapheme.patternCount; });
    const CFeatureStatistics statistics(samples, clusters);
    const CUniversalLearner learner(samples, statistics, clusters,
                                    statistics.ChooseColumns(samples.ToColumns(features), FeatureCount),
                                    TypicalUniversalDistance);
    store.SetUniversal(Calibrate(samples, learner, all, TypicalQuality - handicap,
                                 GetPatternsFileName(store.GetKind(), store.Name())));
    CRasterLearner(samples, clusters).Fill(store.Raster(), all, {}, handicap);
}

void BuildArabicPatterns(const CSampleSource& source, const std::string& folder)
{
    // These patterns learn nothing from wrong cuts and rate half a letter as highly as a whole one. So they are held
    // back, and decide only what the omnifont patterns cannot read.
    constexpr int Handicap = 17;

    std::vector<CSampleGrapheme> graphemes;
    std::vector<size_t> firstCells;
    for (size_t number = 0; number < source.GetLetterCount(); ++number) {
        const GridId grid = source.GetGrapheme(number);
        if (graphemes.empty() || graphemes.back().grid != grid) {
            const float patterns = source.Set().patterns * std::sqrt(source.Shapes().at(grid).frequency);
            graphemes.push_back({ .grid = grid, .patternCount = static_cast<int>(std::ceil(patterns)) });
            firstCells.push_back(number);
        }
        ++graphemes.back().sampleCount;
    }
    const auto makeCell = [&](size_t grapheme, int number) {
        return CSampleCell{ source.MakeCell(firstCells[grapheme] + number).image };
    };

    // The omnifont and the contour patterns have these measured anyway, and they tell where a letter stands on the
    // line.
    using enum FeatureFlag;
    CArabicPatterns store("Normal");
    LearnSimpleStore(
        store, std::move(graphemes), makeCell,
        SelectFeatures(AllFeatureKinds | FeatureFlags{ CharacterFamily, ContourBandFamily, ContourQuadrantFamily }),
        Handicap);
    CPatternsManager(folder).Save(store);
}

} // namespace Kestrel
