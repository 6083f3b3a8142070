// The variants of one character cell, best first: the open list that recognizers fill, and the eight places that the
// graph of a line keeps for each cell.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Graphemes/Results/RecVariant.h"

#include <array>
#include <span>
#include <vector>

namespace Kestrel {

class CCompactRecResult;

class CRecResult : private std::vector<CRecVariant> {
public:
    using vector::back, vector::begin, vector::data, vector::end, vector::front, vector::operator[];
    using vector::clear, vector::emplace_back, vector::erase, vector::insert, vector::pop_back, vector::push_back;
    using vector::empty, vector::reserve, vector::resize, vector::size;
    using vector::vector, vector::value_type, vector::iterator, vector::const_iterator;

    int GetCount() const { return static_cast<int>(size()); }

    // The first variant of the grapheme: null, or -1, when there is none.
    const CRecVariant* FindGrapheme(GridId grid) const;
    CRecVariant* FindGrapheme(GridId grid);
    int FindGraphemeIndex(GridId grid) const;
    bool HasGraphemeFrom(const CGridSet& graphemes) const;

    // Stable.
    void Sort();
    // Sorts, merges the repeats of a variant into its first occurrence, and drops what is below the minimum.
    void MergeAndPrune(int minQuality);
    // Inserts in quality order. Of two occurrences the better one stays, unmerged; it is the one returned.
    CRecVariant& AddVariant(const CRecVariant& variant);
    void RemoveAt(int index);
    void RemoveGraphemes(const CGridSet& graphemes);
    void KeepGraphemes(const CGridSet& graphemes);

    void CopyFrom(const CCompactRecResult& source);
    // The leading variants, as many as fit.
    void CopyTo(CCompactRecResult& target) const;
};

class CCompactRecResult {
public:
    static constexpr int Capacity = 8;

    int GetCount() const { return count_; }
    std::size_t size() const { return count_; }
    bool empty() const { return count_ == 0; }
    void clear() { count_ = 0; }

    CRecVariant& operator[](int index) { return variants_[index]; }
    const CRecVariant& operator[](int index) const { return variants_[index]; }
    CRecVariant& front() { return variants_[0]; }
    const CRecVariant& front() const { return variants_[0]; }
    CRecVariant* begin() { return variants_.data(); }
    CRecVariant* end() { return begin() + count_; }
    const CRecVariant* begin() const { return variants_.data(); }
    const CRecVariant* end() const { return begin() + count_; }

    // The first variant of the grapheme: null, or -1, when there is none.
    const CRecVariant* FindGrapheme(GridId grid) const;
    CRecVariant* FindGrapheme(GridId grid);
    int FindGraphemeIndex(GridId grid) const;
    bool HasGraphemeFrom(const CGridSet& graphemes) const;

    // The leading variants, as many as fit.
    void Assign(std::span<const CRecVariant> variants);
    // Inserts in quality order and lets the worst variant fall out. A weaker occurrence is merged into the new one.
    void AddVariant(const CRecVariant& variant);
    void RemoveAt(int index);
    // Keeps no more than this many.
    void Truncate(int count);
    void AddToQuality(int amount);

private:
    int count_ = 0;
    std::array<CRecVariant, Capacity> variants_;
};

} // namespace Kestrel
