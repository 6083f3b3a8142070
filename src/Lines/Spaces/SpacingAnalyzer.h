// Finds the stretches of a line that are  s p a c e d  o u t, and tells their letter gaps from their spaces by
// thresholds of their own.
#pragma once

#include "Images/Rle/GapFinder.h"
#include "Lines/Cuts/ColumnProfiles.h"
#include "Lines/LineParams.h"
#include "Lines/Spaces/SpaceThresholds.h"

namespace Kestrel {

class CSpacingAnalyzer {
public:
    CSpacingAnalyzer(CGapFinder& gaps, const CColumnProfiles& profiles, const CLineParams& line,
                     CSpaceThresholds thresholds);

    // Changes the kinds of the gaps.
    void Run();

private:
    struct CStretch {
        int lastGap = 0;
        // So long and so regular that it cannot be a row of short words.
        bool isEvident = false;
    };

    bool IsStrayMark(int gap, int gapTowardsText) const;
    bool IsWide(int gap) const;
    std::optional<int> FindLetterEnd(int gap, int lastGap) const;
    std::optional<CStretch> FindStretch(int firstGap, int lastGap) const;
    CSpaceThresholds FindThresholds(int firstGap, int lastGap) const;
    void ApplyLetterSpacing(int firstGap, CStretch stretch);

    CGapFinder& finder_;
    std::vector<CGap>& gaps_;
    const CColumnProfiles& profiles_;
    const CLineParams& line_;
    CSpaceThresholds thresholds_;
    int letterGapLimit_;
};

} // namespace Kestrel
