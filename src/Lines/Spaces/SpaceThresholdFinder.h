// Finds the space thresholds of a line, or of a part of it, in the histogram of its gap widths: at a long stretch of
// widths that no gap has, else where the gaps fall best into two groups, else from the x-height alone.
#pragma once

#include "Images/Rle/GapFinder.h"
#include "Lines/LineParams.h"
#include "Lines/Measures/LeaderFinder.h"
#include "Lines/Spaces/SpaceThresholds.h"

namespace Kestrel {

class CLine;

class CSpaceThresholdFinder {
public:
    // Over the gaps between `firstGap` and `lastGap` that lie in no leader, each taken as `widthOffset` narrower.
    CSpaceThresholdFinder(const CLineParams& line, const CGapFinder& gaps, int firstGap, int lastGap,
                          std::span<const CLeaderRecord> leaders = {}, int widthOffset = 0);
    // Over the gaps between the recognized cells of a fragment, whose images are `cellsWidth` wide together. An
    // `xHeight` of 0 stands for the line's.
    CSpaceThresholdFinder(const CLine& line, TextTypes textType, int xHeight, std::span<const int> gapWidths,
                          int cellsWidth);

    // With the width offset added back. Only a short fragment may have no sure spaces, or nothing to go by at all.
    std::optional<CSpaceThresholds> Find();

private:
    // The widths [first, next) that no gap has.
    struct CEmptyRun {
        int first = 0;
        int next = 0;
    };
    struct CStatistics;
    enum class Separation { None, Weak, Strict };

    CSpaceThresholdFinder(TextTypes textType, int xHeight, Vsk::rational resolution, int innerGapCount);

    int MaxWidth() const { return static_cast<int>(counts_.size()) - 1; }
    void AddGap(int width) { ++counts_[std::clamp(width, 0, MaxWidth())]; }
    void CleanHistogram();
    int Count(int from, int end) const;
    CStatistics Statistics(int from, int end) const;
    std::vector<CEmptyRun> FindEmptyRuns() const;

    void SearchIteratively();
    void UseDefaultThresholds();
    bool FindByEmptyRun();
    bool FindByBestSplit();
    std::optional<double> TestSplit(CEmptyRun run) const;
    Separation TestSeparation(CEmptyRun run) const;
    bool IsLongText() const { return textLength_ > 12; }

    TextTypes textType_;
    int xHeight_;
    int innerGapCount_;
    int sizeClass_;      // grows with the size of the print
    int textLength_ = 0; // in x-heights
    int widthOffset_ = 0;
    bool isLenient_ = true;
    bool isSimpleSearch_ = false;
    std::vector<int> counts_;
    int total_ = 0;
    int upper_ = 0;
    int lower_ = 0; // 0 while unknown
};

} // namespace Kestrel
