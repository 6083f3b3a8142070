// A text block set anew for the recognizer. Its letters are lifted off the scan and put on straight base lines, with
// room between the lines; they move by whole pixels, so their shapes stay as they were.
#pragma once

#include "Layout/ScanBlocks.h"

#include <Kestrel/PageBlock.h>

namespace Kestrel {

class CStraightBlock {
public:
    CStraightBlock(const CScanBlock& lines, int resolution);

    // All but the parameter set. The image lives as long as this object. Where lone figures or dashes stand far apart
    // on a line, each is a line of its own here. The library would take them for a spaced-out word, or for dirt.
    const CPageBlock& Block() const { return block_; }
    // Puts the lines of the block together again, with what was read in them.
    void JoinSplitLines(CPageBlock& block) const;
    // Of the joined lines.
    bool IsDoubtful(size_t line) const { return doubtfulLines_[line]; }
    // The rectangle on the scan around the ink that lies in a rectangle of the block's image.
    CRect ToScan(const CRect& rect) const;
    // A part of the block's image.
    CPix CutOut(const CRect& rect) const;

private:
    struct CPlacement {
        CRect rect; // in the block's image
        CPoint toScan;
        CPix pixels;
    };

    void AddLine(const CScanLine& line, int shiftRight);
    void PlaceAlong(const CBlob& blob, const CBaseCurve& base, int shiftRight, int baseLine);
    void Place(const CBlob& blob, int shiftRight, int shiftDown);
    void AddCells(CBlockLine line, size_t firstPlacement, double xHeight);

    std::vector<CPlacement> placements_;
    std::vector<bool> doubtfulLines_;
    // For each line, the number of its cells.
    std::vector<int> cellCounts_;
    std::unique_ptr<CPageImage> image_;
    CPageBlock block_;
};

} // namespace Kestrel
