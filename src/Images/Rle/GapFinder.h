// Finds the gaps of a line image: white channels from its top row to its bottom row, which may bend around the letters.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <array>
#include <optional>

namespace Kestrel {

// The horizontal stripes of a line, from the top. The body reaches one x-height above the base line.
enum LineZone { AboveBody, UpperBody, LowerBody, BelowBody, LineZoneCount };

enum class GapKind { Space, Letter, Narrow };

// In Gothic print, letter spacing stands for emphasis; how evident it is around a gap.
enum class GothicSpacing { None, Evident, Likely };

// What the text layer of the page says about a gap.
struct CGapLayerMarks {
    // It lies between two glyphs; of one run; which leave no room for a space.
    bool isInCutZone = false;
    bool isInsideRun = false;
    bool joinsGlyphs = false;
    // A whole glyph lies in it; which is known to be a space.
    bool holdsGlyph = false;
    bool isCertainSpace = false;
};

struct CGap {
    // The rightmost black left of the channel, and the leftmost black right of it.
    int start = 0;
    int end = 0;
    // The smallest overlap of the channel's white in two neighbouring rows.
    int narrowestPassage = 0;
    // `start` and `end` within each LineZone.
    std::array<int, LineZoneCount> zoneStart{};
    std::array<int, LineZoneCount> zoneEnd{};
    // Set by the first CGapFinder::GetGapWidth.
    mutable std::optional<int> effectiveWidth;

    // What the line has made of the gap.
    GapKind kind = GapKind::Letter;
    bool allowsPossibleSpace = true;
    bool allowsSureSpace = true;
    GothicSpacing gothicSpacing = GothicSpacing::None;
    CGapLayerMarks layer;

    void SetKind(GapKind newKind)
    {
        kind = newKind;
        allowsPossibleSpace = allowsSureSpace = true;
        gothicSpacing = GothicSpacing::None;
        layer.isCertainSpace = false;
    }
    // Negative where the two sides overhang each other.
    int Width() const { return end - start; }
};

class CGapFinder {
public:
    CGapFinder(CRLEImage image, int xHeight, int baseRow);

    // How far the two sides of a gap may overhang each other; a third of the x-height, at least 3, unless set.
    void SetAllowedOverlap(int columns) { allowedOverlap_ = columns; }
    void FindGaps();

    // From left to right. The first starts at column 0 and the last ends at the image's width.
    const std::vector<CGap>& Gaps() const { return gaps_; }
    std::vector<CGap>& Gaps() { return gaps_; }
    // The later one on a tie; -1 when there are no gaps.
    int FindNearestGap(int x) const;
    // The columns that belong to no gap.
    int GetBlackLength() const;
    // The width as the eye sees it: an overhang above or below the letter body does not narrow a gap.
    int GetGapWidth(int index) const;

private:
    bool TraceChannels();
    void FindGapsByProjection();
    LineZone ZoneOfRow(int y) const;
    int CalculateGapWidth(int index) const;

    CRLEImage image_;
    int xHeight_;
    int baseRow_;
    int allowedOverlap_;
    std::vector<CGap> gaps_;
};

} // namespace Kestrel
