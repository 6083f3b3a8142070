// The gaps between the letters of a line that has been read, as the space correction sees them.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

enum class GapDecision {
    Space,             // surely a space, and a sample of one
    NoSpace,           // surely none, and a sample of that
    Open,              // to be decided by its width among the samples
    Closed,            // decided, or left as it is; but not every later rule heeds that
    SpaceUnlessNarrow, // before punctuation in Gothic print
};

// A letter of the best reading of a word.
struct CGapSide {
    CContextFragment* word = nullptr; // null beyond the ends of the line
    int index = 0;

    CContextVariant& Reading() const { return word->Best(); }
    CLetter& Letter() const { return Reading().letters[index]; }
    const CImageRecognizer& Cell() const { return *Letter().cell; }
    char16_t Character() const { return Letter().alternatives.empty() ? 0 : Letter().alternatives.front(); }
    bool IsInWord() const { return Reading().IsInWord(index); }
};

// A list of gaps starts with the one before the first letter and ends with the one after the last.
struct CSpaceGap {
    // Columns of the page: the right edge of the left letter, and the left edge of the right one.
    int start = 0;
    int end = 0;
    // The white that the shapes of the two letters hide.
    int allowance = 0;
    GapDecision decision = GapDecision::Closed;
    // Both letters are of a script whose spaces are few and wide.
    bool isThaiOrKorean = false;
    CGapSide left;
    CGapSide right;

    int Width() const { return end - start; }
    int EffectiveWidth() const { return Width() + allowance; }
    bool IsInner() const { return left.word && right.word; }
    bool IsInsideWord() const { return left.word == right.word; }
    bool IsClosed() const { return decision == GapDecision::Closed; }

    // As the words have it now.
    bool IsSpace() const;
    // Tells the words, and closes the gap.
    void Decide(bool isSpace);
};

} // namespace Kestrel
