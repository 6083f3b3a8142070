// In Japanese, small kana that spell out a word may stand in a thin band above or below its characters.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Images/Statistics/Histogram.h"
#include "Lines/LineParams.h"

#include <optional>

namespace Kestrel {

class CFuriganaDetector {
public:
    CFuriganaDetector(const CLineParams& line, CRLEImage image) : line_(line), image_(std::move(image)) {}

    // True when the line has furigana.
    bool Detect();
    // The line's image without them.
    CRLEImage BuildResult() const;

private:
    enum class Side { Top, Bottom };
    struct CBand {
        CRect rect;
        bool isMarked;
    };
    // The bands of neighbouring strips.
    using CGroup = std::vector<CRect>;

    std::vector<CHistogram> CountRowsOfStrips() const;
    std::optional<CBand> FindBand(const CHistogram& rows, int strip, Side side) const;
    void GroupStrips(std::span<const CHistogram> strips, Side side);
    int MinMarkedStrips() const;
    void RefineGroupEnds(CGroup& group) const;
    int FindEmptyColumn(int x, int outwards, const CRect& band) const;

    const CLineParams& line_;
    CRLEImage image_;
    std::vector<CGroup> groups_;
};

} // namespace Kestrel
