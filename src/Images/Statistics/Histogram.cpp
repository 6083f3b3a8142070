/*
 * Counts values of a fixed range and searches the counts for extremes, thresholds, peaks and
 * valleys. Most of the searches are predicates handed to two scanning helpers, one for each
 * direction. A scan that finds nothing returns its limit, so callers must tell a hit from the
 * limit. Peaks and valleys are found by chaining two scans, the second starting where the first
 * stopped.
 */
#include "Images/Statistics/Histogram.h"

#include "Platform/Vsk/Arithmetic.h"

#include <Kestrel/Errors.h>

#include <cstdint>

namespace Kestrel {

namespace {

template <class Predicate>
int FindUpwards(int from, int end, Predicate fits)
{
    while (from < end && !fits(from))
        ++from;
    return from;
}

template <class Predicate>
int FindDownwards(int from, int end, Predicate fits)
{
    while (from > end && !fits(from))
        --from;
    return from;
}

template <class IsBetter>
int FindExtreme(const CHistogram& histogram, int from, int to, IsBetter isBetter)
{
    // The range is clipped first. A strict comparison keeps the first of equal extremes, and one
    // that accepts equality moves on to the last.
    int best = std::max(from, histogram.Minimum());
    for (int position = best + 1; position <= std::min(to, histogram.Maximum()); ++position)
        if (isBetter(histogram[position], histogram[best]))
            best = position;
    return best;
}

} // namespace

CHistogram::CHistogram(int minimum, int maximum) : minimum_(minimum), maximum_(maximum)
{
    VSK_ASSERT(minimum <= maximum);
    counters_.resize(maximum - minimum + 1);
}

int CHistogram::SumInRange(int from, int to) const
{
    int sum = 0;
    for (int position = std::max(from, minimum_); position <= std::min(to, maximum_); ++position)
        sum += (*this)[position];
    return sum;
}

double CHistogram::MeanInRange(int from, int to) const
{
    const int total = SumInRange(from, to);
    // Without samples the middle of the requested range stands in for the mean, which also avoids
    // a division by zero.
    if (total == 0)
        return Vsk::RoundDivideAwayFromZero(from + to, 2);
    std::int64_t weighted = 0;
    for (int position = std::max(from, minimum_); position <= std::min(to, maximum_); ++position)
        weighted += std::int64_t(position) * (*this)[position];
    return static_cast<double>(weighted) / total;
}

int CHistogram::FindMinInRange(int from, int to) const
{
    return FindExtreme(
        *this, from, to, [](int count, int best) { return count < best; });
}

int CHistogram::FindMaxInRange(int from, int to) const
{
    return FindExtreme(
        *this, from, to, [](int count, int best) { return count > best; });
}

int CHistogram::FindLastMaxInRange(int from, int to) const
{
    return FindExtreme(
        *this, from, to, [](int count, int best) { return count >= best; });
}

int CHistogram::FindNextValley(int from, int to) const
{
    to = std::min(to, maximum_);
    // Finds the first fall and then the first rise after it. In counts 1, 4, 2, 2, 5 the fall is
    // at 1 and the result is 3, the last position of the flat floor.
    return FindFirstRiseAbove(FindFirstRiseBelow(std::max(from, minimum_), to, 0), to, 0);
}

int CHistogram::FindNextPeak(int from, int to) const
{
    to = std::min(to, maximum_);
    return FindFirstRiseBelow(FindFirstRiseAbove(std::max(from, minimum_), to, 0), to, 0);
}

int CHistogram::FindPrevValley(int from, int to) const
{
    from = std::max(from, minimum_);
    // Walking down, first finds where the counts begin to fall and then where they rise again, so
    // a flat floor gives its lowest position.
    const int descent = FindDownwards(
        std::min(to, maximum_), from, [this](int x) { return At(x - 1) < At(x); });
    return FindDownwards(descent, from, [this](int x) { return At(x - 1) > At(x); });
}

int CHistogram::FindFirstDifferent(int from, int to, int value) const
{
    // The limit lies one past the range, so to + 1 means that nothing was found.
    return FindUpwards(
        from, to + 1, [&](int x) { return At(x) != value; });
}

int CHistogram::FindFirstAbove(int from, int to, int value) const
{
    return FindUpwards(
        from, to + 1, [&](int x) { return At(x) > value; });
}

int CHistogram::FindFirstBelow(int from, int to, int value) const
{
    return FindUpwards(
        from, to + 1, [&](int x) { return At(x) < value; });
}

int CHistogram::FindLastDifferent(int from, int to, int value) const
{
    // Scans downwards, so from is the upper end of the range and to - 1 means that nothing was
    // found.
    return FindDownwards(
        from, to - 1, [&](int x) { return At(x) != value; });
}

int CHistogram::FindLastAbove(int from, int to, int value) const
{
    return FindDownwards(
        from, to - 1, [&](int x) { return At(x) > value; });
}

int CHistogram::FindFirstRiseAbove(int from, int to, int step) const
{
    // Position x is compared with x + 1, so the scan ends at to itself and returns it when there
    // is no such rise.
    return FindUpwards(
        from, to, [&](int x) { return At(x + 1) - At(x) > step; });
}

int CHistogram::FindFirstRiseBelow(int from, int to, int step) const
{
    return FindUpwards(
        from, to, [&](int x) { return At(x + 1) - At(x) < step; });
}

int CHistogram::FindValleyAfterPeak() const
{
    constexpr int DepthFactor = 5;
    constexpr int LongRise = 3;
    const int peak = FindMaxInRange(minimum_, maximum_);
    // The tail begins where the counts drop below a hundredth of the peak. For a peak under 100
    // the quotient is 0, no count is below it, and the end is maximum_ + 1.
    const int end = FindFirstBelow(peak, maximum_, At(peak) / 100);

    int valley = FindFirstRiseAbove(peak, end, 0);
    while (valley < end) {
        const int nextPeak = FindFirstRiseBelow(valley, end, 0);
        const int depth = DepthFactor * At(valley);
        // A valley counts if it is at most a fifth of the peak and is followed by a rise of 3 or
        // more positions or to at least five times its count. With a peak of 100, a valley of 10
        // passes before a next peak of 50, but a valley of 30 fails. If none passes, the end of
        // the search is returned.
        if (depth <= At(peak) && (nextPeak - valley >= LongRise || depth <= At(nextPeak)))
            break;
        valley = FindFirstRiseAbove(nextPeak, end, 0);
    }
    return valley;
}

} // namespace Kestrel
