/*
 * Judges whether a cell stands upright by comparing how well it reads as it is with how well it
 * reads after being turned back. The stored neighbours of the leading variants say which
 * characters a turned one resembles; those are then tried on the image turned the other way.
 * Graphemes that tell nothing when turned, and those without a percent or without neighbours, are
 * judged by their own score alone. Lower percents mean a better match throughout.
 */
#include "Cjk/Unified/CjkRotationDetector.h"

#include "Cjk/Unified/UnifiedPatterns.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Cell/ImageRotations.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"

#include <climits>

namespace Kestrel {

namespace {

using enum CharacterOrientation;

// Percents of the CJK classifiers.
constexpr int Plausible = 105;
// The better of two readings must lead by more than this, or the answer stays Undecided.
constexpr int ClearLead = 30;

// Shapes that look much the same, or like another common one, however they are turned.
const CGridSet& RotationExemptGraphemes()
{
    static const CGridSet grids =
        GeometricSymbolGrids() | HighMarkGrids() | LowMarkGrids() | MarkAndAccentGrids() | StickGrids()
        | CjkPunctuationGraphemes() | CjkSymbolGraphemes() | SmallGlyphGraphemes()
        | "Ш Е U u1 o theta Theta Q + П н << >> Г Λ ^"_grids
        | "hir_he hir_ku kat_ko kat_hi hir_i kat_yo kat_ro kat_no j_JU- G+17530 G+156DE j_number_zero"_grids
        | "sigma O| O: O~ j_full_stop O g_O g_O1 g_o G_O dg th_0"_grids;
    return grids;
}

bool HasPercent(const CRecVariant& variant)
{
    return variant.flags.HasAny(PercentCarryingFlags);
}

// For a reading that is not compared with turned ones.
CharacterOrientation JudgeByQuality(const CRecVariant& variant, bool showsOrientation)
{
    // An 89 is Upright, 90 to 109 Undecided, and 110 or more Unreadable.
    if (HasPercent(variant))
        return variant.percent < 90 ? Upright : variant.percent < 110 ? Undecided : Unreadable;
    // The secondary quality, where there is one, replaces the quality, and each has its own
    // limits.
    const bool hasSecond = variant.Has(VariantFlag::SecondaryQuality);
    if (hasSecond ? variant.secondaryQuality <= 15 : variant.quality <= 10)
        return Unreadable;
    return showsOrientation && (hasSecond ? variant.secondaryQuality > 40 : variant.quality > 48) ? Upright : Undecided;
}

// Gathers what the leading variants may be when turned, each grapheme once and only if the
// collection can read it. With a best percent of 70 neighbours up to distance 105 are taken, with
// 90 up to 120.
CRecResult CollectTurnedCandidates(const CRecResult& variants, const CPatternsNeighbours& neighbours,
                                   const CCjkCollectionPatterns& collection)
{
    constexpr std::size_t MaxVariants = 4;
    constexpr std::size_t MaxNeighbours = 10;
    const int best = variants.front().percent;
    CRecResult candidates;
    for (const CRecVariant& variant : std::span(variants.data(), std::min(variants.size(), MaxVariants))) {
        if (!HasPercent(variant) || variant.percent > best + 20)
            continue;
        const CPatternsNeighbours::CList list = neighbours.FindEntry(CPatId(variant.grid));
        for (const CNeighbour neighbour : list.first(std::min(list.size(), MaxNeighbours)))
            if (neighbour.Distance() <= std::max(Plausible, best + ClearLead)
                && collection.HasGrapheme(neighbour.Grapheme())
                && candidates.FindGrapheme(neighbour.Grapheme()) == nullptr)
                candidates.emplace_back(neighbour.Grapheme(), neighbour.Distance());
    }
    return candidates;
}

std::optional<int> FindBestTurnedPercent(const CRecResult& variants, const CRecognizerImage& cell,
                                         const CEuropeanAndCjkUnifiedPatterns& store)
{
    // Each kind of neighbour is paired with the opposite turn of the image, which sets such a
    // character upright again. Change one side of a pair and the candidates are read from the
    // wrong image.
    constexpr std::pair<CRotatedNeighbours::Rotation, Rotation> TurnsBack[] = {
        { CRotatedNeighbours::Clockwise, Rotation::CounterClockwise },
        { CRotatedNeighbours::Upsidedown, Rotation::HalfTurn },
        { CRotatedNeighbours::Counterclockwise, Rotation::Clockwise },
    };
    std::optional<int> best;
    for (const auto& [turn, back] : TurnsBack) {
        CRecResult candidates = CollectTurnedCandidates(variants, store.RotatedNeighbours()[turn], store.Collection());
        if (!candidates.empty())
            store.Collection().RecognizeBothLevels(candidates, *RotateRecognizerImage(cell.GetMetricImage(), back));
        for (const CRecVariant& candidate : candidates)
            best = std::min<int>(best.value_or(INT_MAX), HasPercent(candidate) ? candidate.percent : candidate.quality);
    }
    return best;
}

CharacterOrientation CompareWithRotations(const CRecResult& variants, const CRecognizerImage& cell,
                                          const CEuropeanAndCjkUnifiedPatterns& store, const COmnifontPatterns& letters)
{
    const CRecVariant& best = variants.front();
    const bool isExempt = RotationExemptGraphemes().Has(best.grid) || letters.HasPatterns(best.grid);
    if (isExempt || !HasPercent(best) || !store.RotatedNeighbours().Graphemes().Has(best.grid))
        return JudgeByQuality(best, !isExempt);
    const int upright = best.percent;
    if (upright > 120)
        return Unreadable;
    // Empty when no turn had a candidate, so there is nothing to compare with and the upright
    // percent decides alone.
    const std::optional<int> turned = FindBestTurnedPercent(variants, cell, store);
    if (!turned)
        return upright <= Plausible ? Upright : Undecided;
    // Upright 118 against turned 80 gives Turned, as 80 is below 88; turned 90 leaves it
    // Undecided.
    if (*turned < Plausible)
        return upright >= Plausible && *turned < upright - ClearLead ? Turned : Undecided;
    // Upright 70 against turned 105 is Upright, as 70 is below 75; upright 80 is not enough.
    return upright < Plausible && upright < *turned - ClearLead ? Upright : Undecided;
}

} // namespace

CharacterOrientation DetectCjkRotation(const CRecResult& variants, const CRecognizerImage& cell,
                                       const CEuropeanAndCjkUnifiedPatterns& store, const COmnifontPatterns& letters)
{
    if (variants.empty())
        return Unreadable;
    const CharacterOrientation answer = CompareWithRotations(variants, cell, store, letters);
    // A best variant that is itself flagged as rotated cannot prove the cell upright.
    return answer == Upright && variants.front().Has(VariantFlag::Rotated) ? Undecided : answer;
}

} // namespace Kestrel
