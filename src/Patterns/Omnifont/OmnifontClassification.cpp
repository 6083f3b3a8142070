// How the omnifont store reads a cell.

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"

namespace Kestrel {
namespace {

// Of two marks that look alike when small, the one that the shape speaks against scores this much less.
constexpr int LookAlikeMarkPenalty = 10;

struct CSmallMark {
    GridId grid;
    // Stays NoGrid for a mark that has no rival.
    GridId lookAlike = NoGrid;
};

// Each pair is listed in both directions, because RecognizeSmallPunctuation measures every mark
// against its own patterns and then proposes its partner too.
std::span<const CSmallMark> GetSmallMarks()
{
    static const CSmallMark marks[] = {
        { "."_grid, ","_grid },  { ","_grid, "."_grid }, { "'"_grid, "\""_grid },
        { "\""_grid, "'"_grid }, { "-"_grid },           { "_"_grid },
    };
    return marks;
}

// Compares nothing but the aspect, the position and the height. Of equal distances the first
// pattern wins. Without patterns the distance stays INT_MAX, to which no penalty can be added
// without overflow, so the caller must check that there are some.
CPatternMatch FindNearestBySize(std::span<const CFeaturePattern> patterns, const CCharacterFeatures& features)
{
    CPatternMatch best{ .distance = INT_MAX };
    for (const CFeaturePattern& pattern : patterns) {
        int distance = 0;
        for (const int i : { features.Aspect, features.Position, features.Height })
            distance += pattern.features[i].GetCost(features[i]);
        if (distance < best.distance)
            best = { pattern.id, distance };
    }
    return best;
}

CRecVariant MakePunctuationVariant(GridId grid, int quality, int distance, int16_t patternNumber)
{
    CRecVariant variant(grid, quality, VariantFlag::SmallPunctuation);
    variant.punctuationDistance = static_cast<int16_t>(distance);
    variant.punctuationPattern = patternNumber;
    return variant;
}

// The first omnifont variant of either mark decides, by its place in the result and not by its
// quality. With neither present the answer is false, which favours the mark that was measured.
bool IsLookAlikeAhead(const CRecResult& result, const CSmallMark& mark)
{
    for (const CRecVariant& variant : result)
        if (variant.Has(VariantFlag::Omnifont) && (variant.grid == mark.grid || variant.grid == mark.lookAlike))
            return variant.grid == mark.lookAlike;
    return false;
}

} // namespace

const CGridSet& SmallPunctuationClassifierGrids()
{
    return ". , ' \" - _"_grids;
}

// Leaves the quality of the variant alone, so a completed answer does not change its score;
// RecognizeFeatures sets the quality itself.
void COmnifontPatterns::StoreAnswer(CRecVariant& variant, const CPatternMatch& match) const
{
    variant.flags.Set(VariantFlag::Omnifont);
    variant.omnifont.distance = static_cast<int16_t>(match.distance);
    variant.omnifont.patternNumber = match.id.number;
    variant.omnifont.confidence = static_cast<int16_t>(data_.confidence(match.distance));
}

void COmnifontPatterns::RecognizeFeatures(CRecResult& result, const CRecognizerImage& cell, ScriptPosition position,
                                          bool useGeometry) const
{
    const bool isShifted = position != ScriptPosition::Normal;
    CCharacterFeatures features = GetFeatures(cell);
    // Must happen before the lookup below, as the features are its key.
    if (isShifted)
        CalculateCjkGlobalFeatures(features, cell.GetGraphemeImage());
    // One cache for each thread needs no lock. The key joins the identity of the patterns with the
    // feature bytes, so several stores can share it. Position and geometry are not in the key,
    // which is why penalties are added only after the lookup.
    thread_local CRecentAnswers<CNearestPatterns> recentPatterns;
    CNearestPatterns nearest = recentPatterns.Get(
        data_.patterns.Identity(), { reinterpret_cast<const char*>(features.data()), features.size() },
        [&](CNearestPatterns& found) { found = data_.patterns.FindNearestPatterns(features, OmnifontDistanceLimit); });
    nearest.RemoveAdjacentRepeats();

    const CCellGeometry geometry(cell.GetGraphemeImage());
    for (CPatternMatch match : nearest) {
        const GridId grid = match.id.grid;
        // A subscript or superscript is judged by the ranges of its script position, since the
        // usual ranges of the grapheme describe it at its normal place.
        if (useGeometry && !data_.geometry.IsEmpty()) {
            match.distance += GetOmnifontGeometryPenalty(grid, geometry,
                                                         isShifted ? GetScriptRanges(position) : data_.geometry[grid]);
        }
        // A heavily penalized candidate is held at the limit and stays in the result. Variants are
        // appended in the order of the matches, whatever the penalty did to their distances.
        match.distance = std::min(match.distance, OmnifontDistanceLimit);
        CRecVariant& variant = result.emplace_back(grid);
        variant.SetScriptPosition(position);
        StoreAnswer(variant, match);
        variant.quality = variant.omnifont.confidence;
    }
}

void COmnifontPatterns::RecognizeSmallPunctuation(CRecResult& result, const CRecognizerImage& cell) const
{
    for (const CSmallMark& mark : GetSmallMarks()) {
        if (!HasPatterns(mark.grid))
            continue;
        const CPatternMatch match = FindNearestBySize(data_.patterns.PatternsOf(mark.grid), GetFeatures(cell));
        const int distance = PenalizeCandidate(mark.grid, cell, match.distance);
        const int quality = data_.smallPunctuationConfidence(distance);
        // A confidence of 0 proposes neither the mark nor its partner.
        if (quality == 0)
            continue;
        CRecVariant own = MakePunctuationVariant(mark.grid, quality, distance, match.id.number);
        if (mark.lookAlike == NoGrid) {
            result.AddVariant(own);
            continue;
        }
        // The partner borrows the quality and the distance but gets no pattern number, because
        // none of its patterns was measured. Say a comma scores 60: if the full stop comes first
        // among the omnifont answers, the comma drops to 50 and the full stop enters with 60;
        // otherwise it is the other way round.
        CRecVariant other = MakePunctuationVariant(mark.lookAlike, quality, distance, CPatId::NoNumber);
        (IsLookAlikeAhead(result, mark) ? own : other).quality -= LookAlikeMarkPenalty;
        result.AddVariant(own);
        result.AddVariant(other);
    }
}

// The limit applies to the bare distance here and the penalty comes on top, up to MaxDistance,
// whereas RecognizeFeatures limits the sum. The same pattern can therefore get different distances
// from the two.
CPatternMatch COmnifontPatterns::FindBestPatternOfGrapheme(GridId grid, const CRecognizerImage& cell,
                                                           bool useGeometry) const
{
    CPatternMatch match = data_.patterns.FindNearestPattern(GetFeatures(cell), grid);
    match.distance = std::min(match.distance, OmnifontDistanceLimit);
    if (useGeometry)
        match.distance = PenalizeCandidate(grid, cell, match.distance);
    return match;
}

// Uses the ranges of the grapheme at its normal place, so CompleteOmnifontAnswer turns geometry
// off for subscripts and superscripts.
int COmnifontPatterns::PenalizeCandidate(GridId grid, const CRecognizerImage& cell, int distance) const
{
    const CCellGeometry geometry(cell.GetGraphemeImage());
    return std::min(distance + GetOmnifontGeometryPenalty(grid, geometry, data_.geometry[grid]), MaxDistance);
}

void COmnifontPatterns::CompleteOmnifontAnswer(CRecVariant& variant, const CRecognizerImage& cell) const
{
    if (!variant.Has(VariantFlag::Omnifont) && HasPatterns(variant.grid))
        StoreAnswer(variant, FindBestPatternOfGrapheme(variant.grid, cell, !variant.flags.HasAny(ScriptPositionFlags)));
}

void COmnifontPatterns::CompleteAnswers(CRecResult& result, const CRecognizerImage& cell) const
{
    const CRasterPatterns& raster = GetRasterPatterns();
    // Made for the first variant that lacks a raster answer; from there on every variant gets a fresh one.
    std::optional<CRasterCompareCode> code;
    for (CRecVariant& variant : result) {
        if (variant.Has(VariantFlag::Rotated))
            continue;
        CompleteOmnifontAnswer(variant, cell);
        // If each variant already has a raster answer, or its grapheme has no raster patterns, the
        // code is never made and the raster store is left out.
        if (!code && !variant.Has(VariantFlag::Raster) && raster.HasPatterns(variant.grid))
            code = raster.MakeCompareCode(cell);
        if (code)
            raster.CompleteRasterAnswer(variant, cell, *code);
    }
}

} // namespace Kestrel
