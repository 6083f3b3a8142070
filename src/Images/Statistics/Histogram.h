// Counts of integer values over a range that is fixed beforehand, and searches for its peaks and valleys.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace Kestrel {

// All ranges include both ends.
class CHistogram {
public:
    CHistogram(int minimum, int maximum);

    int Minimum() const { return minimum_; }
    int Maximum() const { return maximum_; }
    bool Contains(int position) const { return position >= minimum_ && position <= maximum_; }

    // The position must lie in the range.
    int& operator[](int position) { return counters_[position - minimum_]; }
    int operator[](int position) const { return counters_[position - minimum_]; }
    // 0 outside the range.
    int At(int position) const { return Contains(position) ? (*this)[position] : 0; }
    // A value outside the range counts at the nearer end.
    void AddClamped(int value, int count = 1) { (*this)[std::clamp(value, minimum_, maximum_)] += count; }
    std::span<int> Counters() { return counters_; }
    std::span<const int> Counters() const { return counters_; }

    int Total() const { return SumInRange(minimum_, maximum_); }
    int SumInRange(int from, int to) const;
    // Without samples: the middle of the range, rounded away from zero.
    double MeanInRange(int from, int to) const;

    // These clip the range to the histogram's. Of equal extremes the first wins, except in FindLastMaxInRange.
    int FindMinInRange(int from, int to) const;
    int FindMaxInRange(int from, int to) const;
    int FindLastMaxInRange(int from, int to) const;
    // The far end of the floor of the first descent, or of the top of the first ascent, in the direction of the search.
    int FindNextValley(int from, int to) const;
    int FindNextPeak(int from, int to) const;
    // Searches from `to` down to `from`.
    int FindPrevValley(int from, int to) const;

    // These walk up and return to + 1 when no counter fits.
    int FindFirstDifferent(int from, int to, int value) const;
    int FindFirstAbove(int from, int to, int value) const;
    int FindFirstBelow(int from, int to, int value) const;
    // These walk down from `from` and return to - 1 when no counter fits.
    int FindLastDifferent(int from, int to, int value) const;
    int FindLastAbove(int from, int to, int value) const;
    // The first position after which the counter changes by more, or by less, than `step`; `to` when there is none.
    int FindFirstRiseAbove(int from, int to, int step) const;
    int FindFirstRiseBelow(int from, int to, int step) const;

    // The first clear valley right of the highest counter, or where the counters fall below a hundredth of it.
    int FindValleyAfterPeak() const;

private:
    int minimum_;
    int maximum_;
    std::vector<int> counters_;
};

} // namespace Kestrel
