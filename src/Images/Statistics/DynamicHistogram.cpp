/*
 * Keeps counts in a vector whose first entry stands for firstValue_, and grows it at either end as
 * values arrive. The minimum and maximum mark the part in use: removing samples moves them inwards
 * without shrinking the vector. Sums and the mean are taken over that part only.
 */
#include "Images/Statistics/DynamicHistogram.h"

#include "Images/Rle/RLEImage.h"

#include <algorithm>

namespace Kestrel {

namespace {

template <class Weight>
std::int64_t WeightedSum(const CDynamicHistogram& histogram, int from, int to, Weight weight)
{
    std::int64_t sum = 0;
    // While nothing was added the minimum is INT_MAX and the maximum INT_MIN, so the loop does not
    // run.
    for (int value = std::max(from, histogram.Minimum()); value <= std::min(to, histogram.Maximum()); ++value)
        sum += weight(std::int64_t(value)) * histogram.At(value);
    return sum;
}

} // namespace

CDynamicHistogram CDynamicHistogram::RowProfile(const CRLEImage& image)
{
    CDynamicHistogram profile;
    if (image.IsNull())
        return profile;
    for (const CRLERow& row : image.Rows())
        if (!row.empty())
            profile.Add(row.y, row.BlackLength());
    // A count of 0 adds no sample but moves the maximum to the height. For a blank image the
    // minimum lands there too.
    profile.Add(image.Height(), 0);
    return profile;
}

void CDynamicHistogram::Add(int value, int count)
{
    if (counters_.empty())
        firstValue_ = value;
    if (value < firstValue_) {
        counters_.insert(counters_.begin(), firstValue_ - value, 0);
        firstValue_ = value;
    }
    if (value - firstValue_ >= std::ssize(counters_))
        counters_.resize(value - firstValue_ + 1);
    counters_[value - firstValue_] += count;
    total_ += count;
    minimum_ = std::min(minimum_, value);
    maximum_ = std::max(maximum_, value);
}

std::int64_t CDynamicHistogram::GetCount(int from, int to) const
{
    return WeightedSum(
        *this, from, to, [](std::int64_t) { return 1; });
}

std::int64_t CDynamicHistogram::GetMoment(int from, int to, int base) const
{
    return WeightedSum(
        *this, from, to, [base](std::int64_t value) { return value - base; });
}

std::int64_t CDynamicHistogram::GetSecondMoment(int from, int to, int base) const
{
    return WeightedSum(
        *this, from, to, [base](std::int64_t value) { return (value - base) * (value - base); });
}

int CDynamicHistogram::GetMean() const
{
    VSK_ASSERT(total_ >= 1);
    const std::int64_t moment = GetMoment(minimum_, maximum_, 0);
    // Half the total is added with the sign of the moment, because division truncates: 7 / 2
    // becomes 4 and -7 / 2 becomes -4.
    return static_cast<int>((moment + (moment > 0 ? total_ : -total_) / 2) / total_);
}

void CDynamicHistogram::RemoveLowest(int count)
{
    RemoveFromEnd(count, minimum_, 1);
}

void CDynamicHistogram::RemoveHighest(int count)
{
    RemoveFromEnd(count, maximum_, -1);
}

void CDynamicHistogram::RemoveFromEnd(int count, int& end, int inwards)
{
    VSK_ASSERT(count >= 0);
    if (count >= total_) {
        *this = {};
        return;
    }
    total_ -= count;
    // Since count is below the total, a larger counter stops the loop in time. Removing 3 from
    // counts 2, 3, 4 empties the first and leaves 2 in the second, which becomes the new end.
    // Empty counters at the end are passed even when count is 0.
    for (; counters_[end - firstValue_] <= count; end += inwards)
        count -= std::exchange(counters_[end - firstValue_], 0);
    counters_[end - firstValue_] -= count;
}

} // namespace Kestrel
