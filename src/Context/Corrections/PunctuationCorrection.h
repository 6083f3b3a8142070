// Repairs the punctuation that a word alone cannot judge: a full stop or a comma by the word that follows, the
// separators of a dollar amount, the odd mark in a row of dots. Every letter must hold one character.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

// `next` is null for the last word of a line, whose closing mark is only noted for the writer to judge.
void CorrectPunctuation(CContextFragment& word, const CContextFragment* next);
void FillPunctuationRuns(CContextVariant& variant);
// Whether `c` is what a filler in a row of them is misread as.
bool IsFillerCompanion(char16_t filler, char16_t c);

} // namespace Kestrel
