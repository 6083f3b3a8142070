/*
 * Searches, orders and edits the variants of a cell, held either in an open vector or in an array
 * of eight places. Both result types go through the same helpers, which take either container or a
 * span. FindFirstBelow reads the qualities as falling from front to back, so both AddVariant
 * methods need a result that is already in that order. Sort and MergeAndPrune establish it, while
 * the copying methods keep whatever order their source had.
 */
#include "Graphemes/Results/RecResult.h"

#include "Platform/Vsk/Sort.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

template <class Variants>
auto* FindByGrapheme(Variants& variants, GridId grid)
{
    const auto found = std::ranges::find(variants, grid, &CRecVariant::grid);
    return found == variants.end() ? nullptr : &*found;
}

int IndexOfGrapheme(std::span<const CRecVariant> variants, GridId grid)
{
    const CRecVariant* const found = FindByGrapheme(variants, grid);
    return found ? static_cast<int>(found - variants.data()) : -1;
}

bool AnyGraphemeIn(std::span<const CRecVariant> variants, const CGridSet& graphemes)
{
    return std::ranges::any_of(
        variants, [&](const CRecVariant& variant) { return graphemes.Has(variant.grid); });
}

template <class Iterator>
Iterator FindSame(Iterator first, Iterator last, const CRecVariant& variant)
{
    return std::find_if(
        first, last, [&](const CRecVariant& other) { return other.IsSameVariant(variant); });
}

// An equal quality does not stop the search, so a new variant goes behind those of its own
// quality: with 90, 80, 80, 70 and a quality of 80 the answer is the place of 70. When nothing is
// lower it is the end.
template <class Variants>
auto FindFirstBelow(Variants& variants, int quality)
{
    return std::ranges::find_if(
        variants, [=](const CRecVariant& variant) { return variant.quality < quality; });
}

} // namespace

const CRecVariant* CRecResult::FindGrapheme(GridId grid) const
{
    return FindByGrapheme(*this, grid);
}

CRecVariant* CRecResult::FindGrapheme(GridId grid)
{
    return FindByGrapheme(*this, grid);
}

int CRecResult::FindGraphemeIndex(GridId grid) const
{
    return IndexOfGrapheme(*this, grid);
}

bool CRecResult::HasGraphemeFrom(const CGridSet& graphemes) const
{
    return AnyGraphemeIn(*this, graphemes);
}

void CRecResult::Sort()
{
    Vsk::SortByRule(
        *this, [](const CRecVariant& x, const CRecVariant& y) { return x.IsBetterThan(y); });
}

void CRecResult::MergeAndPrune(int minQuality)
{
    Sort();
    auto keptEnd = begin();
    // The kept variants gather at the front, and keptEnd never overtakes the variant being read.
    // The minimum is tested only for a variant without a kept occurrence: with a minimum of 50, a
    // repeat at 30 still gives its answers to the occurrence at 80, but occurrences at 40 and 30
    // both go.
    for (const CRecVariant& variant : *this)
        if (const auto same = FindSame(begin(), keptEnd, variant); same != keptEnd)
            same->Merge(variant);
        else if (variant.quality >= minQuality)
            *keptEnd++ = variant;
    erase(keptEnd, end());
}

CRecVariant& CRecResult::AddVariant(const CRecVariant& variant)
{
    // The argument may be one of this result's own variants.
    const CRecVariant added = variant;
    if (const auto same = FindSame(begin(), end(), added); same != end()) {
        if (same->quality >= added.quality)
            return *same;
        // This comes before the search for the place, because erasing shifts the later variants
        // and invalidates iterators to them.
        erase(same);
    }
    return *insert(FindFirstBelow(*this, added.quality), added);
}

void CRecResult::RemoveAt(int index)
{
    VSK_ASSERT(index >= 0 && index < GetCount());
    erase(begin() + index);
}

void CRecResult::RemoveGraphemes(const CGridSet& graphemes)
{
    erase(std::remove_if(
              begin(), end(), [&](const CRecVariant& variant) { return graphemes.Has(variant.grid); }),
          end());
}

void CRecResult::KeepGraphemes(const CGridSet& graphemes)
{
    // An empty set empties the result. The variants that stay keep their order.
    erase(std::remove_if(
              begin(), end(), [&](const CRecVariant& variant) { return !graphemes.Has(variant.grid); }),
          end());
}

void CRecResult::CopyFrom(const CCompactRecResult& source)
{
    assign(source.begin(), source.end());
}

void CRecResult::CopyTo(CCompactRecResult& target) const
{
    target.Assign(*this);
}

const CRecVariant* CCompactRecResult::FindGrapheme(GridId grid) const
{
    return FindByGrapheme(*this, grid);
}

CRecVariant* CCompactRecResult::FindGrapheme(GridId grid)
{
    return FindByGrapheme(*this, grid);
}

int CCompactRecResult::FindGraphemeIndex(GridId grid) const
{
    return IndexOfGrapheme(*this, grid);
}

bool CCompactRecResult::HasGraphemeFrom(const CGridSet& graphemes) const
{
    return AnyGraphemeIn(*this, graphemes);
}

void CCompactRecResult::Assign(std::span<const CRecVariant> variants)
{
    // What does not fit is cut off by position, not by quality, so the source should come best
    // first.
    count_ = std::min(static_cast<int>(variants.size()), Capacity);
    std::copy_n(variants.begin(), count_, begin());
}

void CCompactRecResult::AddVariant(const CRecVariant& variant)
{
    // The copy keeps the new variant intact when the argument lies in this array, whose elements
    // are shifted below.
    CRecVariant added = variant;
    if (CRecVariant* const same = FindSame(begin(), end(), added); same != end()) {
        if (same->quality >= added.quality)
            return;
        // Merging must precede the removal, which moves the next variant into the place that same
        // points to.
        added.Merge(*same);
        RemoveAt(static_cast<int>(same - begin()));
    }
    CRecVariant* const place = FindFirstBelow(*this, added.quality);
    // Reached only when all eight places hold variants at least as good. After a removal there is
    // a free place, so a merged variant is never lost here.
    if (place == begin() + Capacity)
        return;
    // The count grows first so that end() takes in the new place. In a full result with the place
    // at index 3, the variants 3 to 6 move to 4 to 7 and the old last one is overwritten.
    count_ = std::min(count_ + 1, Capacity);
    std::copy_backward(place, end() - 1, end());
    *place = added;
}

void CCompactRecResult::RemoveAt(int index)
{
    VSK_ASSERT(index >= 0 && index < count_);
    std::copy(begin() + index + 1, end(), begin() + index);
    --count_;
}

void CCompactRecResult::Truncate(int count)
{
    // A negative count empties the result, and one above the current count changes nothing.
    count_ = std::clamp(count, 0, count_);
}

void CCompactRecResult::AddToQuality(int amount)
{
    for (CRecVariant& variant : *this)
        variant.quality = static_cast<int16_t>(variant.quality + amount);
}

} // namespace Kestrel
