/*
 * Compares the contour features of a cell with stored patterns and turns the distances into
 * confidences. Recognize proposes new variants, while RecognizeVariants adds a contour answer to
 * variants that exist already; both pass the distance through Penalize and then StoreAnswer. The
 * geometry penalty comes from an omnifont store that Initialize fetches, so Initialize has to run
 * before a call with useGeometry. Load and Save handle the sections of the file in the same order.
 */
#include "Patterns/Contour/ContourPatterns.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Contours/CellContours.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Stores/PatternsManager.h"

namespace Kestrel {
namespace {

constexpr int32_t Magic = 'P' | 'C' << 8 | 'V' << 16 | 'Q' << 24;
constexpr int32_t Family = 2;
constexpr int32_t CurrentVersion = 3;
constexpr int32_t OldestVersion = 2;
constexpr int32_t FeatureSetVersion = 19;

// Load reads all twelve words but looks only at the six that are named below.
constexpr int HeaderWords = 12;
enum HeaderWord { MagicWord, FamilyWord, VersionWord, FeatureSetWord, FeatureCountWord, SectionsWord };
enum class Section : uint32_t { Patterns = 0x1, NormalizedWeights = 0x2 };
using Sections = Vsk::CFlags<Section>;

constexpr int DoubtlessQuality = 50;
// For the graphemes that the contours read better than the other classifiers do.
constexpr int DoubtlessQualityOfContourClass = 54;
// The other classifiers see little of a cell that is this many times longer one way than the other.
constexpr int ThinCellRatio = 3;

} // namespace

CContourPatterns::CContourPatterns(std::string name, CContourData data)
    : CPatterns(std::move(name)), data_(std::move(data))
{
}

bool CContourPatterns::IsContourCheckUseful(const CRecResult& result, const CRLEImage& cell)
{
    // A ratio that is just reached counts as thin: a cell of 10 by 30 gives 10 * 3 <= 30, so the
    // contours are asked whatever the quality.
    if (result.empty() || cell.Width() * ThinCellRatio <= cell.Height()
        || cell.Height() * ThinCellRatio <= cell.Width())
        return true;
    const CRecVariant& top = result.front();
    // A top quality of 52 leaves doubt for a grapheme of the contour class but not for another.
    return top.quality < (ContourClassGrids().Has(top.grid) ? DoubtlessQualityOfContourClass : DoubtlessQuality);
}

int CContourPatterns::Penalize(const CPatternMatch& match, const CRecognizerImage& cell, bool useGeometry) const
{
    // The search for one given grapheme is passed no limit, so its distance is capped here, before
    // the penalty is applied.
    const int distance = std::min(match.distance, ContourDistanceLimit);
    if (!useGeometry)
        return distance;
    VSK_ASSERT(omnifontPatterns_);
    return omnifontPatterns_->PenalizeCandidate(match.id.grid, cell, distance);
}

void CContourPatterns::StoreAnswer(CRecVariant& variant, const CPatternMatch& match, int penalizedDistance) const
{
    // RecognizeVariant skips a variant that has this flag, so an answer is not computed twice.
    variant.flags.Set(VariantFlag::Contour);
    variant.contour.distance = static_cast<int16_t>(std::min(match.distance, ContourDistanceLimit));
    variant.contour.patternNumber = match.id.number;
    variant.contour.confidence = static_cast<int16_t>(data_.confidence(penalizedDistance));
}

void CContourPatterns::Recognize(CRecResult& result, const CRecognizerImage& cell, bool useGeometry) const
{
    CNearestPatterns nearest = data_.patterns.FindNearestPatterns(GetContourFeatures(cell), ContourDistanceLimit);
    nearest.RemoveAdjacentRepeats();
    for (CPatternMatch match : nearest) {
        // The distance is overwritten, so StoreAnswer records it here with the penalty, whereas
        // RecognizeVariant records it without.
        match.distance = Penalize(match, cell, useGeometry);
        CRecVariant& variant = result.emplace_back(match.id.grid);
        StoreAnswer(variant, match, match.distance);
        variant.quality = variant.contour.confidence;
    }
}

void CContourPatterns::RecognizeVariants(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                                         bool useGeometry) const
{
    // Rotated variants are left out only here; RecognizeVariant itself does not test for them.
    for (CRecVariant& variant : variants)
        if (!variant.Has(VariantFlag::Rotated))
            RecognizeVariant(variant, cell, useGeometry);
}

void CContourPatterns::RecognizeVariant(CRecVariant& variant, const CRecognizerImage& cell, bool useGeometry) const
{
    if (variant.Has(VariantFlag::Contour) || !HasPatterns(variant.grid))
        return;
    const CPatternMatch match = data_.patterns.FindNearestPattern(GetContourFeatures(cell), variant.grid);
    StoreAnswer(variant, match, Penalize(match, cell, useGeometry));
}

CPatternMatch CContourPatterns::GetDistance(GridId grid, const CRecognizerImage& cell, bool useGeometry) const
{
    const CPatternMatch match = data_.patterns.FindNearestPattern(GetContourFeatures(cell), grid);
    return { match.id, Penalize(match, cell, useGeometry) };
}

void CContourPatterns::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    omnifontPatterns_ = manager.Share<COmnifontPatterns>(Name(), filter);
}

void CContourPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const std::vector<int32_t> header = archive.ReadArray<int32_t>(HeaderWords);
    archive.Require(header[MagicWord] == Magic);
    RequireVersion(archive, header[FamilyWord] == Family && header[VersionWord] >= OldestVersion
                                && header[VersionWord] <= CurrentVersion && header[FeatureSetWord] == FeatureSetVersion
                                && header[FeatureCountWord] == ContourFeatureCount);

    // The braces fix the order of the reads, patterns first and then the curve, which is the order
    // in which Save writes them. Everything goes into a local, and data_ is replaced only after
    // the last read.
    CContourData data{ CFeaturePatternSet::Read(archive, filter), CConfidenceCurve::Read(archive) };
    archive.Require(!data.patterns.Graphemes().HasNonCanonicalMembers());
    if (Sections::FromWord(header[SectionsWord]).Has(Section::NormalizedWeights))
        data.normalizedWeights = CNormalizedWeights::Read(archive);
    data_ = std::move(data);
}

void CContourPatterns::Save(Vsk::CArchive& archive) const
{
    // Both bits are set even if no weights were loaded, since the table is written in any case.
    constexpr Sections sections{ Section::Patterns, Section::NormalizedWeights };
    WriteHeader(archive, HeaderWords,
                { Magic, Family, CurrentVersion, FeatureSetVersion, ContourFeatureCount, sections.ToWord() });
    data_.patterns.Write(archive);
    data_.confidence.Write(archive);
    data_.normalizedWeights.Write(archive);
    WriteStandardBanner(archive);
}

std::unique_ptr<CPatterns> CContourPatterns::CreateSubset(const CPatList* filter) const
{
    // The copy keeps the confidence curve and shares the omnifont store, so the geometry penalty
    // of a subset works as it does in the store it came from.
    auto subset = std::make_unique<CContourPatterns>(*this);
    subset->data_.patterns = data_.patterns.Filtered(filter);
    subset->data_.normalizedWeights.Keep(filter);
    return subset;
}

} // namespace Kestrel
