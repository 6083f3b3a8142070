// The measurements that a word takes of its best reading when it is built.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

// All but the geometry score.
CWordStatistics MeasureReading(const CContextVariant& variant);
CWordCounters CountItalicLetters(const CContextVariant& variant);
// Whether the best reading is convincing enough to hold the word together. A gap that breaks it apart is noted as a
// split point of the word's start.
bool DecideJoinable(const CContextFragment& word);

// Not the cell's best variant.
inline bool IsSecondChoice(const CLetter& letter)
{
    return letter.variantIndex > 0;
}

// At most one mark on each side of the word is a second choice, and no such mark is hopeless.
bool HasCrediblePunctuation(const CContextVariant& variant);

} // namespace Kestrel
