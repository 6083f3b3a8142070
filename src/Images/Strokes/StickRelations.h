// How two sticks lie to each other, judged by the ink that they share. Every score runs from 0 to 1.
#pragma once

#include "Images/Strokes/ImageStick.h"

namespace Kestrel {

// How near the shared ink comes to an end of the stick: 1 at the end, 0 a fifth of its length away.
CFixedNumber GetStickCoverage(const CImageStick& stick, const CRecognizerImage& shared);

// They cross, as in X.
CFixedNumber GetSticksBothUncoveredScore(const CImageStick& first, const CImageStick& second);
// They meet end to end, as in L.
CFixedNumber GetSticksBothCoveredScore(const CImageStick& first, const CImageStick& second);
// The second ends in the middle of the first, as the stem of T does in its bar.
CFixedNumber GetFirstStickUncoveredScore(const CImageStick& first, const CImageStick& second);
// 0 when they share half of the smaller one or less.
CFixedNumber GetSticksPixelOverlap(const CImageStick& first, const CImageStick& second);
CFixedNumber GetSticksDisjointScore(const CImageStick& first, const CImageStick& second);

// Scripts compare with these numbers.
enum class SticksRelation { Apart, Overlap, EndToEnd, SecondEndsOnFirst, FirstEndsOnSecond, Cross };

SticksRelation GetSticksRelation(const CImageStick& first, const CImageStick& second);

} // namespace Kestrel
