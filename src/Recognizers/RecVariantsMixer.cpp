/*
 * Merges the votes of several pattern stores into a result, then sorts, cuts and re-rates it.
 * Place weights and best scores are first gathered per grapheme from all sources, because the
 * selection compares their sums. Surviving entries go back into the result by index. Stores that
 * have not yet answered for a remaining variant are then asked about it. The mixer keeps pointers
 * to the sources, so they must outlive it.
 */
#include "Recognizers/RecVariantsMixer.h"

#include "Platform/Vsk/Arithmetic.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <map>

namespace Kestrel {

namespace {

constexpr int TopRankWeight = 10;

int GetRankWeight(size_t rank)
{
    constexpr int Weights[] = { TopRankWeight, 8, 5 };
    return rank < std::size(Weights) ? Weights[rank] : 1;
}

struct CVote {
    const IMixerSource* source;
    CCandidate candidate;
    CPercentPair value;
};

// What speaks for one grapheme.
struct CEntry {
    // In the result, when it has the grapheme already.
    std::optional<int> variantIndex{};
    std::vector<CVote> votes{};
    int weight = 0;
    int bestScore = INT8_MIN;
    int bestPercent = UINT8_MAX;

    int GetCombinedScore() const;
};

// With universal 40 and raster 10 the floor is 30, so the sum is 30 + 2 * 40 = 110 and the score
// about 37, not 30. At least one vote is needed, since value() throws without any; entries new to
// the result have one from CollectVotes.
int CEntry::GetCombinedScore() const
{
    std::optional<int> universal;
    std::optional<int> raster;
    for (const CVote& vote : votes) {
        std::optional<int>& best = vote.source->IsRaster() ? raster : universal;
        best = std::max<int>(best.value_or(INT8_MIN), vote.value.confidence);
    }
    if (!universal || !raster)
        return universal ? *universal : raster.value();
    // One doubtful classifier cannot pull the other down by much.
    const int floor = std::max(*universal, *raster) - 10;
    return Vsk::RoundDivide(std::max(floor, *raster) + 2 * std::max(floor, *universal), 3);
}

class CRecVariantsMixer {
public:
    CRecVariantsMixer(CRecResult& result, int targetCount);

    void CollectVotes(const IMixerSource& source);
    void SelectEntries();
    void WriteResult();

private:
    CRecResult& result_;
    const int targetCount_;
    const int lowerCount_;
    const int upperCount_;
    std::map<GridId, CEntry> entries_;
    // Variants of the result that stay as they are.
    int untouchedCount_ = 0;

    void CutResult();
};

CRecVariantsMixer::CRecVariantsMixer(CRecResult& result, int targetCount)
    : result_(result),
      targetCount_(targetCount),
      lowerCount_((3 * targetCount + 3) / 4),
      upperCount_((3 * targetCount + 1) / 2)
{
    // A target of 8 gives bounds of 6 and 12. The smallest target that passes is 4, with 3 and 6;
    // for 3 the lower bound would equal the target.
    VSK_ASSERT(0 < lowerCount_ && lowerCount_ < targetCount_ && targetCount_ < upperCount_);
    for (int index = 0; index < result.GetCount(); ++index) {
        const CRecVariant& variant = result[index];
        if (variant.flags.HasAny(IdentityFlags)) {
            ++untouchedCount_;
            continue;
        }
        entries_[variant.grid] = { .variantIndex = index,
                                   .bestScore = variant.quality,
                                   .bestPercent =
                                       variant.flags.HasAny(PercentCarryingFlags) ? variant.percent : UINT8_MAX };
    }
}

void CRecVariantsMixer::CollectVotes(const IMixerSource& source)
{
    const CClassifierPlacement placement = source.GetPlacement();
    size_t rank = 0;
    for (const CCandidate& candidate : source.GetCandidates()) {
        CEntry& entry = entries_[candidate.pattern.grid];
        // If the variant already carries this store's answer, that answer is scored and no vote is
        // kept, so WriteResult does not store it again. The place weight counts either way.
        const bool isAnswered = entry.variantIndex && placement.IsPresentIn(result_[*entry.variantIndex]);
        const CPercentPair value =
            isAnswered ? placement.GetAnswer(result_[*entry.variantIndex]).pair : source.GetVoteValue(candidate);
        if (!isAnswered)
            entry.votes.push_back({ &source, candidate, value });
        entry.weight += GetRankWeight(rank++);
        entry.bestScore = std::max<int>(entry.bestScore, value.confidence);
        entry.bestPercent = std::min<int>(entry.bestPercent, value.percent);
    }
}

void CRecVariantsMixer::SelectEntries()
{
    // Collected before entries without votes are dropped, so the old variants also help to set the
    // bar below.
    std::vector<int> scores;
    std::vector<int> percents;
    for (const auto& [grid, entry] : entries_) {
        scores.push_back(entry.bestScore);
        percents.push_back(entry.bestPercent);
    }
    // Every vote weighs at least 1, so weight 0 marks an old variant that no store listed. It
    // leaves only the map, stays in the result and raises the limit in CutResult.
    untouchedCount_ +=
        static_cast<int>(std::erase_if(entries_, [](const auto& item) { return item.second.weight == 0; }));
    if (std::ssize(entries_) <= upperCount_)
        return;

    std::ranges::sort(scores, std::greater());
    std::ranges::sort(percents);
    // Two first places (20) suffice alone. A first and a second place (18) also need a score less
    // than 20 below the best, a percent less than 50 above the lowest, and a value better than the
    // one at the lower bound in either order.
    const auto isKeptOutright = [&](const CEntry& entry) {
        const bool isNearTheBest = entry.bestScore > scores.front() - 20 && entry.bestPercent < percents.front() + 50;
        const bool isAmongTheFirst = entry.bestScore > scores[lowerCount_] || entry.bestPercent < percents[lowerCount_];
        return entry.weight >= 2 * TopRankWeight || (entry.weight >= TopRankWeight && isNearTheBest && isAmongTheFirst);
    };
    std::vector<GridId> doubtful;
    for (const auto& [grid, entry] : entries_)
        if (!isKeptOutright(entry))
            doubtful.push_back(grid);
    std::ranges::stable_sort(doubtful, {}, [this](GridId grid) {
        return std::pair(-entries_.at(grid).bestScore, entries_.at(grid).bestPercent);
    });
    // With an upper bound of 12 and 15 entries, 10 of them kept outright, 2 of the 5 doubtful ones
    // fit. The early return above ensures that the room never exceeds the doubtful count.
    const auto room = std::max<std::ptrdiff_t>(0, upperCount_ - (std::ssize(entries_) - std::ssize(doubtful)));
    for (const GridId grid : std::span(doubtful).subspan(room))
        if (!entries_.at(grid).variantIndex)
            entries_.erase(grid);
}

void CRecVariantsMixer::WriteResult()
{
    for (const auto& [grid, entry] : entries_) {
        CRecVariant& variant =
            entry.variantIndex ? result_[*entry.variantIndex] : result_.emplace_back(grid, entry.GetCombinedScore());
        for (const CVote& vote : entry.votes)
            vote.source->GetPlacement().StorePackedResult(variant, vote.candidate.pattern, vote.candidate.distance,
                                                          vote.value);
    }
    // Sorting has to wait until the loop ends, because it changes which variant an index means.
    result_.Sort();
    CutResult();
}

// The faster the qualities fall, the fewer variants are worth rating.
void CRecVariantsMixer::CutResult()
{
    const int limit = untouchedCount_ + targetCount_;
    if (result_.GetCount() <= limit || result_.front().quality <= 10)
        return;
    // For a target of 8 the best is compared with the seventh. Qualities 60 and 25 leave 6
    // variants, 60 and 35 leave the limit, and a fall below 20 cuts nothing.
    const int fall = result_.front().quality - result_[lowerCount_].quality;
    if (fall >= 20)
        result_.resize(result_.front().quality > 40 && fall > 30 ? lowerCount_ : limit);
}

void CompleteAnswers(CRecResult& result, const IMixerSource& source)
{
    const CClassifierPlacement placement = source.GetPlacement();
    for (CRecVariant& variant : result) {
        if (variant.flags.HasAny(IdentityFlags) || placement.IsPresentIn(variant))
            continue;
        // A store without a pattern for the grapheme leaves the variant without its answer.
        if (const std::optional<CCandidate> best = source.FindBestPattern(variant.grid))
            placement.StorePackedResult(variant, best->pattern, best->distance, source.GetVoteValue(*best));
    }
}

} // namespace

void MixVariants(CRecResult& result, std::span<const IMixerSource* const> sources, int targetCount)
{
    CRecVariantsMixer mixer(result, targetCount);
    for (const IMixerSource* source : sources)
        mixer.CollectVotes(*source);
    mixer.SelectEntries();
    mixer.WriteResult();

    for (const IMixerSource* source : sources)
        CompleteAnswers(result, *source);
    for (CRecVariant& variant : result) {
        CalculateVariantPercent(variant);
        CalculateVariantKind(variant);
    }
    result.Sort();
}

} // namespace Kestrel
