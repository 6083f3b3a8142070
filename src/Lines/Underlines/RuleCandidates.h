// Finds what may be an underline, a strike-through or another long thin horizontal line in the image of a text line.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <optional>

namespace Kestrel {

struct CTextRows {
    int baseLine = 0;
    int xHeight = 0;
    // Of the image against the page.
    Vsk::rational scale = 1;
};

struct CRuleCandidate {
    CRect rect;
    int pixels = 0;

    int GetThickness() const { return Vsk::CeilDivide(pixels, rect.Width()); }
    // Negative when the two share rows.
    int GetVerticalGap(const CRuleCandidate& other) const
    {
        return std::max(other.rect.top - rect.bottom, rect.top - other.rect.bottom);
    }
};

// From left to right.
using CRuleCandidates = std::vector<CRuleCandidate>;

struct CRuleBand {
    int top;
    int bottom;
};

class CRuleFinder {
public:
    CRuleFinder(CRLEImage image, const CTextRows& text);

    // Anywhere in the image, so whatever might as well be part of a letter is left out.
    CRuleCandidates FindInWholeImage();
    // For each rectangle in which a rule is known to lie, candidates that cover it from side to side.
    std::vector<CRuleCandidates> FindInRegions(std::span<const CRect> regions);
    // The edges of the one band of rows that is black over most of the width, however broken it is.
    std::optional<CRuleBand> FindFullWidthRule();
    // Whether letters cross the candidate, as opposed to touching it from one side.
    bool IsInTextZone(const CRuleCandidate& candidate);

private:
    const CRLEImage image_;
    const CTextRows text_;
    std::vector<int> rowPixels_;

    // 0 outside the image.
    int CountPixels(int row);
    CRuleCandidates FindLongAreas() const;
    void Merge(CRuleCandidates& candidates) const;
    void DropPartsOfLetters(CRuleCandidates& candidates);
    bool IsIsolated(const CRect& rect);
    std::optional<int> FindHighestPeak(int top, int bottom);
    std::optional<int> FindEdge(int peak, int direction);
};

} // namespace Kestrel
