// Characters that differ by so little that the recognizer misses it, so the ink itself has the last word.
#pragma once

#include "Layout/PageLayout.h"

namespace Kestrel {

// Makes all the checks on a page that has been read, once its split lines are joined.
void CheckInk(CPageLayout& layout);

// Each of these is in the file of its name. The block holds what was read from the ink.

// ± ≤ and ≥ are + < and > with a bar below, which the recognizer leaves out as no part of any letter.
void CheckBarredSigns(CPageBlock& block, const CStraightBlock& ink);

// Some Arabic letters differ only by having one dot or two, which run together in small or heavy print.
void CheckArabicDots(CPageBlock& block, const CStraightBlock& ink);

// パ and バ differ by a ring against two ticks. The recognizer thickens the strokes of a character, which fills a small
// ring.
void CheckVoicingMarks(CPageBlock& block, const CStraightBlock& ink);

// Before an amount, △ is the minus of Japanese accounts, and looks like an A.
void CheckMinusTriangles(CPageBlock& block, const CStraightBlock& ink);

// 을, 올 and 울 differ by a short stem above or below a long bar. The recognizer compares coarse features, which hardly
// show it.
void CheckHangulVowels(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
