// A candidate cut of a line fragment: a vertex of its graph. It proposes the next cuts, judges the cells that lead to
// them, and passes on what it has learnt about the base line. The kinds of splitter differ in what they propose.
#pragma once

#include "Lines/Graph/CutWindows.h"
#include "Lines/Graph/GraphBounds.h"
#include "Lines/Graph/ImageRecognizer.h"

namespace Kestrel {

enum class CutKind {
    ThroughInk,
    Clean,
    // On the grid of fixed-pitch text.
    Sure,
};

struct CSpaceMarks {
    bool isPossible = false;
    bool isSure = false;
    // Only punctuation or the block's style suggests the space; words that end here are glued to the next.
    bool isHeld = false;
};

// The base line as it is known at a cut.
struct CBaseLineTrack {
    // In the line image.
    int row = 0;
    // The page column at which a letter last confirmed it; negative when none has.
    int x = -1;
    bool isFresh = false;
};

class CImageSplitter : public CGLDVertex {
public:
    CSpaceMarks space;
    // The white between the boxes of the best path's cells on both sides.
    int gapToNext = 0;
    // The place of the cut in its fragment, and later among the cuts of all the pieces that are read together.
    int number = -1;

    const CLineBoundsIterator& Cut() const { return cut_; }
    bool CrossesInk() const { return cut_.CrossesInk(); }
    virtual CutKind GetCutKind() const { return CrossesInk() ? CutKind::ThroughInk : CutKind::Clean; }
    const CLine& Line() const { return cut_.Line(); }
    CLineFragment& Fragment() const { return fragment_; }

    CArcRange<CImageRecognizer> Cells() const { return ArcsAs<CImageRecognizer>(); }
    CImageSplitter* NextCut() const { return static_cast<CImageSplitter*>(Next()); }
    CImageSplitter* PreviousCut() const { return static_cast<CImageSplitter*>(Previous()); }

    // The white at the cut, with any noise that it has swallowed.
    int GetGapWidth() const;
    // The same between the two sides of the cut itself; negative where they overhang each other.
    int GetClearance() const { return extraGap_ + cut_.Width(); }
    // The same as it was when the cut built its arcs; 0 at the end of the piece.
    int PreparedGapWidth() const { return preparedGapWidth_; }
    // The gap at or before the cut.
    const CGap& Gap() const { return Line().Gaps()[cut_.GapIndex()]; }
    // The text layer has one glyph end here and the next begin; it has a space here; it has none.
    bool IsLayerCut() const;
    bool IsLayerSpace() const { return !CrossesInk() && Gap().layer.isCertainSpace; }
    bool IsInsideLayerWord() const;
    // The cut also stands for later ones, with only noise or a small piece in between.
    bool HasAbsorbed() const { return absorbedBound_.has_value(); }
    // The rightmost of the cuts that it stands for.
    const CRLEBound& LastBound() const { return absorbedBound_ ? *absorbedBound_ : cut_.Bound(); }
    const CBaseLineTrack& BaseLine() const { return baseLine_; }
    int BestArcQuality() const { return bestArcQuality_; }

    // A gap of Gothic text that is wider than its letter spacing.
    void Mark() { isMarked_ = true; }
    bool IsMarked() const { return isMarked_; }

    // The cell up to a later cut, not yet an arc. Null when `check` finds only noise.
    virtual std::unique_ptr<CImageRecognizer> CreateArc(const CImageSplitter& target, CellCheck check) = 0;
    // A cell with the given image, which may be empty.
    virtual std::unique_ptr<CImageRecognizer> CreateArcWithImage(CMetricImage image) = 0;
    // The cell that covers two consecutive ones, of which the first starts here.
    virtual std::unique_ptr<CImageRecognizer> CreateSpanningArc(const CImageRecognizer& first,
                                                                const CImageRecognizer& second) = 0;

    // Called when a cell from here has been read, after the quick and again after the thorough recognition.
    virtual void OnArcAdded(CImageRecognizer& cell);
    // Called when a cell that ends here has been accepted.
    virtual void OnIncomingArc(CImageRecognizer& cell);
    // A cell that ends in ink must come close to the best that this cut has seen.
    bool PassesQualityTest(const CImageRecognizer& cell) const;

protected:
    enum class AbsorbMode {
        // Only noise lies between the two cuts: they are one.
        Merge,
        // A small piece lies between them, which may as well be skipped.
        CopyArcs,
        // Like Merge, although the cuts go through ink.
        ForceMerge,
    };

    CImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    void BuildArcs() final;
    bool AcceptArc(CGLDArc& arc) final { return AcceptCell(static_cast<CImageRecognizer&>(arc)); }
    void OnArcDeveloped(CGLDArc& arc) final { OnCellDeveloped(static_cast<CImageRecognizer&>(arc)); }
    virtual bool AcceptCell(CImageRecognizer& cell);
    virtual void OnCellDeveloped(CImageRecognizer& cell);

    // Sets the windows, before any cut is proposed.
    virtual void Prepare();
    virtual void ProposeCuts() {}
    virtual void ProposeGapCuts() {}
    virtual void ProposeFinderCuts() {}
    // Makes and reads the cell up to a later cut, or absorbs that cut when there is nothing to read.
    virtual void Connect(CImageSplitter& target);
    virtual void Absorb(CImageSplitter& other, AbsorbMode mode);

    // The reading cannot be that of a cell with such cuts.
    virtual bool IsImplausibleArc(const CImageRecognizer& /*cell*/) const { return false; }
    // Each narrows the windows by what a well-read cell says about the end of the letter that starts here.
    virtual void NarrowByConfirmedArc(const CImageRecognizer& /*cell*/) {}
    virtual void NarrowByArc(const CImageRecognizer& /*cell*/) {}
    virtual void NarrowByArcPair(const CImageRecognizer& /*cell*/, const CImageRecognizer& /*next*/) {}
    virtual void NarrowByDevelopedArc(const CImageRecognizer& /*cell*/) {}
    virtual void NarrowByFinalArc(const CImageRecognizer& /*cell*/) {}

    CCutWindows windows;

private:
    void AttachArc(std::unique_ptr<CImageRecognizer> cell, CImageSplitter& target);
    void AbsorbWindows(const CCutWindows& other, bool isMerge);

    CLineBoundsIterator cut_;
    CLineFragment& fragment_;
    std::optional<CRLEBound> absorbedBound_;
    CBaseLineTrack baseLine_;
    int bestArcQuality_ = 0;
    // Of the weaker of two consecutive cells, on the best way on from here.
    int bestPathQuality_ = 0;
    int bestIncomingQuality_ = INT_MIN;
    int extraGap_ = 0;
    int preparedGapWidth_ = 0;
    bool isMarked_ = false;
};

inline CImageSplitter& CImageRecognizer::StartCut() const
{
    return static_cast<CImageSplitter&>(*Source());
}

inline CImageSplitter& CImageRecognizer::EndCut() const
{
    return static_cast<CImageSplitter&>(*Target());
}

} // namespace Kestrel
