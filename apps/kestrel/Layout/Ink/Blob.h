// The connected pieces of ink of a scan: letters, dots, specks, rules, pictures and borders alike.
#pragma once

#include "Layout/Pix.h"

#include <Kestrel/Rect.h>

#include <span>
#include <vector>

namespace Kestrel {

struct CBlob {
    CPix pixels;
    CRect scanBox;
    CRect box;   // where it would lie if the page were not skewed
    int ink = 0; // black pixels

    int Width() const { return box.Width(); }
    int Height() const { return box.Height(); }
    double Fill() const { return ink / (double(Width()) * Height()); }
    double ScanMiddle() const { return (scanBox.left + scanBox.right) / 2.0; }
};

using CBlobList = std::vector<const CBlob*>;

// Nothing lower can be read as a letter, whatever the resolution.
constexpr int MinLetterHeight = 6;

// The length that two ranges share; when they are apart, minus their distance.
inline double Overlap(double firstStart, double firstEnd, double secondStart, double secondEnd)
{
    return std::min(firstEnd, secondEnd) - std::max(firstStart, secondStart);
}

int CountInk(const CPix& pixels);
int CountInkInRow(const CPix& pixels, int row);
// The first and the last black row of a column.
std::pair<int, int> FindEdges(const CPix& bilevel, int x);
// Whether its middle is solid for half its height. No stroke of a letter is as thick as that.
bool IsLump(const CBlob& blob);
// Of the ink of an image whose corner lies at a place of the scan. It has no pixels if there is none.
CBlob MakeBlob(const CPix& pixels, CPoint corner);
std::vector<CBlob> FindBlobs(const CPix& bilevel);
// The rows [top, bottom) of a blob, counted from its own top. The part may have no ink.
CBlob CutBlob(const CBlob& blob, int top, int bottom);

// By how many rows the text lines descend per column.
double MeasureSlope(std::span<const CBlob> blobs);
// Where a box would lie if lines of that slope were level.
CRect Level(const CRect& scanBox, double slope);
void LevelBlobs(std::span<CBlob> blobs, double slope);

// Whether most of them look like figures: high, all of one height, and of one width but for each 1.
bool AreFigures(const CBlobList& letters);

} // namespace Kestrel
