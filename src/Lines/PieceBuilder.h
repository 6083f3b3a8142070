// Divides a measured line into pieces, and rids it of those that are only dirt.
#pragma once

#include "Lines/LinePiece.h"
#include "Lines/Measures/LeaderFinder.h"

namespace Kestrel {

class CLine;

// At its spaces, around its leaders and at the sorted forced breaks.
std::vector<CLinePiece> DivideIntoPieces(const CLine& line, std::span<const CLeaderRecord> leaders,
                                         std::span<const int> forcedBreaks);
// Empty for a line without ink.
std::vector<CLinePiece> TakeAsOnePiece(const CLine& line);

// Drops the noise at both ends. A piece that is alone stays.
void TrimNoisePieces(const CLine& line, std::vector<CLinePiece>& pieces);
void MergePieces(std::vector<CLinePiece>& pieces);

} // namespace Kestrel
