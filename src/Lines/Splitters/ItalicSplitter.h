// The cut of the thorough reading of italics. It looks no further than the next ordinary gap, unless what lies before
// that gap is too narrow and too doubtful to be a letter.
#pragma once

#include "Lines/Splitters/SecondPassSplitter.h"

namespace Kestrel {

class CItalicSplitter : public CSecondPassSplitter {
public:
    using CSecondPassSplitter::CSecondPassSplitter;

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;
    void OnArcAdded(CImageRecognizer& cell) override;

protected:
    void Prepare() override;
    void Absorb(CImageSplitter& other, AbsorbMode mode) override;
    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
    void NarrowByConfirmedArc(const CImageRecognizer& cell) override;
    void NarrowByArc(const CImageRecognizer& cell) override;

private:
    void LookBeyond(const CImageSplitter& cut);
};

} // namespace Kestrel
