// The cells of a CJK line that are read ahead of its graphs, which then take them over.
#pragma once

#include "Cjk/Lines/CjkPitch.h"
#include "Cjk/Unified/CjkCellReading.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

struct CCjkPrerecognizedCell : CCjkCellSpan {
    // In the line's image.
    CRect rect;
    // Upright, also in a column.
    Vsk::CPtr<CRecognizerImage> image{};
    CCjkCellReading reading{};

    bool IsRegularCjk() const { return !reading.result.empty() && IsCjkRegularGrapheme(reading.result[0].grid); }
};

// Cells do not overlap.
class CCjkPrerecognizer {
public:
    // From left to right. Two pieces that are parted within ink may offer the same cell; the first stays.
    void AddCell(CCjkPrerecognizedCell cell);
    // Null when there is none.
    const CCjkPrerecognizedCell* FindCell(int startGap) const;
    const CCjkPrerecognizedCell* FindCell(CCjkCellSpan span) const;

    // From left to right.
    std::span<const CCjkPrerecognizedCell> Cells() const { return cells_; }
    std::span<CCjkPrerecognizedCell> Cells() { return cells_; }
    int Count() const { return static_cast<int>(cells_.size()); }

private:
    std::vector<CCjkPrerecognizedCell> cells_;
};

} // namespace Kestrel
