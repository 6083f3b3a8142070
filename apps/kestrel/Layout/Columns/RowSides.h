// How the text of a page lies on the two sides of a white channel, and whether that makes them columns or cells.
#pragma once

#include "Layout/Ink/Chain.h"

#include <span>

namespace Kestrel {

using CChainList = std::vector<const CChain*>;

// Rulings are chains without letters.
bool IsRule(const CChain& chain);
int MiddleRow(const CChain& chain);

// White that runs down the page, with the flush left edge of a text at `x`. It may part columns or cells.
struct CChannel {
    int x = 0;
    int top = 0;
    int bottom = 0;
    int rows = 0;  // flush ones, once they are counted
    int white = 0; // between the columns where they come closest
};

struct CRowSide {
    int distance = 0;   // from the gutter to the nearest text
    int width = 0;      // of the text that follows, up to a gap of four letters
    int cellWidth = 0;  // of the text up to a gap of `cellGap`, which is narrower
    int entryWidth = 0; // of the text with what stands beyond the one wide gap, if there is one
    int base = 0;
    bool hasFigures = false; // and little else
};

// How wide a line must be, in letter sizes, to be running text and no cell of a table.
constexpr int MinTextWidth = 17;
constexpr int MinWidthOfFullLine = 14;   // if no further word would have fitted, as at the end of most lines of text
constexpr int MinWidthOfRaggedLine = 25; // if the lines end anywhere, as cells do

constexpr double MinGutterWidth = 1.1; // in letter sizes
constexpr double MaxSlip = 0.6;        // by as much, old-style figures hang below the line

// How the text of each row on one side of a gutter lies. The chains are sorted by row.
std::vector<CRowSide> MeasureSide(const CChainList& chains, const CChannel& gutter, bool isRight, int letterSize,
                                  double cellGap = MinGutterWidth);

// The cells of a table keep step with one another, even when the paper is warped and they stand a little higher on one
// side. The lines of two columns do not, or only by chance. Both sides have several rows.
bool AreInStep(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize);

// TableColumns: whether the rows of a table run through the channel. They have texts on both sides that begin, or have
// their middles, on the same rows.
bool RunsThroughTable(const CChainList& chains, const CChannel& channel, int letterSize);

} // namespace Kestrel
