// The columns in which the cut after a given one may lie. What is learnt about the letter in between narrows them.
#pragma once

#include <algorithm>
#include <climits>

namespace Kestrel {

struct CCutWindows {
    // For any cut.
    int hardLow = INT_MIN;
    int hardHigh = INT_MAX;
    // For a cut through ink.
    int softLow = INT_MIN;
    int softHigh = INT_MAX;

    bool IsOpen() const { return hardLow < hardHigh; }
    bool AllowsCleanCut(int x) const { return hardLow <= x && x <= hardHigh; }
    bool AllowsInkCut(int x) const { return softLow <= x && x <= softHigh; }

    void RaiseSoftLow(int x) { softLow = std::max(softLow, x); }
    void LowerSoftHigh(int x) { softHigh = std::min(softHigh, x); }
    void RaiseHardLow(int x)
    {
        if (x > hardLow) {
            hardLow = x;
            RaiseSoftLow(x);
        }
    }
    void LowerHardHigh(int x)
    {
        if (x < hardHigh) {
            hardHigh = x;
            LowerSoftHigh(x);
        }
    }
    void RaiseLow(int x, bool isHard) { isHard ? RaiseHardLow(x) : RaiseSoftLow(x); }
    void LowerHigh(int x, bool isHard) { isHard ? LowerHardHigh(x) : LowerSoftHigh(x); }
};

} // namespace Kestrel
