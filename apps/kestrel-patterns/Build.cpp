/*
 * Learns the pattern files of one sample set and saves them in a folder. The samples are rendered
 * and measured once, then three models learn from them at the same time: contour and raster
 * patterns on threads of their own, omnifont patterns on the calling thread. The threads only read
 * the shared samples and the omnifont geometry, which must therefore be ready before they start.
 * The omnifont file is finished last, because its limits and difference patterns depend on the
 * saved raster patterns. The italic file follows, unless the set is an addition.
 */
#include "Build.h"

#include "Images/Contours/ContourFeatures.h"
#include "Parallel.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Training/Calibration.h"
#include "Training/DifferenceTraining.h"
#include "Training/FeatureModel.h"
#include "Training/PatternTrainer.h"
#include "Training/RasterModel.h"
#include "Units.h"

#include <cstdio>

namespace Kestrel {
namespace {

// Later stages take 50 for a sure letter, 45 for a good one and 35 or less for none, and drop variants below 10.
// Learning gives distances the same meaning in every set: about half of the samples get 55 from the omnifont patterns,
// and one in thirty less than 45. A cell gets the highest confidence of any classifier, so the other two are held
// lower.
using CCurve = std::initializer_list<CCurvePoint>;
// Each point is a distance and then its confidence, in order of rising distance: here 88 gives 50
// and 300 gives 0.
const CCurve OmnifontCurve = { { 34, 55 }, { 88, 50 }, { 140, 45 }, { 170, 35 }, { 299, 10 }, { 300, 0 } };
// A contour distance has to be smaller than an omnifont one to earn the same confidence: 50 is
// reached at 60 here, but at 88 there.
const CCurve ContourCurve = { { 18, 55 }, { 60, 50 }, { 105, 45 }, { 170, 33 }, { 299, 10 }, { 300, 0 } };
const CCurve RasterCurve = { { 12, 55 }, { 66, 50 }, { 117, 45 }, { 250, 31 }, { 399, 10 }, { 400, 0 } };

// The share of a grapheme's samples whose reading counts as beyond doubt.
constexpr float DoubtlessShare = 0.7F;
constexpr CPreferenceWeights Preference{ .omnifontStep = -1, .omnifontConfidence = 2, .rasterConfidence = 1 };
// Small marks are told by their size and place, of which the patterns have seen only so much.
const CCurve SmallPunctuationCurve = { { 0, 30 }, { 3, 30 }, { 8, 20 }, { 14, 10 }, { 20, 0 } };

// Keeps references to the recipe and the set, so both must outlive the builder. It is made for a
// single call of Build.
class CSetBuilder {
public:
    CSetBuilder(const CRecipe& recipe, const CSampleSet& set, const std::string& folder);

    void Build();

private:
    const CRecipe& recipe_;
    const CSampleSet& set_;
    // Must be declared before omnifont_, which the constructor loads through it; members are
    // initialized in the order of their declaration.
    CUnit unit_;
    CPatternsManager files_;
    CSampleSource source_;
    std::vector<CSample> samples_;
    // Build fits the geometry before the threads start, and FinishOmnifont changes the rest after
    // they have ended. Changing it in between would be a data race with BuildContour.
    COmnifontData omnifont_;

    void Report(const char* stage) const { std::fprintf(stderr, "%s: %s\n", set_.GetTitle().c_str(), stage); }
    // A text type may take a kind of patterns from the "Normal" files, or have none of that kind.
    bool HasOwn(PatternsKind kind) const { return MapPatternsDataName(kind, set_.name) == set_.name; }
    // Trains the model in place and returns the distances of its letters, from which the callers
    // fit weights and limits. Ask the model for its published patterns only afterwards.
    CLetterDistances Train(IPatternModel& model) const;
    void BuildContour() const;
    void BuildRaster() const;
    void FinishOmnifont(const CFeaturePatternSet& learnt, const CLetterDistances& distances);
    void BuildItalic() const;
    void FitLimits(const CLetterDistances& distances, const CRasterPatterns& raster);
};

CSetBuilder::CSetBuilder(const CRecipe& recipe, const CSampleSet& set, const std::string& folder)
    : recipe_(recipe),
      set_(set),
      unit_(recipe, set, folder),
      files_(folder),
      source_(set),
      omnifont_(unit_.LoadOmnifont())
{
}

void CSetBuilder::Build()
{
    Report("rendering samples");
    samples_ = MeasureSamples(source_);
    // BuildContour and the omnifont model both use this geometry, so it must be fitted before
    // either begins.
    FitGeometry(omnifont_.geometry, unit_.Graphemes(), samples_, &CSample::normalizedGeometry);

    Report("learning patterns");
    // The future of std::async waits in its destructor. If the training below throws, both threads
    // still end before the samples and this builder go away.
    std::future<void> contour = std::async(
        std::launch::async, [&] { BuildContour(); });
    std::future<void> raster = std::async(std::launch::async, [&] { BuildRaster(); });
    CFeatureModel model(&CSample::omnifont, CCharacterFeatures::Count, omnifont_.geometry, omnifont_.patterns);
    const CLetterDistances distances = Train(model);
    // Waits for the thread and passes on its exception. The raster thread must also be done here,
    // since FinishOmnifont loads the raster patterns that it saves.
    contour.get();
    raster.get();

    Report("learning difference patterns");
    FinishOmnifont(model.Published(), distances);
    // An addition ends here and leaves the italic file as it is.
    if (!set_.addition.empty())
        return;
    if (HasOwn(PatternsKind::DiffItalic))
        BuildItalic();
}

CLetterDistances CSetBuilder::Train(IPatternModel& model) const
{
    CPatternTrainer trainer(model, source_, samples_, unit_.Graphemes());
    trainer.Train(set_.patterns);
    return trainer.MeasureLetters();
}

void CSetBuilder::BuildContour() const
{
    if (!HasOwn(PatternsKind::Contour))
        return;
    CContourData data = unit_.LoadContour();
    CFeatureModel model(&CSample::contour, ContourFeatureCount, omnifont_.geometry, data.patterns);
    // Train runs while the arguments are evaluated, so the model has learnt by the time the next
    // line takes its patterns.
    FitNormalizedWeights(data.normalizedWeights, Train(model));
    data.patterns = unit_.Merge(data.patterns, model.Published());
    data.confidence = ContourCurve;
    files_.Save(CContourPatterns(set_.name, std::move(data)));
}

void CSetBuilder::BuildRaster() const
{
    if (!HasOwn(PatternsKind::Raster))
        return;
    CRasterData data = unit_.LoadRaster();
    // Raster patterns have a geometry of their own, fitted to the cell geometry of the samples
    // instead of the normalized one.
    FitGeometry(data.geometry, unit_.Graphemes(), samples_, &CSample::cellGeometry);
    CRasterModel model(data.geometry, data.table);
    FitNormalizedWeights(data.normalizedWeights, Train(model));
    data.table = unit_.Merge(data.table, model.Published());
    data.confidence = RasterCurve;
    files_.Save(CRasterPatterns(set_.name, std::move(data)));
}

void CSetBuilder::FitLimits(const CLetterDistances& distances, const CRasterPatterns& raster)
{
    std::vector<CDistanceLimits>& limits = omnifont_.limits;
    for (const auto& [grid, ofGrapheme] : distances) {
        // The grid is the index, and the list only grows: grid 70 makes a list of 50 entries 71
        // long, and a later grid 20 leaves it so.
        limits.resize(std::max<size_t>(limits.size(), grid + 1));
        CDistanceLimits& own = limits[grid];
        // About 70 % of the grapheme's samples lie at this distance or nearer.
        own.omnifont = static_cast<int16_t>(GetQuantile(ofGrapheme, DoubtlessShare));
        // Raises the raster limit step by step until the normalized weight reaches about 70 of
        // 100. A missing weight counts as 100 and ends the search. The search starts from the
        // limit already there, so it can rise but not fall.
        while (raster.GetNormalizedWeight(grid, own.raster).value_or(100) < 100 * DoubtlessShare)
            ++own.raster;
    }
}

void CSetBuilder::FinishOmnifont(const CFeaturePatternSet& learnt, const CLetterDistances& distances)
{
    const CPatList graphemes(learnt.Graphemes());
    // Loads the raster patterns for the learnt graphemes only. If the set has its own, BuildRaster
    // must have saved them by now.
    const std::shared_ptr<const CRasterPatterns> raster = files_.Share<CRasterPatterns>(set_.name, &graphemes);
    omnifont_.confidence = OmnifontCurve;
    omnifont_.preference = Preference;
    omnifont_.smallPunctuationConfidence = SmallPunctuationCurve;
    FitNormalizedWeights(omnifont_.normalizedWeights, distances);
    FitLimits(distances, *raster);
    if (set_.differencePatterns > 0) {
        // The difference patterns are learnt from other samples than the patterns themselves,
        // hence the new seed. The factor sets how many: 20 samples and a factor of 2 make 40.
        CSampleSet fresh = set_;
        fresh.seed = MixBits(set_.seed + 1);
        fresh.samples *= set_.differencePatterns;
        // The copy is taken after the curves, weights and limits are set, so it reads with the
        // final figures. It holds only the newly learnt patterns, while the differences go
        // straight into omnifont_.
        COmnifontData alone = omnifont_;
        alone.patterns = learnt;
        TrainDifferencePatterns(omnifont_.differences, unit_.Graphemes(),
                                COmnifontPatterns(set_.name, std::move(alone), raster), CSampleSource(fresh));
    }
    // Merging has to wait until the difference patterns are learnt, as the copy above is meant to
    // hold the new patterns alone.
    omnifont_.patterns = unit_.Merge(omnifont_.patterns, learnt);
    std::fprintf(stderr, "%s: %d graphemes learnt; the file has %zu patterns and %d difference patterns\n",
                 set_.GetTitle().c_str(), unit_.Graphemes().GetCount(), omnifont_.patterns.Patterns().size(),
                 omnifont_.differences.GetCount());
    files_.Save(COmnifontPatterns(set_.name, omnifont_));
}

// Only ordinary type has an italic.
void CSetBuilder::BuildItalic() const
{
    // Other text types still get an italic file, made from nothing but the name.
    if (set_.name != "Normal") {
        files_.Save(CItalicDiffPatterns(set_.name));
        return;
    }
    // These samples come from two fixed sets of the recipe, not from the set being built, so a
    // recipe for \"Normal\" needs both.
    files_.Save(TrainItalicPatterns(set_.name, CSampleSource(recipe_.GetSet("upright")),
                                    CSampleSource(recipe_.GetSet("slanted"))));
}

} // namespace

void BuildPatterns(const CRecipe& recipe, const CSampleSet& set, const std::string& folder)
{
    CSetBuilder(recipe, set, folder).Build();
}

} // namespace Kestrel
