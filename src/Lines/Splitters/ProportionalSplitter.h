// The base of the cuts of text whose letters differ in width: it proposes the next few white gaps and the candidates of
// the line's cut finder, as far as its windows and the width of the widest letter allow.
#pragma once

#include "Lines/Splitters/RasterImageSplitter.h"

namespace Kestrel {

class CProportionalSplitter : public CRasterImageSplitter {
protected:
    using CRasterImageSplitter::CRasterImageSplitter;

    // The width of the widest letter.
    virtual int Reach() const = 0;
    // How far away the first ordinary gap may be and still be tried before the narrow ones.
    virtual int LikelyWidth() const { return XHeight(); }
    // The likeliest end of the letter among the gaps.
    virtual std::optional<int> FindLikelyGap() const;
    virtual bool MayCutAt(const CCandidateCut& candidate) const = 0;

    void Prepare() override;
    void ProposeGapCuts() override;
    void ProposeFinderCuts() override;
    CGLDArc* CreateFallbackArc() override;

    const CGap& GapAt(int index) const { return Line().Gaps()[index]; }
    int LastGap() const { return Fragment().Piece().lastGap; }
    // Null when the cut has passed the last gap of the piece.
    const CGap* NextGap() const { return Cut().GapIndex() < LastGap() ? &GapAt(Cut().GapIndex() + 1) : nullptr; }
    // The index of the first, second or third gap after the cut that is not narrow.
    std::optional<int> FindOrdinaryGap(int ordinal) const;

    // The last gap to propose.
    int gapLimit = 0;

private:
    void ProposePieceEnd();
};

} // namespace Kestrel
