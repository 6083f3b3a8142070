// The rules for Chinese, Japanese and Korean text. Each is in the file of its subject.
#pragma once

#include "Text/Cjk/CjkCharacters.h"

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// HangulSpaces: syllables stand in equal steps, and a space makes one of them longer. The white between their ink tells
// much less: it depends on the letters, and some faces leave as much of it between two syllables as others between two
// words.
void SettleHangulSpaces(std::span<CPageBlock> blocks);

// IdeographMarks: refines the marks of a line, some of which differ from European ones only by their place and their
// neighbours, and then applies the rules below for cut characters and spaces. False for a line without any
// character of these scripts, which only gets the European form of its marks.
bool RefineCjkLine(CRecognizerTextLine& line, bool isColumn);

// A word in katakana may break before the mark that prolongs a vowel, which then looks like the ideograph for one.
void JoinBrokenKatakana(const CRecognizerTextLine& before, CRecognizerTextLine& line);

// CutCharacters: those that were read as two, one for each piece of their ink. The size is that of an ideograph, here
// and below.
void JoinCutCharacters(CRecognizerTextLine& line, int size, bool isColumn);

// IdeographSpaces: the library closes up what stands near an ideograph, even the words of a European name.
void SettleIdeographSpaces(CRecognizerTextLine& line, int size);

} // namespace Kestrel
