/*
 * A space is kept in one of two places: within a word as a SpaceBefore mark on the letter of
 * higher index, between words in the left word's tie to the next one.
 */
#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

namespace {

// In right-to-left text that is the left one.
CLetter& LaterLetter(const CSpaceGap& gap)
{
    return (gap.left.index > gap.right.index ? gap.left : gap.right).Letter();
}

} // namespace

bool CSpaceGap::IsSpace() const
{
    return IsInsideWord() ? LaterLetter(*this).flags.Has(LetterFlag::SpaceBefore) : !left.word->IsGluedToNext();
}

void CSpaceGap::Decide(bool isSpace)
{
    VSK_ASSERT(IsInner());
    if (IsInsideWord())
        LaterLetter(*this).flags.Set(LetterFlag::SpaceBefore, isSpace);
    else
        left.word->SetSpaceAfter(isSpace);
    decision = GapDecision::Closed;
}

} // namespace Kestrel
