// Searches the pitch of a line in its white gaps, with steps and margins that suit the resolution.
#pragma once

#include "Images/Rle/GapFinder.h"
#include "Lines/Pitch/GridPeriodFinder.h"

namespace Kestrel {

// In inches, unless said otherwise. Both ends are included.
struct CPitchRange {
    Vsk::rational min;
    Vsk::rational max;

    static CPitchRange Around(Vsk::rational hint)
    {
        return { hint - Vsk::rational(1, 1000), hint + Vsk::rational(1, 1000) };
    }
    bool Contains(Vsk::rational pitch) const { return min <= pitch && pitch <= max; }
};

class CGapsPeriodFinder {
public:
    // Gaps and strokes narrower than `minWidth` are ignored: they are those between the dots of a letter.
    CGapsPeriodFinder(const CGapFinder& gaps, Vsk::rational resolution, int minWidth = 0);

    void SetMinScore(int perMille) { search_.minScore = perMille; }
    std::optional<CCharacterGrid> FindInPixels(CPitchRange range, CellCountMode mode);
    std::optional<CCharacterGrid> Find(CPitchRange range, CellCountMode mode);
    // In inches.
    Vsk::rational MeanGapDistance() const;

private:
    std::vector<CGridGap> gaps_;
    Vsk::rational resolution_;
    CGridSearch search_;
};

} // namespace Kestrel
