// What the merging of pieces does differently on a CJK line, where Hangul syllables are put together from their
// letters.
#pragma once

#include "Lines/Graph/GraphemeMergeTable.h"

#include <optional>

namespace Kestrel {

class CImageRecognizer;

namespace KoreanMerging {

bool CanStart(GridId grapheme, bool isColumn);
bool CanEnd(GridId grapheme);
// At least one of the two is, so together they can only make a syllable.
bool IsHangul(GridId first, GridId second);
std::optional<CGraphemeMergeEntry> FindRule(GridId first, GridId second, bool isColumn);
// Added to the quality of whatever is merged from two cells of a CJK line.
int GetAdjustment(const CImageRecognizer& left, const CImageRecognizer& right);
// A well merged syllable leaves no doubt that the cell is only its beginning.
bool IsOnlyBeginning(const CImageRecognizer& left, GridId merged, int quality);

} // namespace KoreanMerging

} // namespace Kestrel
