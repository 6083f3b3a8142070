// The cut of a monospaced line. It looks for the next cut around the next cell boundary, and a cut on the grid is as
// good as a white gap.
#pragma once

#include "Lines/Kinds/MonospaceLine.h"
#include "Lines/Splitters/RasterImageSplitter.h"

namespace Kestrel {

class CMonospaceSplitter final : public CRasterImageSplitter {
public:
    CMonospaceSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;
    CutKind GetCutKind() const override { return isOnGrid_ ? CutKind::Sure : CutKind::Clean; }
    void OnArcAdded(CImageRecognizer& cell) override;

private:
    void Prepare() override;
    void ProposeGapCuts() override;
    void ProposeFinderCuts() override;
    bool AcceptCell(CImageRecognizer& cell) override;
    void OnCellDeveloped(CImageRecognizer& cell) override;
    CGLDArc* CreateFallbackArc() override;

    static const CMonospaceSplitter& EndOf(const CImageRecognizer& cell);
    int Tolerance() const { return std::max(2, XHeight() / 5); }
    bool IsBestCutForBoundary() const;
    // False when the gap is out of reach.
    bool TryGap(int index, bool& isBoundaryWhite);
    void TryColumn(int x);

    const CMonospaceLine& line_;
    // Far outside the line when there is none.
    int previousBoundary_ = -MaxRLEImageSide;
    int nextBoundary_ = MaxRLEImageSide;
    bool isOnGrid_ = false;
};

} // namespace Kestrel
