// Lays two readings of the same pieces side by side, by where their letters stand on the page.
#pragma once

#include "Hypotheses/FragmentHypothesis.h"

#include <array>

namespace Kestrel {

using CWordList = std::vector<const CContextFragment*>;

// The letters [first, end) of a word's best reading. No word where one side has read nothing.
struct CLetterRange {
    const CContextFragment* word = nullptr;
    int first = 0;
    int end = 0;

    int Count() const { return end - first; }
    const CContextVariant& Reading() const { return word->Best(); }
    std::span<const CLetter> Letters() const
    {
        return word ? Reading().Letters(first, end) : std::span<const CLetter>();
    }
    const CLetter& operator[](int index) const { return Reading().letters[first + index]; }
};

// What the two sides have read in the same place.
using CSegment = std::array<CLetterRange, 2>;
// The words of the two sides between two places at which both begin a word.
using CDivision = std::array<CWordList, 2>;

// A segment ends wherever a word of either side does.
std::vector<CSegment> AlignWords(const CWordList& a, const CWordList& b);
std::vector<CDivision> FindDivisions(std::span<const CSegment> segments);
// The smallest runs of overlapping letters that do not read the same.
std::vector<CSegment> FindDifferences(std::span<const CSegment> segments);

} // namespace Kestrel
