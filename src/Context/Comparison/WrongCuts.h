// The typical signs of a wrong cut. The readings of a word are compared by them, and so are whole hypotheses.
#pragma once

#include "Context/Variants/ContextVariant.h"
#include <Kestrel/TextType.h>

namespace Kestrel {

// What is compared. Both know the same signs, but differ in a few details, which WrongCuts.cpp shows.
enum class Rivals {
    // Of one word. They share most of their cells.
    Readings,
    Hypotheses,
};

// What speaks for one way of cutting a stretch against another; negative for what speaks against it.
// The user patterns know the cells of `own`, and would have known the letters of `other` if those were there.
int GetKnownCellsLead(std::span<const CLetter> own, std::span<const CLetter> other, TextTypes lineFlags);
// Without a dictionary's word for it, a cut through ink beside a white gap was hardly needed.
int GetNeedlessCutsLead(std::span<const CLetter> own, Rivals rivals);
// A letter was put together across a white gap, and torn off its neighbour.
int GetOddMergeLead(std::span<const CLetter> own, std::span<const CLetter> other, Rivals rivals);
// Dots and dashes among letters [from, to) are more likely chips of their neighbours.
int GetDotsLead(const CContextVariant& reading, int from, int to, Rivals rivals);
// The letters of a ligature touch, but `letters` stand apart.
int GetGappedLigatureLead(const CImageRecognizer& ligature, std::span<const CLetter> letters);
// Ideographs that fit their cells, where the other side has none.
int GetIdeographsLead(std::span<const CLetter> own, std::span<const CLetter> other, Rivals rivals);

// One letter against the two that it may have fallen apart into, or been made of.
struct CSplitLetter {
    const CContextFragment& word;
    const CContextVariant& wholeReading;
    int wholeIndex;
    const CContextVariant& pairReading;
    int leftIndex;

    const CLetter& whole = wholeReading.letters[wholeIndex];
    const CLetter& left = pairReading.letters[leftIndex];
    const CLetter& right = pairReading.letters[leftIndex + 1];

    bool Is(const CGridSet& wholes, const CGridSet& lefts, const CGridSet& rights) const
    {
        return wholes.Has(whole.grapheme) && lefts.Has(left.grapheme) && rights.Has(right.grapheme);
    }
    bool HasGap() const { return whole.cell->Has(CellFlag::HasInnerGap); }
    bool IsWholeSpelled() const { return wholeReading.IsDictionaryWord(); }
};

// What speaks for the two letters against the one.
int GetPairLead(const CSplitLetter& split, Rivals rivals);

bool HasTwoStems(GridId grapheme);

} // namespace Kestrel
