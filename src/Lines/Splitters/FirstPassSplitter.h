// The cut of the first, quick reading of a piece. It tries only thin places, keeps away from its own cut and from the
// next gap, and is the readiest of the splitters to believe a well-read letter.
#pragma once

#include "Lines/Splitters/ItalicSplitter.h"

namespace Kestrel {

class CFirstPassSplitter final : public CItalicSplitter {
public:
    using CItalicSplitter::CItalicSplitter;

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;

private:
    bool MayCutAt(const CCandidateCut& candidate) const override { return candidate.isThin || candidate.isInTextGap; }
    void Prepare() override;
    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
    void NarrowByConfirmedArc(const CImageRecognizer& cell) override;
    void NarrowByArc(const CImageRecognizer& cell) override;
    void NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next) override;
    void FollowCutZones();
};

} // namespace Kestrel
