// Two doubts that keep a splitter from trusting a well-read cell.
#pragma once

namespace Kestrel {

class CImageRecognizer;

enum class MergeDoubt {
    Any,
    // An "m", "n" or "d" that the omnifont classifier is sure of is not doubted.
    Strong,
};

// The cell reads as a letter that two others run together can imitate.
bool IsPossiblyMergedLetter(const CImageRecognizer& cell, MergeDoubt doubt);

// The cell ends at a hairline gap with a wider one close behind, so the letter may be broken there.
bool HasWiderGapAhead(const CImageRecognizer& cell);

} // namespace Kestrel
