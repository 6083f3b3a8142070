#include "Cjk/CjkBuild.h"

#include "Cjk/CjkSampleSource.h"
#include "Cjk/LinePatterns.h"
#include "Cjk/PairRules.h"
#include "Cjk/SearchAids.h"
#include "Cjk/Stores/CjkCollectionPatterns.h"
#include "Cjk/ZeroLevels.h"
#include "General/Percentiles.h"
#include "General/SimpleStore.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Patterns/DFeatures/DerivedImages.h"
#include "Patterns/Stores/PatternsManager.h"

#include <cstdio>

namespace Kestrel {
namespace {

using enum FeatureFlag;

// All that is measured on the CJK adjusted image.
constexpr CFeatureDescriptor CjkFeatures{
    AllFeatureZones,
    AllFeatureKinds
        | FeatureFlags{ CjkBandFamily, CjkCentralBandFamily, CjkWaveFamily, BorderProfileFamily, FlatTriangleFamily,
                        DiagonalTriangleFamily, CjkZoneFamily, FourierFamily, ShiftedFourierFamily }
};
constexpr CRasterShape RasterShape{ 16, 16, StretchFlag::FitStrokes, 0 };

// What sets the two large stores apart.
struct CLevelDesign {
    size_t featureCount;
    int typicalDistance;
    int typicalQuality;
    CZeroLevelSize zeroLevels;
    CRasterScale rasterScale;
    CCjkFastRasterOptions fastRaster;
};

// A raster distance below 200 ends the search, so only the better half of the samples come so near.
constexpr CLevelDesign CjkLevel{
    320, TypicalUniversalDistance, TypicalQuality, { 300, 10, 100 }, { 210, 440, 400 }, {}
};
// It has one pattern for all faces. Its distances are large, so that it seldom spares the CJK level its search.
constexpr CLevelDesign FontLevel{ 128, 560, TypicalQuality - 2, { 100, 2.5F, 40 }, {}, { 370, 200, 600 } };
// The font level has raster templates only of graphemes that are so frequent.
constexpr float FontRasterFrequency = 2.5F;

// What sets the ideographs and the syllables apart.
struct CScriptDesign {
    const char* dataName;
    bool hasSimpleLevel;
    float distanceMargin;
    // Multiplies the votes of the zero levels. The scan of the syllables is the shortest.
    float voteFactor;
};

constexpr CScriptDesign Ideographs{ "Normal", true, 500, 1 };
// Syllables differ by short strokes whose place varies from face to face. Neither a template nor a linear rule sees
// those well, so both have less say.
constexpr CScriptDesign Syllables{ "Korean", false, 2000, 1.4F };

// A sure dash ends the search, so 一 would never be seen unless it were on the same level.
const CGridSet& DashLikeIdeographs()
{
    return "G+14E00"_grids;
}

class CCollectionBuilder {
public:
    CCollectionBuilder(const CSampleSet& set, const CCjkSampleSource& source, const std::string& folder);

    void Build();

private:
    const CSampleSet& set_;
    const CScriptDesign& script_;
    std::string name_;
    CPatternsManager files_;
    CGeneralSamples samples_;
    std::vector<CCluster> clusters_;
    CFeatureStatistics statistics_;
    CGridSet all_;
    CGridSet simple_;
    std::vector<CCluster> wholeGraphemes_;
    CRasterLearner rasters_;

    void Report(const char* stage) const { std::fprintf(stderr, "%s: %s\n", set_.name.c_str(), stage); }
    CUniversalLearner Learn(std::span<const CCluster> clusters, const CLevelDesign& design) const;
    void Fill(CCjkPatterns& store, const CUniversalLearner& learner, const CLevelDesign& design,
              const CGridSet& graphemes, const CGridSet& rasterGraphemes) const;
    void BuildFontLevel() const;
    void BuildSimpleLevel(const CUniversalLearner& learner, const CUniversalPatternsWithPercentile& cjk) const;
    void BuildCollection(const CUniversalLearner& learner);
};

const CScriptDesign& GetDesign(const CSampleSet& set)
{
    return set.name == Syllables.dataName ? Syllables : Ideographs;
}

CCollectionBuilder::CCollectionBuilder(const CSampleSet& set, const CCjkSampleSource& source, const std::string& folder)
    : set_(set),
      script_(GetDesign(set)),
      name_(script_.dataName),
      files_(folder),
      samples_(source.Graphemes(), std::bind_front(&CCjkSampleSource::MakeCell, &source), SelectFeatures(CjkFeatures),
               RasterShape),
      clusters_(FindClusters(samples_, &CSampleGrapheme::patternCount)),
      statistics_(samples_, clusters_),
      all_(source.ListGraphemes()),
      simple_(script_.hasSimpleLevel ? all_ - (CjkIdeographGraphemes() - DashLikeIdeographs()) : CGridSet()),
      wholeGraphemes_(
          FindClusters(samples_, [&](const CSampleGrapheme& grapheme) { return simple_.Has(grapheme.grid) ? 2 : 1; })),
      rasters_(samples_, wholeGraphemes_)
{
}

void CCollectionBuilder::Build()
{
    Report("learning the font level");
    BuildFontLevel();

    Report("learning the CJK level");
    const CUniversalLearner learner = Learn(clusters_, CjkLevel);
    CCjkPatterns cjk(name_);
    Fill(cjk, learner, CjkLevel, all_ - simple_, all_ - simple_);
    files_.Save(cjk);
    BuildSimpleLevel(learner, cjk.Universal());

    Report("learning the second level");
    const CGridSet& roots = files_.Share<CSscPatterns>(PartPatternsName)->Graphemes();
    const auto ruleCount = static_cast<size_t>(set_.differencePatterns * static_cast<float>(all_.GetCount()));
    files_.Save(CSecondLevelPatterns(
        name_,
        LearnSecondLevel(samples_, learner, { CjkFeatures, simple_, roots, ruleCount, script_.distanceMargin })));
    BuildCollection(learner);
}

CUniversalLearner CCollectionBuilder::Learn(std::span<const CCluster> clusters, const CLevelDesign& design) const
{
    const std::vector<int> columns = samples_.ToColumns(SelectFeatures(CjkFeatures));
    return { samples_, statistics_, clusters, statistics_.ChooseColumns(columns, design.featureCount),
             design.typicalDistance };
}

void CCollectionBuilder::Fill(CCjkPatterns& store, const CUniversalLearner& learner, const CLevelDesign& design,
                              const CGridSet& graphemes, const CGridSet& rasterGraphemes) const
{
    store.SetUniversal(Calibrate(samples_, learner, graphemes, design.typicalQuality, store.Name()));
    rasters_.Fill(store.Raster(), rasterGraphemes, design.rasterScale);
    CZeroLevelSize zeroLevels = design.zeroLevels;
    zeroLevels.votesPerGrapheme *= script_.voteFactor;
    store.SetSearchAids(LearnZeroLevels(samples_, statistics_, graphemes, zeroLevels),
                        LearnRasterNeighbours(samples_, statistics_, rasters_, rasterGraphemes, design.rasterScale),
                        design.fastRaster);
}

void CCollectionBuilder::BuildFontLevel() const
{
    CGridSet frequent;
    for (const CSampleGrapheme& grapheme : samples_.Graphemes())
        if (grapheme.frequency >= FontRasterFrequency)
            frequent.Add(grapheme.grid);
    CCjkFontPatterns font(name_);
    Fill(font.Inner(), Learn(wholeGraphemes_, FontLevel), FontLevel, all_, frequent);
    files_.Save(font);
}

void CCollectionBuilder::BuildSimpleLevel(const CUniversalLearner& learner,
                                          const CUniversalPatternsWithPercentile& cjk) const
{
    CSscPatterns simple(name_);
    if (!simple_.IsEmpty()) {
        // Both levels were learnt together, and with the same percentiles their variants can be compared.
        simple.SetUniversal({ learner.MakeHolder(simple_, cjk.holder.Selection().candidateBound), cjk.percentiles });
        rasters_.Fill(simple.Raster(), simple_, CjkLevel.rasterScale);
    }
    files_.Save(simple);
}

void CCollectionBuilder::BuildCollection(const CUniversalLearner& learner)
{
    CCjkCollectionPatterns collection(name_);
    collection.Initialize(files_, nullptr);
    collection.SetNeighbours(LearnNeighbours(samples_, learner));
    files_.Save(collection);
}

// The recipe's rules say which ideographs show each root.
void BuildRoots(const CSampleSet& set, const std::string& folder)
{
    const CCjkSampleSource source(set);
    const auto cutRoot = [&](size_t grapheme, int number) {
        const CRecognizerImage cell(source.MakeCell(grapheme, number).image);
        const CRecognizerImage* const root =
            GetDerivedImage(CjkImageInspector(), cell, MakeRootFeature(source.Graphemes()[grapheme].grid));
        return CSampleCell{ (root != nullptr ? *root : cell).GetMetricImage() };
    };
    const std::string name(PartPatternsName);
    CSscPatterns roots(name);
    LearnSimpleStore(
        roots, source.Graphemes(), cutRoot,
        SelectFeatures(
            { AllFeatureZones, AllFeatureKinds | FeatureFlags{ CjkBandFamily, CjkCentralBandFamily, CjkWaveFamily } }));
    const CPatternsManager files(folder);
    files.Save(roots);
    files.Save(CSecondLevelPatterns(name));
}

} // namespace

void BuildCjkPatterns(const CSampleSet& set, const std::string& folder)
{
    std::fprintf(stderr, "%s: rendering samples\n", set.name.c_str());
    if (set.name == "Roots")
        return BuildRoots(set, folder);
    const CCjkSampleSource source(set);
    CCollectionBuilder(set, source, folder).Build();
    BuildLinePatterns(source, GetDesign(set).dataName, folder);
}

} // namespace Kestrel
