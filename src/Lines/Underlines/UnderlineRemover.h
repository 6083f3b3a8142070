// Erases long thin horizontal lines from the image of a text line, and leaves the letters that touch or cross them as
// whole as it can. It goes column by column: ink that is much taller than the line is thick belongs to a letter.
// An object serves for one removal.
#pragma once

#include "Lines/Underlines/RuleCandidates.h"

namespace Kestrel {

// Columns in a row in each of which something was erased, and the summed heights of what went.
struct CErasedSegment {
    int left = 0;
    int right = 0;
    int amount = 0;

    int Width() const { return right - left; }
};

struct CRemovedUnderline {
    CRect band;
    std::vector<CErasedSegment> segments{};
};

class CUnderlineRemover {
public:
    // In whole-line mode a rule is expected to run through the line from end to end, as in a form. The remover then
    // looks harder for it, but takes less with it and mends the strokes that it cut.
    CUnderlineRemover(CRLEImage image, const CTextRows& text, bool isWholeLineMode = false);

    // Each returns whether anything was erased. The regions lie inside the image.
    bool RemoveFromWholeImage();
    bool RemoveInRegions(std::span<const CRect> regions);
    // Only in the regions that are too short to be searched for a line.
    bool RemoveInShortRegions(std::span<const CRect> regions);

    const CRLEImage& Image() const { return image_; }
    // What RemoveFromWholeImage took for lines.
    const CRuleCandidates& Candidates() const { return candidates_; }
    const std::vector<CRemovedUnderline>& RemovedBands() const { return removedBands_; }

private:
    // What to do with ink that reaches into the band from above or below.
    enum class Touching { Keep, Trim };

    CRLEImage image_;
    const CTextRows text_;
    const bool isWholeLineMode_;
    // The image transposed, while it is being erased in.
    CRLEImage columns_;
    CRuleCandidates candidates_;
    std::vector<CRemovedUnderline> removedBands_;

    bool IsShort(const CRect& region) const { return region.Width() < 4 * text_.xHeight; }
    bool HasErased() const;
    void EraseCandidates(const CRuleCandidates& candidates, CRuleFinder& finder);
    void EraseBetween(const CRuleCandidate& one, const CRuleCandidate& next);
    void EraseRule(const CRect& rule, int thickness, Touching touching);
    void EraseBand(const CRect& band, int maxRunLength, Touching touching);
    void FinishErasing();
    void MendStrokes();
};

} // namespace Kestrel
