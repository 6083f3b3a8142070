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

// Cells overlap only where two pieces are parted within ink, as both may offer one there.
class CCjkPrerecognizer {
public:
    // A span that is there already stays as it is.
    void AddCell(CCjkPrerecognizedCell cell);
    // The first that was added with this start; null when there is none.
    const CCjkPrerecognizedCell* FindCell(int startGap) const;
    const CCjkPrerecognizedCell* FindCell(CCjkCellSpan span) const;
    // Those that are met on the way from left to right when each is followed to its end.
    std::vector<const CCjkPrerecognizedCell*> FindChain() const;

    // By their start.
    std::span<const CCjkPrerecognizedCell> Cells() const { return cells_; }
    std::span<CCjkPrerecognizedCell> Cells() { return cells_; }
    int Count() const { return static_cast<int>(cells_.size()); }

private:
    std::vector<CCjkPrerecognizedCell> cells_;
};

} // namespace Kestrel
