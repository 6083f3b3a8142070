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
#include "Tune.h"

#include <cstdio>

namespace Kestrel {
namespace {

// Later stages take 50 for a sure letter, 45 for a good one and 35 or less for none. A cell gets the highest confidence
// of any classifier, so the two that err more often are held lower than the omnifont patterns.
const CCalibrationPoint OmnifontCalibration[] = { { Tune("O55", 0.25F), 55 },
                                                  { Tune("O50", 0.85F), 50 },
                                                  { Tune("O45", 0.97F), 45 } };
const CCalibrationPoint ContourCalibration[] = { { Tune("C55", 0.1F), 55 },
                                                 { Tune("C50", 0.7F), 50 },
                                                 { Tune("C45", 0.93F), 45 } };
const CCalibrationPoint RasterCalibration[] = { { Tune("R55", 0.05F), 55 },
                                                { Tune("R50", 0.55F), 50 },
                                                { Tune("R45", 0.82F), 45 } };
const int OmnifontDoubtConfidence = Tune("ODC", 35);
const int ContourDoubtConfidence = Tune("CDC", 33);
const int RasterDoubtConfidence = Tune("RDC", 28);

// The share of a grapheme's samples whose reading counts as beyond doubt.
constexpr float DoubtlessShare = 0.7F;
const CPreferenceWeights Preference{ .omnifontStep = -1,
                                     .omnifontConfidence = int16_t(Tune("PO", 2)),
                                     .rasterConfidence = int16_t(Tune("PR", 1)) };
// Small marks are told by their size and place, of which the patterns have seen only so much.
const std::initializer_list<CCurvePoint> SmallPunctuationCurve = {
    { 0, 30 }, { 3, 30 }, { 8, 20 }, { 14, 10 }, { 20, 0 }
};

// One classifier's part of a set, ready for its store.
struct CTrained {
    CLetterDistances distances;
    CConfidenceCurve confidence;
    CNormalizedWeights normalizedWeights;
};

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
    CTrained Train(IPatternModel& model, std::span<const CCalibrationPoint> calibration, int doubtConfidence,
                   int limit) const;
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
    std::future<void> contour = std::async(std::launch::async, [&] { BuildContour(); });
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

CTrained CSetBuilder::Train(IPatternModel& model, std::span<const CCalibrationPoint> calibration, int doubtConfidence,
                            int limit) const
{
    CPatternTrainer trainer(model, source_, samples_);
    trainer.Train(set_.patterns);
    const CLetterDistances distances = trainer.MeasureLetters();
    {
        std::vector<int> all;
        for (auto& [g, d] : distances)
            all.insert(all.end(), d.begin(), d.end()); // TUNE
        std::fprintf(stderr, "  limit %d n %zu: %d %d %d %d %d %d\n", limit, all.size(), GetQuantile(all, .1),
                     GetQuantile(all, .5), GetQuantile(all, .85), GetQuantile(all, .93), GetQuantile(all, .97),
                     GetQuantile(all, .99));
    } // TUNE
    return { distances, FitConfidence(distances, calibration, { model.GetScale().doubt, doubtConfidence }, limit),
             FitNormalizedWeights(distances) };
}

COmnifontData CSetBuilder::TrainOmnifont()
{
    CFeatureModel model(&CSample::omnifont, CCharacterFeatures::Count, normalizedGeometry_);
    CTrained trained = Train(model, OmnifontCalibration, OmnifontDoubtConfidence, OmnifontDistanceLimit);
    omnifontDistances_ = std::move(trained.distances);
    return { .patterns = model.Published(),
             .confidence = trained.confidence,
             .preference = Preference,
             .geometry = normalizedGeometry_,
             .smallPunctuationConfidence = SmallPunctuationCurve,
             .normalizedWeights = trained.normalizedWeights };
}

void CSetBuilder::BuildContour() const
{
    if (!HasOwn(PatternsKind::Contour))
        return;
    CFeatureModel model(&CSample::contour, ContourFeatureCount, normalizedGeometry_);
    const CTrained trained = Train(model, ContourCalibration, ContourDoubtConfidence, OmnifontDistanceLimit);
    files_.Save(CContourPatterns(set_.name, { model.Published(), trained.confidence, trained.normalizedWeights }));
}

void CSetBuilder::BuildRaster() const
{
    if (!HasOwn(PatternsKind::Raster))
        return;
    const CGeometryTable geometry = FitGeometry(samples_, &CSample::cellGeometry);
    CRasterModel model(geometry);
    const CTrained trained = Train(model, RasterCalibration, RasterDoubtConfidence, TrainedRasterShape.distanceLimit);
    files_.Save(CRasterPatterns(set_.name, { .table = model.Published(),
                                             .confidence = trained.confidence,
                                             .geometry = geometry,
                                             .normalizedWeights = trained.normalizedWeights }));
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
    if (Tune("QUICK", 0))
        return; // TUNE
    files_.Save(TrainItalicPatterns(set_.name, CSampleSource(recipe_.GetSet("upright")),
                                    CSampleSource(recipe_.GetSet("slanted"))));
}

} // namespace

void BuildPatterns(const CRecipe& recipe, const CSampleSet& set, const std::string& folder)
{
    CSetBuilder(recipe, set, folder).Build();
}

} // namespace Kestrel
