// What keeps the user-pattern cache small and its labels fresh.
#include "Patterns/Cache/Cache.h"

#include "Platform/Vsk/Setup.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

namespace {

// For each of the two lists.
const Vsk::CTaskOption<int> MaxCachePatternsCount("MaxCachePatternsCount", 256);
const Vsk::CTaskOption<int> MaxCacheMemorySize("MaxCacheMemorySize", 2097152);
// Per letter and per list: ThinLabels takes off the automatic labels beyond this many.
const Vsk::CTaskOption<int> LabelCountThreshold("LabelCountThreshold", 8);

// Counted in confirmations of the same identity, not in time. With 25, a label stamped at 10 goes
// stale when the count reaches 36.
const Vsk::CTaskOption<int> LabelConfirmTimeout("LabelConfirmTimeout", 25);
// A percentage of the letters, compared in whole numbers: 3 of 20 letters make 15 and do not pass,
// 4 make 20 and do.
const Vsk::CTaskOption<int> WeightsExtensionThreshold("WeightsExtensionThreshold", 15);
const Vsk::CTaskOption<int> WeightsExtensionLabelCount("WeightsExtensionLabelCount", 6);

// Counts the labels of each letter. There are a few dozen letters, so a list is faster than a map.
class CLetterCounts {
public:
    // A new identity starts at 0 and from then on counts as a letter. The reference holds only
    // until the next new identity, which may move the list.
    int& operator[](std::uint64_t identity)
    {
        const auto found = std::ranges::find(counts_, identity, &CCount::identity);
        return (found != counts_.end() ? *found : counts_.emplace_back(CCount{ identity, 0 })).labels;
    }
    int LetterCount() const { return static_cast<int>(counts_.size()); }

private:
    struct CCount {
        std::uint64_t identity;
        int labels;
    };
    std::vector<CCount> counts_;
};

// Offers the labels weakest first.
template <class Predicate>
void RemoveLabelsIf(CCacheContents& contents, const CCacheEntry& entry, Predicate isUnwanted)
{
    // Going backwards keeps the indices still to come valid after an erase. EditLabels is called
    // only when a label goes, so an entry that loses none is not opened for editing.
    for (auto index = std::ssize(entry.labels) - 1; index >= 0; --index) {
        if (isUnwanted(entry.labels[index])) {
            CCachePatternLabels& labels = contents.EditLabels(entry);
            labels.erase(labels.begin() + index);
        }
    }
}

// In the measure of MaxCacheMemorySize: two bytes for each weight, and for the end of each row.
std::int64_t GetMemorySize(const CCacheEntry& entry)
{
    const CCacheRasterLayout& layout = entry.pattern.GetLayout();
    // A nominal size, as the pattern holds its weights in single bytes: a bordered raster of 30 by
    // 26 counts as 2 * 31 * 26 = 1612.
    return std::int64_t{ 2 } * (layout.GetWidth() + 1) * layout.GetHeight();
}

} // namespace

CCache::~CCache()
{
    // This has to come first: from here on GetUsedUserGraphemes finds no label, so no user
    // grapheme counts as used by this cache.
    contents_ = {};
    RemoveUnusedUserGraphemes();
}

// Looks at all labels of a pattern, so a grapheme that is named only by a weaker label still
// counts as used.
CGridSet CCache::GetUsedUserGraphemes() const
{
    CGridSet used;
    for (const CCacheEntry* entry : contents_.GetAll()) {
        for (const CCachePatternLabel& label : entry->labels)
            if (IsUserGrid(label.grid))
                used.Add(label.grid);
    }
    return used;
}

// AnyResolution stands alone in the list: adding it to 300 and 600 replaces both, and after that
// nothing more is added. Other values are compared exactly, so 300 and 310 are both kept.
void CCache::AddResolution(int resolution)
{
    VSK_ASSERT(resolution >= 1 || resolution == AnyResolution);
    const auto coversIt = [resolution](int known) { return known == resolution || known == AnyResolution; };
    if (std::ranges::any_of(contents_.GetResolutions(), coversIt))
        return;
    std::vector<int>& resolutions = contents_.EditResolutions();
    if (resolution == AnyResolution)
        resolutions.clear();
    resolutions.push_back(resolution);
}

bool CCache::IsResolutionCompatible(int resolution) const
{
    VSK_ASSERT(resolution >= 1);
    // The tolerance is a twentieth of the resolution asked for, rounded down: 300 accepts known
    // values from 285 to 315, while below 20 only an equal one will do. An empty list accepts
    // nothing.
    return std::ranges::any_of(contents_.GetResolutions(), [resolution](int known) {
        return known == AnyResolution || std::abs(resolution - known) <= resolution / 20;
    });
}

// The order matters: labels go first, then the patterns left without any, and only then are the
// limits applied, so that no labelled pattern is dropped to make room for one that goes anyway.
// The extended thresholds, once on, stay on here; Purge turns them off.
void CCache::Trim()
{
    newPatternCount_ = 0;
    for (const bool isItalic : { false, true }) {
        for (const CCacheEntry* entry : contents_.GetList(isItalic))
            ExpireLabels(*entry);
        ThinLabels(isItalic);
        DeleteUnlabelledPatterns(isItalic);
        TrimBurden(isItalic);
    }
    hasExtendedThresholds_ = hasExtendedThresholds_ || HasManyPatternsPerLetter();
}

// A label is stale when its letter has often been confirmed since, but always on other patterns.
void CCache::ExpireLabels(const CCacheEntry& entry)
{
    const auto isStale = [this](const CCachePatternLabel& label) {
        return !label.isUser && CountConfirmations(label) - label.stamp > LabelConfirmTimeout.Get();
    };
    // Looks only at the last label and stops at the first that is not stale, so a stale label
    // ahead of a fresh one or a user's stays.
    while (!entry.labels.empty() && isStale(entry.labels.back()))
        contents_.EditLabels(entry).pop_back();
}

// Each letter keeps the automatic labels that are nearest to the head of the list.
void CCache::ThinLabels(bool isItalic)
{
    CLetterCounts counts;
    for (const CCacheEntry* entry : contents_.GetList(isItalic)) {
        RemoveLabelsIf(
            contents_, *entry,
            [&](const CCachePatternLabel& label) {
                // The count goes up before the origin is looked at, so a user's label takes up one
                // of the places though it is never removed here.
                return ++counts[label.GetIdentity()] > LabelCountThreshold.Get() && !label.isUser;
            });
    }
}

// Drops patterns from the tail until both limits are met. Those with a user's label are passed
// over, so the list may still be over a limit at the end.
void CCache::TrimBurden(bool isItalic)
{
    const CCacheContents::CList& list = contents_.GetList(isItalic);
    std::int64_t memory = 0;
    for (const CCacheEntry* entry : list)
        memory += GetMemorySize(*entry);
    const auto isOverLimit = [&] {
        return std::ssize(list) > MaxCachePatternsCount.Get() || memory > MaxCacheMemorySize.Get();
    };
    for (auto place = std::ssize(list) - 1; place >= 0 && isOverLimit(); --place) {
        if (!list[place]->HasUserLabel()) {
            // The size must be taken off before Delete, after which this place no longer holds the
            // entry.
            memory -= GetMemorySize(*list[place]);
            contents_.Delete(*list[place]);
        }
    }
}

bool CCache::HasManyPatternsPerLetter() const
{
    CLetterCounts counts;
    int lettersWithMany = 0;
    // Only the dominant label counts, over both lists together. The old count is compared, so with
    // a limit of 6 a letter is added at its seventh pattern, and just once.
    for (const CCacheEntry* entry : contents_.GetAll())
        if (!entry->labels.empty() && counts[entry->labels.front().GetIdentity()]++ == WeightsExtensionLabelCount.Get())
            ++lettersWithMany;
    // The first test also keeps an empty cache from dividing by zero.
    return counts.LetterCount() > 0 && lettersWithMany * 100 / counts.LetterCount() > WeightsExtensionThreshold.Get();
}

void CCache::TrimReliability()
{
    newPatternCount_ = 0;
    for (const CCacheEntry* entry : contents_.GetAll()) {
        if (entry->labels.empty())
            continue;
        const LabelReliability dominant = entry->GetReliability();
        CCachePatternLabels& labels = contents_.EditLabels(*entry);
        // The bar is never above Good: with a dominant reliability of Full, automatic labels that
        // are only Satisfactory go; with Satisfactory, those of that level stay.
        std::erase_if(labels, [dominant](const CCachePatternLabel& label) {
            return !label.isUser && label.reliability < std::min(dominant, LabelReliability::Good);
        });
        for (CCachePatternLabel& label : labels) {
            // Brings the label up to the present count, so that ExpireLabels measures its age from
            // here.
            label.stamp = CountConfirmations(label);
            if (!label.isUser)
                label.reliability = LabelReliability::Satisfactory;
        }
    }
    RemoveUnlabelledPatterns();
}

// A pattern goes only if no label of another origin is left on it.
void CCache::Purge(LabelOrigins origins)
{
    newPatternCount_ = 0;
    for (const CCacheEntry* entry : contents_.GetAll())
        RemoveLabelsIf(contents_, *entry,
                       [&](const CCachePatternLabel& label) { return origins.Has(label.GetOrigin()); });
    RemoveUnlabelledPatterns();
    hasExtendedThresholds_ = false;
}

// Does not look at the labels, so even a pattern with a user's label goes, which TrimBurden would
// spare.
void CCache::ExplicitDelete(int patternId)
{
    contents_.Delete(contents_.Get(patternId));
}

void CCache::DeleteUnlabelledPatterns(bool isItalic)
{
    const CCacheContents::CList& list = contents_.GetList(isItalic);
    // Backwards, so that a deletion does not shift the places still to be visited.
    for (auto place = std::ssize(list) - 1; place >= 0; --place)
        if (list[place]->labels.empty())
            contents_.Delete(*list[place]);
}

void CCache::RemoveUnlabelledPatterns()
{
    DeleteUnlabelledPatterns(false);
    DeleteUnlabelledPatterns(true);
    // With no resolutions left, IsResolutionCompatible refuses every resolution until
    // AddResolution is called again. Trim does not come through here and leaves them alone.
    if (contents_.GetList(false).empty() && contents_.GetList(true).empty())
        contents_.EditResolutions().clear();
}

void CCache::RollBack(int step)
{
    newPatternCount_ = 0;
    contents_.RollBack(step);
}

} // namespace Kestrel
