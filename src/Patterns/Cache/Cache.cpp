// Matching and learning. Maintenance and the file have units of their own.
#include "Patterns/Cache/Cache.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Patterns/Cache/CacheCompareCode.h"
#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Sort.h"

#include <algorithm>

namespace Kestrel {

namespace {

const Vsk::CTaskOption<int> MaxCacheNewPatternsCount("MaxCacheNewPatternsCount", 128);
// These weights are limits on the match distance, where a smaller value means a closer match.
const Vsk::CTaskOption<int> PatternCreateWeight("PatternCreateWeight", 62);
const Vsk::CTaskOption<int> ExtendedPatternCreateWeight("ExtendedPatternCreateWeight", 82);
const Vsk::CTaskOption<int> GoodCacheWeight("GoodCacheWeight", 48);
const Vsk::CTaskOption<int> ExtendedGoodCacheWeight("ExtendedGoodCacheWeight", 82);
const Vsk::CTaskOption<int> CacheRejectVariantWeight("CacheRejectVariantWeight", 199);
const Vsk::CTaskOption<int> MaxAlternativePenalty("MaxAlternativePenalty", 5);
const Vsk::CTaskOption<int> SatisfactoryReliabilityFactor("SatisfactoryReliabilityFactor", 79);
const Vsk::CTaskOption<int> GoodReliabilityFactor("GoodReliabilityFactor", 96);

// The quality stays at 55 up to a distance of 35 and then falls. At the default reject limit of
// 199 it is still above 30.
constexpr CCurvePoint QualityByDistance[] = { { 0, 55 },   { 35, 55 },  { 75, 50 },  { 113, 45 }, { 137, 40 },
                                              { 232, 30 }, { 352, 20 }, { 502, 10 }, { 528, 0 },  { 2000, -2000 } };

int GetReliabilityPercent(LabelReliability reliability)
{
    switch (reliability) {
    case LabelReliability::None:
        return 0;
    case LabelReliability::Satisfactory:
        return SatisfactoryReliabilityFactor.Get();
    case LabelReliability::Good:
        return GoodReliabilityFactor.Get();
    case LabelReliability::Full:
        return 100;
    }
    VSK_FAIL();
}

CRecVariant MakeVariant(const CCacheEntry& entry, const CCachePatternLabel& label, const CCacheMatch& match)
{
    // The labels must not be empty, which the scan makes sure of before it lists a pattern.
    const int heaviest = std::ranges::max_element(entry.labels, {}, &CCachePatternLabel::weight)->weight;
    // The heaviest label pays nothing. With weights 10 and 4 and the default maximum of 5, the
    // lighter one loses 6 * 5 / 10 = 3.
    const auto alternativePenalty =
        Vsk::RoundDivideAwayFromZero(std::int64_t{ heaviest - label.weight } * MaxAlternativePenalty.Get(), heaviest);
    // A distance of 75 gives 50, and the default 79 percent for a satisfactory label makes that
    // 39, rounded down.
    const int quality =
        InterpolatePiecewiseLinear(match.distance, QualityByDistance) * GetReliabilityPercent(label.reliability) / 100;

    CRecVariant variant(label.grid, quality - static_cast<int>(alternativePenalty),
                        { VariantFlag::Cache, VariantFlag::Attribute });
    variant.SetScriptPosition(label.position);
    variant.cache = { .confidence = variant.quality,
                      .distance = static_cast<std::int16_t>(match.distance),
                      .offsetX = static_cast<std::int16_t>(match.offset.x),
                      .offsetY = static_cast<std::int16_t>(match.offset.y),
                      .patternId = entry.id };
    variant.style = label.style;
    variant.letterCase = label.letterCase;
    variant.percent = UINT8_MAX;
    // The mean of the percents seen, rounded down: 185 over 2 gives 92. The label check keeps it
    // within 100, so it fits the byte.
    variant.attribute =
        static_cast<std::uint8_t>(label.percentCount > 0 ? label.percentSum / label.percentCount : UnknownAttribute);
    return variant;
}

// No built-in patterns tell italic words from upright ones then.
bool AreBothListsScanned()
{
    // Without active parameters only the list that fits the cell's slant is scanned.
    const CActiveParams* const params = Vsk::FindCurrent<CActiveParams>();
    return params && (params->isTraining || params->Has(ParamsFlag::UserPatternsOnly));
}

CCachePatternLabel* FindSameIdentity(CCachePatternLabels& labels, const CCachePatternLabel& label)
{
    const auto found = std::ranges::find(labels, label.GetIdentity(), &CCachePatternLabel::GetIdentity);
    return found == labels.end() ? nullptr : &*found;
}

void CheckLabel(const CCachePatternLabel& label)
{
    // A weight of at least 1 keeps the penalty from being divided by zero, and the bound on the
    // sum keeps the mean percent from 0 to 100. Without any percents the sum must be 0.
    VSK_ASSERT(IsValidGrid(label.grid) && label.reliability != LabelReliability::None && label.weight >= 1);
    VSK_ASSERT(label.percentSum >= 0 && label.percentSum <= std::int64_t{ 100 } * label.percentCount);
}

} // namespace

CCache::CCache() = default;

int CCache::GetCreateThreshold() const
{
    return (hasExtendedThresholds_ ? ExtendedPatternCreateWeight : PatternCreateWeight).Get();
}

int CCache::GetGoodThreshold() const
{
    return (hasExtendedThresholds_ ? ExtendedGoodCacheWeight : GoodCacheWeight).Get();
}

int CCache::CountConfirmations(const CCachePatternLabel& label) const
{
    // Counted for the label's identity over the whole cache, not for one pattern.
    const auto found = confirmations_.find(label.GetIdentity());
    return found == confirmations_.end() ? 0 : found->second;
}

std::optional<int> CCache::CollectMatches(const CMetricImage& cell, const CGridSet& allowed, bool isItalic,
                                          CacheLearning learning, CRecResult& result)
{
    // Only the first step can learn a pattern; the second just turns matches into variants for the
    // allowed graphemes.
    return AddVariants(FindMatches(cell, isItalic, learning), allowed, result);
}

CCacheMatches::CBasis CCache::GetBasis(bool isItalic) const
{
    return { contents_.Identity(), isItalic, AreBothListsScanned(), hasExtendedThresholds_ };
}

CCacheMatches CCache::FindMatches(const CMetricImage& cell, bool isItalic, CacheLearning learning)
{
    // The basis is taken before the scan, since the scan itself may append a pattern.
    CCacheMatches matches{ GetBasis(isItalic) };
    const CCacheCompareCode code(cell);
    for (const bool isItalicList : { false, true })
        if (matches.basis.areBothListsScanned || isItalicList == isItalic)
            MatchList(cell, code, isItalicList, learning, matches);
    return matches;
}

std::optional<int> CCache::AddVariants(const CCacheMatches& matches, const CGridSet& allowed, CRecResult& result) const
{
    const int firstNew = result.GetCount();
    for (const auto& [entry, match] : matches.patterns)
        for (const CCachePatternLabel& label : entry->labels)
            if (allowed.Has(label.grid))
                result.push_back(MakeVariant(*entry, label, match));

    // On equal quality the earlier variant stays, except that a distance of 0 takes over whatever
    // its quality. Variants that were in the result before are not looked at, and the answer is
    // empty if none was added.
    std::optional<int> preferred;
    for (int index = firstNew; index < result.GetCount(); ++index)
        if (!preferred || result[index].quality > result[*preferred].quality || result[index].cache.distance == 0)
            preferred = index;
    return preferred;
}

void CCache::MatchList(const CMetricImage& cell, const CCacheCompareCode& code, bool isItalic, CacheLearning learning,
                       CCacheMatches& matches)
{
    const int rejectDistance = CacheRejectVariantWeight.Get();
    int nearest = INT_MAX;
    for (const CCacheEntry* entry : contents_.GetList(isItalic)) {
        const std::optional<int> sizePenalty = code.GetSizePenalty(entry->pattern);
        // The penalty is part of the distance, so a pattern that fails on size alone is dropped
        // without the comparison.
        if (!sizePenalty || *sizePenalty > rejectDistance)
            continue;
        CCacheMatch match = code.Match(entry->pattern);
        match.distance += *sizePenalty;
        // A pattern without labels has nothing to offer, but it still counts as nearest below, so
        // the same shape is not learned again.
        if (match.distance <= rejectDistance && !entry->labels.empty())
            matches.patterns.emplace_back(entry, match);
        nearest = std::min(nearest, match.distance);
        // Patterns behind the first good match are not compared, so the order of the list matters.
        if (nearest <= GetGoodThreshold())
            break;
    }
    // With the default limit, a nearest distance of 62 adds nothing and 63 adds a pattern. An
    // empty list leaves the nearest at its maximum, so it counts as having no match. The pattern
    // is appended after the loop, which walks the same list, and has no label until one is
    // confirmed or taught.
    if (learning == CacheLearning::On && nearest > GetCreateThreshold()
        && newPatternCount_ < MaxCacheNewPatternsCount.Get()) {
        contents_.Append(isItalic, CCachePattern(cell));
        ++newPatternCount_;
    }
}

const CCacheEntry* CCache::FindBestPattern(const CMetricImage& cell, bool isItalic, int limit) const
{
    const CCacheCompareCode code(cell);
    const CCacheEntry* best = nullptr;
    for (const CCacheEntry* entry : contents_.GetList(isItalic)) {
        const std::optional<int> sizePenalty = code.GetSizePenalty(entry->pattern);
        if (!sizePenalty || *sizePenalty >= limit)
            continue;
        // The limit is exclusive and shrinks with each hit, so of two equally near patterns the
        // first in the list stays.
        if (const int distance = code.Match(entry->pattern).distance + *sizePenalty; distance < limit) {
            best = entry;
            limit = distance;
            if (distance <= GetGoodThreshold())
                break;
        }
    }
    return best;
}

const CCacheEntry* CCache::FindMatchedPattern(const CRecVariant* variant, bool isItalic) const
{
    // The distance must be strictly below the good threshold here, so a variant exactly on it does
    // not count as matched.
    if (!variant || !variant->Has(VariantFlag::Cache) || variant->cache.distance >= GetGoodThreshold())
        return nullptr;
    // The pattern is looked up by id, as it may be gone by now, and must still be in the list of
    // the wanted slant.
    const CCacheEntry* const entry = contents_.Find(variant->cache.patternId);
    return entry && entry->isItalic == isItalic ? entry : nullptr;
}

void CCache::Confirm(const CMetricImage& cell, const CRecVariant* cacheVariant, const CRecVariant* chosenVariant,
                     const CCachePatternLabel& label)
{
    CheckLabel(label);
    // A confirmation stands for one reading, so it brings a weight of 1 and at most one percent.
    VSK_ASSERT(!label.isUser && label.weight == 1 && label.percentCount <= 1);
    // The pattern behind the chosen variant comes first, then the one that the cache proposed, and
    // only then a search for the nearest within the create threshold. If all three fail, nothing
    // is learned.
    const CCacheEntry* entry = FindMatchedPattern(chosenVariant, label.IsItalic());
    if (!entry)
        entry = FindMatchedPattern(cacheVariant, label.IsItalic());
    if (!entry)
        entry = FindBestPattern(cell, label.IsItalic(), GetCreateThreshold());
    if (!entry)
        return;
    // An automatic label never joins one from the user, but the pattern still moves up as
    // confirmed.
    if (!entry->HasUserLabel())
        AddAutomaticLabel(*entry, label);
    PromotePattern(*entry);
}

void CCache::AddAutomaticLabel(const CCacheEntry& entry, const CCachePatternLabel& label)
{
    CCachePatternLabels& labels = contents_.EditLabels(entry);
    CCachePatternLabel* kept = FindSameIdentity(labels, label);
    // A label confirmed again on the same pattern becomes fully reliable, whatever it was before.
    if (kept) {
        kept->weight += label.weight;
        kept->reliability = LabelReliability::Full;
        kept->percentSum += label.percentSum;
        kept->percentCount += label.percentCount;
    } else {
        kept = &labels.emplace_back(label);
    }
    // The stamp is the running count of this identity's confirmations, this one included. It is
    // set before the sort, which may move the label away from the pointer.
    kept->stamp = ++confirmations_[label.GetIdentity()];
    // The most reliable label comes first, and the heaviest among equals.
    Vsk::SortByRule(labels, [](const CCachePatternLabel& one, const CCachePatternLabel& other) {
        return std::pair(one.reliability, one.weight) > std::pair(other.reliability, other.weight);
    });
}

// Within each band of reliability a list runs from the latest confirmation back, so a scan, which stops at the first
// good match, meets the most useful patterns first.
void CCache::PromotePattern(const CCacheEntry& entry)
{
    const CCacheContents::CList& list = contents_.GetList(entry.isItalic);
    const int oldPlace = contents_.GetPlace(entry);
    int place = oldPlace;
    // The entry passes those of equal or lower reliability and stops behind the first better one,
    // so it never moves down. With a better entry at 0 and equals at 1 and 2, the one at 2 goes to
    // 1.
    while (place > 0 && list[place - 1]->GetReliability() <= entry.GetReliability())
        --place;
    if (place != oldPlace)
        contents_.Move(entry, entry.isItalic, place);
}

void CCache::Teach(const CMetricImage& cell, const CCachePatternLabel& label)
{
    CheckLabel(label);
    const CCacheEntry* entry = FindBestPattern(cell, label.IsItalic(), GetGoodThreshold());
    // A near pattern that the user gave another meaning is not shared; the cell gets a pattern of
    // its own instead.
    if (!entry || (entry->HasUserLabel() && entry->labels.front().GetIdentity() != label.GetIdentity()))
        entry = &contents_.Append(label.IsItalic(), CCachePattern(cell));
    AddUserLabel(entry->id, label);
}

void CCache::AddUserLabel(int patternId, const CCachePatternLabel& label)
{
    CheckLabel(label);
    const CCacheEntry& entry = contents_.Get(patternId);
    // The stamp takes over the confirmations so far, or 0, without counting this as a new one.
    contents_.EditLabels(entry).emplace_back(label).stamp = CountConfirmations(label);
    // A label of the other slant takes the pattern to the end of the other list, from where it
    // climbs to its place by reliability.
    if (entry.isItalic != label.IsItalic()) {
        contents_.Move(entry, label.IsItalic(), static_cast<int>(contents_.GetList(label.IsItalic()).size()));
        PromotePattern(entry);
    }
}

void CCache::SetLabel(int patternId, const CCachePatternLabel& label)
{
    CheckLabel(label);
    // Clearing first leaves the new label as the only one.
    contents_.EditLabels(contents_.Get(patternId)).clear();
    AddUserLabel(patternId, label);
}

void CCache::ReplaceLabel(int patternId, const CCachePatternLabel& label)
{
    CheckLabel(label);
    CCachePatternLabel* const kept = FindSameIdentity(contents_.EditLabels(contents_.Get(patternId)), label);
    VSK_ASSERT(kept);
    // The assignment overwrites the whole label, so the stamp is saved and put back. The identity
    // must already be there, and the label keeps its place in the list.
    const int stamp = kept->stamp;
    *kept = label;
    kept->stamp = stamp;
}

const CCachePattern* CCache::FindPattern(int patternId) const
{
    const CCacheEntry* const entry = contents_.Find(patternId);
    return entry ? &entry->pattern : nullptr;
}

const CCachePatternLabels& CCache::GetLabels(int patternId) const
{
    // An unknown id still needs something to refer to, and a static list outlives the call.
    static const CCachePatternLabels none;
    const CCacheEntry* const entry = contents_.Find(patternId);
    return entry ? entry->labels : none;
}

std::vector<int> CCache::GetPatternIds(bool isItalic) const
{
    // The ids come in the order in which the list is scanned.
    std::vector<int> ids;
    for (const CCacheEntry* entry : contents_.GetList(isItalic))
        ids.push_back(entry->id);
    return ids;
}

bool CCache::HasLabelFor(GridId grid, bool isItalic) const
{
    const auto isWanted = [&](const CCachePatternLabel& label) {
        return label.grid == grid && label.IsItalic() == isItalic;
    };
    // The slant is that of the label, which may differ from that of the list, so both lists are
    // searched.
    const auto hasWanted = [&](const CCacheEntry* entry) { return std::ranges::any_of(entry->labels, isWanted); };
    return std::ranges::any_of(contents_.GetList(isItalic), hasWanted)
           || std::ranges::any_of(contents_.GetList(!isItalic), hasWanted);
}

bool CCache::HasUserLabels() const
{
    return std::ranges::any_of(contents_.GetList(false), &CCacheEntry::HasUserLabel)
           || std::ranges::any_of(contents_.GetList(true), &CCacheEntry::HasUserLabel);
}

bool CCache::HasLearnedPatterns() const
{
    // A pattern that has no label yet counts as learned too, while an empty cache has none.
    return !std::ranges::all_of(contents_.GetAll(), &CCacheEntry::HasUserLabel);
}

} // namespace Kestrel
