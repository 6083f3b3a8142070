#include "Build.h"

#include "Images/Contours/ContourFeatures.h"
#include "Parallel.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Training/Calibration.h"
#include "Training/DifferenceTraining.h"
#include "Training/FeatureModel.h"
#include "Training/PatternTrainer.h"
#include "Training/RasterModel.h"

#include <cstdio>

namespace Kestrel {
namespace {

// Later stages take 50 for a sure letter, 45 for a good one and 35 or less for none, and drop variants below 10.
// Learning gives distances the same meaning in every set: about half of the samples get 55 from the omnifont patterns,
// and one in thirty less than 45. A cell gets the highest confidence of any classifier, so the other two are held
// lower.
using CCurve = std::initializer_list<CCurvePoint>;
const CCurve OmnifontCurve = { { 34, 55 }, { 88, 50 }, { 140, 45 }, { 170, 35 }, { 299, 10 }, { 300, 0 } };
const CCurve ContourCurve = { { 18, 55 }, { 60, 50 }, { 105, 45 }, { 170, 33 }, { 299, 10 }, { 300, 0 } };
const CCurve RasterCurve = { { 12, 55 }, { 66, 50 }, { 117, 45 }, { 250, 31 }, { 399, 10 }, { 400, 0 } };

// The share of a grapheme's samples whose reading counts as beyond doubt.
constexpr float DoubtlessShare = 0.7F;
constexpr CPreferenceWeights Preference{ .omnifontStep = -1, .omnifontConfidence = 2, .rasterConfidence = 1 };
// Small marks are told by their size and place, of which the patterns have seen only so much.
const CCurve SmallPunctuationCurve = { { 0, 30 }, { 3, 30 }, { 8, 20 }, { 14, 10 }, { 20, 0 } };

class CSetBuilder {
public:
    CSetBuilder(const CRecipe& recipe, const CSampleSet& set, const std::string& folder);

    void Build();

private:
    const CRecipe& recipe_;
    const CSampleSet& set_;
    CPatternsManager files_;
    CSampleSource source_;
    std::vector<CSample> samples_;
    CGeometryTable normalizedGeometry_;
    CLetterDistances omnifontDistances_;

    void Report(const char* stage) const { std::fprintf(stderr, "%s: %s\n", set_.name.c_str(), stage); }
    // A text type may take a kind of patterns from the "Normal" files, or have none of that kind.
    bool HasOwn(PatternsKind kind) const { return MapPatternsDataName(kind, set_.name) == set_.name; }
    CLetterDistances Train(IPatternModel& model) const;
    COmnifontData TrainOmnifont();
    void BuildContour() const;
    void BuildRaster() const;
    void FinishOmnifont(COmnifontData data);
    void BuildItalic() const;
    std::vector<CDistanceLimits> FitLimits(const CRasterPatterns& raster) const;
};

CSetBuilder::CSetBuilder(const CRecipe& recipe, const CSampleSet& set, const std::string& folder)
    : recipe_(recipe), set_(set), files_(folder), source_(set)
{
}

void CSetBuilder::Build()
{
    Report("rendering samples");
    samples_ = MeasureSamples(source_);
    normalizedGeometry_ = FitGeometry(samples_, &CSample::normalizedGeometry);

    Report("learning patterns");
    std::future<void> contour = std::async(
        std::launch::async, [&] { BuildContour(); });
    std::future<void> raster = std::async(std::launch::async, [&] { BuildRaster(); });
    COmnifontData omnifont = TrainOmnifont();
    contour.get();
    raster.get();

    Report("learning difference patterns");
    FinishOmnifont(std::move(omnifont));
    if (HasOwn(PatternsKind::DiffItalic))
        BuildItalic();
    if (HasOwn(PatternsKind::StructCode))
        files_.Save(CStructCode(set_.name));
    if (HasOwn(PatternsKind::Structural))
        files_.Save(CStructPatternsSelection(set_.name));
}

CLetterDistances CSetBuilder::Train(IPatternModel& model) const
{
    CPatternTrainer trainer(model, source_, samples_);
    trainer.Train(set_.patterns);
    return trainer.MeasureLetters();
}

COmnifontData CSetBuilder::TrainOmnifont()
{
    CFeatureModel model(&CSample::omnifont, CCharacterFeatures::Count, normalizedGeometry_);
    omnifontDistances_ = Train(model);
    return { .patterns = model.Published(),
             .confidence = OmnifontCurve,
             .preference = Preference,
             .geometry = normalizedGeometry_,
             .smallPunctuationConfidence = SmallPunctuationCurve,
             .normalizedWeights = FitNormalizedWeights(omnifontDistances_) };
}

void CSetBuilder::BuildContour() const
{
    if (!HasOwn(PatternsKind::Contour))
        return;
    CFeatureModel model(&CSample::contour, ContourFeatureCount, normalizedGeometry_);
    const CLetterDistances distances = Train(model);
    files_.Save(CContourPatterns(set_.name, { model.Published(), ContourCurve, FitNormalizedWeights(distances) }));
}

void CSetBuilder::BuildRaster() const
{
    if (!HasOwn(PatternsKind::Raster))
        return;
    const CGeometryTable geometry = FitGeometry(samples_, &CSample::cellGeometry);
    CRasterModel model(geometry);
    const CLetterDistances distances = Train(model);
    files_.Save(CRasterPatterns(set_.name, { .table = model.Published(),
                                             .confidence = RasterCurve,
                                             .geometry = geometry,
                                             .normalizedWeights = FitNormalizedWeights(distances) }));
}

std::vector<CDistanceLimits> CSetBuilder::FitLimits(const CRasterPatterns& raster) const
{
    std::vector<CDistanceLimits> limits;
    for (const auto& [grid, distances] : omnifontDistances_) {
        limits.resize(grid + 1);
        CDistanceLimits& own = limits.back();
        own.omnifont = static_cast<int16_t>(GetQuantile(distances, DoubtlessShare));
        while (raster.GetNormalizedWeight(grid, own.raster).value_or(100) < 100 * DoubtlessShare)
            ++own.raster;
    }
    return limits;
}

void CSetBuilder::FinishOmnifont(COmnifontData data)
{
    const std::shared_ptr<const CRasterPatterns> raster = files_.Share<CRasterPatterns>(set_.name);
    data.limits = FitLimits(*raster);
    if (set_.differencePatterns > 0) {
        CSampleSet fresh = set_;
        fresh.seed = MixBits(set_.seed + 1);
        fresh.samples *= set_.differencePatterns;
        data.differences = TrainDifferencePatterns(COmnifontPatterns(set_.name, data, raster), CSampleSource(fresh));
    }
    std::fprintf(stderr, "%s: %zu graphemes, %zu patterns, %d difference patterns\n", set_.name.c_str(),
                 source_.Shapes().size(), data.patterns.Patterns().size(), data.differences.GetCount());
    files_.Save(COmnifontPatterns(set_.name, std::move(data)));
}

// Only ordinary type has an italic.
void CSetBuilder::BuildItalic() const
{
    if (set_.name != "Normal") {
        files_.Save(CItalicDiffPatterns(set_.name));
        return;
    }
    files_.Save(TrainItalicPatterns(set_.name, CSampleSource(recipe_.GetSet("upright")),
                                    CSampleSource(recipe_.GetSet("slanted"))));
}

} // namespace

void BuildPatterns(const CRecipe& recipe, const CSampleSet& set, const std::string& folder)
{
    CSetBuilder(recipe, set, folder).Build();
}

} // namespace Kestrel
