// The base of the cuts of every ordinary line. It cuts the cells out of the line's image, takes over those that an
// earlier graph of the piece has read, and gives the kinds derived from it one way to propose a cut.
#pragma once

#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

class CRasterImageSplitter : public CImageSplitter {
public:
    // A vertex for another cut of the same fragment, not yet in its graph.
    virtual std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const = 0;

    std::unique_ptr<CImageRecognizer> CreateArc(const CImageSplitter& target, CellCheck check) override;
    std::unique_ptr<CImageRecognizer> CreateArcWithImage(CMetricImage image) override;
    std::unique_ptr<CImageRecognizer> CreateSpanningArc(const CImageRecognizer& first,
                                                        const CImageRecognizer& second) override;
    // A cell that was cut from another line of the same scale, as one that starts here and reads the same.
    std::unique_ptr<CImageRecognizer> RehomeArc(const CImageRecognizer& cell);
    bool HasEquivalentArc(const CGLDArc& arc, const CGLDVertex& target) const override;

protected:
    CRasterImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    void Prepare() override;
    void ProposeCuts() override;
    bool AcceptCell(CImageRecognizer& cell) override;
    void Absorb(CImageSplitter& other, AbsorbMode mode) override;

    // Connects to a later cut, unless it would add nothing.
    virtual void ProposeCut(const CLineBoundsIterator& cut);
    // The vertex of the graph at a later cut, made when there is none.
    CImageSplitter& GetVertexAtCut(const CLineBoundsIterator& cut);
    // An arc that is added without any test and without being read.
    CImageRecognizer& ArcToCut(const CLineBoundsIterator& cut);
    // Such an arc to a column, or to the end of the piece if that comes first. Null when the graph may stop here.
    CGLDArc* CreateFallbackArcTo(int column);

    CLineBoundsIterator CutAtGap(int gapIndex) const;
    CLineBoundsIterator CutAtColumn(int column) const;
    CLineBoundsIterator CutAtPieceEnd() const;
    // The gaps after the cut, up to the one that ends the piece.
    std::span<const CGap> GapsAhead() const;
    int XHeight() const { return Line().XHeight(); }

private:
    void InheritArcs(const CImageSplitter& earlier);
    bool IsSameJoint(const CLineBoundsIterator& cut) const;
    bool EndsKnownLetter(const CLineBoundsIterator& cut) const;
};

} // namespace Kestrel
