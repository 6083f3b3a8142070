/*
 * Searches the records of one grapheme for the pattern nearest to the cell and turns its distance
 * into a percentile and a confidence. The distance itself comes from Measure, which each kind of
 * classifier supplies. A search either offers its finds to a candidate list, from which variants
 * are then written, or fills in variants that already exist.
 */
#include "Patterns/General/CellMatcher.h"

namespace Kestrel {

CPercentPair CCellMatcher::Rate(const CCandidate& candidate) const
{
    const int percent = percentiles_.GetPercentile(candidate.distance, candidate.pattern);
    return { static_cast<int8_t>(InterpolatePiecewiseLinear(percent, percentiles_.QualityLine())),
             static_cast<uint8_t>(percent) };
}

void CCellMatcher::Prefetch(GridId grid) const
{
    constexpr size_t CacheLineSize = 64;
    const std::span<const uint8_t> records = patterns_.RecordsOf(grid);
    // One address in every 64 bytes is enough, since a fetch brings in the whole cache line.
    for (size_t offset = 0; offset < records.size(); offset += CacheLineSize)
        __builtin_prefetch(&records[offset]);
}

std::optional<CCandidate> CCellMatcher::FindBestPattern(GridId grid, int bound, DrawingManners::MannerSet manners) const
{
    std::optional<CCandidate> best;
    const std::span<const uint8_t> records = patterns_.RecordsOf(grid);
    for (size_t offset = 0; offset < records.size(); offset += patterns_.RecordSize()) {
        const CPatId id = CIndexedPatterns::GetId(&records[offset]);
        // Tested before measuring, so a pattern of an unwanted manner neither costs a comparison
        // nor tightens the bound.
        if (!manners[id.kind])
            continue;
        // Measure may return any value from the bound on when it gives up, so only a smaller one
        // is a true distance. Distances 80, 80, 60 under a bound of 100 select the first 80 and
        // then the 60.
        if (const int distance = Measure(&records[offset], bound); distance < bound) {
            best = { distance, id };
            bound = distance;
        }
    }
    return best;
}

bool CCellMatcher::RecognizeGrapheme(GridId grid, CCandidateList& list) const
{
    const std::optional<CCandidate> best = FindBestPattern(grid, list.GetBound());
    // The list can still refuse, if it already holds a nearer pattern of this grapheme.
    return best && list.Offer(*best);
}

void CCellMatcher::WriteVariants(CRecResult& result, const CCandidateList& list) const
{
    for (const CCandidate& candidate : list.Candidates()) {
        const auto [confidence, percent] = Rate(candidate);
        result.push_back(placement_.InitVariant(confidence, candidate.pattern, candidate.distance, percent));
    }
}

void CCellMatcher::EstimateVariants(std::span<CRecVariant> variants, DrawingManners::MannerSet manners) const
{
    for (CRecVariant& variant : variants) {
        if (variant.Has(VariantFlag::Rotated) || placement_.IsPresentIn(variant))
            continue;
        // With no real bound, even a distant pattern gives an answer; a variant stays as it is
        // when its grapheme has no record of the wanted manners.
        if (const std::optional<CCandidate> best = FindBestPattern(variant.grid, INT32_MAX, manners)) {
            const auto [confidence, percent] = Rate(*best);
            placement_.StoreResult(variant, confidence, best->pattern, best->distance, percent);
        }
    }
}

} // namespace Kestrel
