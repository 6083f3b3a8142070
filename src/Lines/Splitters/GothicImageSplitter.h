// The cut of the thorough reading of black letter. Its letters are all stems, so no reading narrows the windows.
#pragma once

#include "Lines/Splitters/TextSplitter.h"

namespace Kestrel {

class CGothicImageSplitter final : public CProportionalSplitter {
public:
    CGothicImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;

private:
    int Reach() const override { return Vsk::CeilDivide(12 * XHeight(), 5); }
    int LikelyWidth() const override { return Reach(); }
    bool MayCutAt(const CCandidateCut& candidate) const override { return candidate.isThin; }
    void Prepare() override;
    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
};

} // namespace Kestrel
