// Counts of integer values over a range that grows at both ends, for means and variances without the outliers.
#pragma once

#include <climits>
#include <cstdint>
#include <vector>

namespace Kestrel {

class CRLEImage;

// All ranges include both ends.
class CDynamicHistogram {
public:
    // Black pixels per row. The maximum is the image's height.
    static CDynamicHistogram RowProfile(const CRLEImage& image);

    void Add(int value, int count = 1);

    bool IsEmpty() const { return total_ == 0; }
    int Total() const { return total_; }
    // INT_MAX and INT_MIN while nothing was added.
    int Minimum() const { return minimum_; }
    int Maximum() const { return maximum_; }
    int At(int value) const { return value >= minimum_ && value <= maximum_ ? counters_[value - firstValue_] : 0; }

    std::int64_t GetCount(int from, int to) const;
    std::int64_t GetMoment(int from, int to, int base) const;
    std::int64_t GetSecondMoment(int from, int to, int base) const;
    // Rounded half away from zero. There must be a sample.
    int GetMean() const;

    void RemoveLowest(int count);
    void RemoveHighest(int count);

private:
    void RemoveFromEnd(int count, int& end, int inwards);

    std::vector<int> counters_;
    int firstValue_ = 0;
    int minimum_ = INT_MAX;
    int maximum_ = INT_MIN;
    int total_ = 0;
};

} // namespace Kestrel
