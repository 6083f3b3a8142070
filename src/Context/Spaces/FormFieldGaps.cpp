/*
 * Learns from the gaps of a list which widths are usual, then decides gaps of the same list by
 * them. Both functions make two passes: the first fills a histogram up to the x-height, from whose
 * peak a limit is derived, and the second applies that limit. One only joins, while the other
 * decides either way and does nothing when the digits give no clear limit.
 */
#include "Context/Spaces/FormFieldGaps.h"

#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Images/Statistics/Histogram.h"

namespace Kestrel {

namespace {

bool MayFormOneWord(const CSpaceGap& gap)
{
    const CContextVariant& left = gap.left.Reading();
    const CContextVariant& right = gap.right.Reading();
    // Punctuation at the joint or a dictionary word on both sides speaks against joining, though a
    // gap inside a word passes regardless.
    const bool isBareJoint =
        left.Trailing().empty() && right.Leading().empty() && !(left.IsDictionaryWord() && right.IsDictionaryWord());
    const ScriptPosition position = gap.left.Letter().Position();
    return (gap.IsInsideWord() || isBareJoint) && position == gap.right.Letter().Position()
           && left.model->Alphabet(WordPhase::Body, position) == right.model->Alphabet(WordPhase::Body, position);
}

// The digit one stands in a wide cell, so the gaps beside it say nothing.
bool IsDigitJunction(const CSpaceGap& gap)
{
    const auto isWideDigit = [](const CLetter& letter) {
        return letter.IsConfinedTo(DigitCharacters()) && !letter.Offers(u'1')
               && letter.Position() == ScriptPosition::Normal;
    };
    return gap.IsInner() && isWideDigit(gap.left.Letter()) && isWideDigit(gap.right.Letter());
}

} // namespace

void JoinNarrowGaps(std::span<CSpaceGap> gaps, int xHeight)
{
    CHistogram widths(0, xHeight);
    for (const CSpaceGap& gap : gaps)
        if (gap.decision == GapDecision::NoSpace && gap.IsInsideWord() && gap.Width() <= xHeight)
            widths.AddClamped(gap.Width());
    int limit = widths.FindMaxInRange(0, xHeight) + 2;
    // The limit grows from just above the commonest width until it takes in three quarters of the
    // counted gaps, 6 out of 8 for instance, or reaches the x-height.
    while (limit < xHeight && widths.SumInRange(0, limit) < 3 * widths.Total() / 4)
        ++limit;
    for (CSpaceGap& gap : gaps)
        if (gap.IsInner() && gap.Width() <= limit && MayFormOneWord(gap))
            gap.Decide(false);
}

void DecideDigitGroupGaps(std::span<CSpaceGap> gaps, int xHeight)
{
    constexpr int MinJunctions = 5;
    CHistogram widths(0, xHeight);
    for (const CSpaceGap& gap : gaps)
        if (IsDigitJunction(gap))
            widths.AddClamped(gap.Width());
    // The commonest widths end where two in a row do not occur.
    int limit = widths.FindMaxInRange(0, xHeight) + 1;
    // A single unused width is bridged. If 3 is the commonest width and 4 and 6 also occur, the
    // search passes 5 and stops at 7, since 7 and 8 are both unused.
    while (widths.At(limit) != 0 || widths.At(limit + 1) != 0)
        ++limit;
    // With too few junctions, or a limit above half the x-height, the gaps keep the decisions they
    // had.
    if (widths.Total() < MinJunctions || limit + 1 >= xHeight || limit > xHeight / 2)
        return;
    for (CSpaceGap& gap : gaps)
        if (IsDigitJunction(gap))
            gap.Decide(gap.Width() > limit);
}

} // namespace Kestrel
