// The cut of the thorough reading of upright text. It tries every candidate inside its windows, and narrows them only
// by letters that are read well and whose shape leaves little doubt where they end.
#pragma once

#include "Lines/Splitters/ProportionalSplitter.h"

namespace Kestrel {

class CSecondPassSplitter : public CProportionalSplitter {
public:
    CSecondPassSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;
    void OnIncomingArc(CImageRecognizer& cell) override;

protected:
    // The end of a cell, as the narrowing rules see it.
    struct CCellEnd {
        explicit CCellEnd(const CImageRecognizer& cell);

        int x;
        // Where the next letter begins, if that is further left.
        int leftmostX;
        bool isInk;
        // How far the true end may lie from a cut through ink, or beyond a white gap whose sides overhang.
        int slack;
    };

    int Reach() const override;
    std::optional<int> FindLikelyGap() const override;
    bool MayCutAt(const CCandidateCut&) const override { return true; }
    void Prepare() override;

    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
    void NarrowByConfirmedArc(const CImageRecognizer& cell) override;
    void NarrowByArc(const CImageRecognizer& cell) override;
    void NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next) override;
    void NarrowByDevelopedArc(const CImageRecognizer& cell) override;
    void NarrowByFinalArc(const CImageRecognizer& cell) override;

    // Marks may be bits of anything, and the tail of a letter such as "Ц" may go on beyond a cut through ink.
    static bool SaysNothingOfItsEnd(const CImageRecognizer& cell);

private:
    void ForbidCutsInsideCachedLetter(const CImageRecognizer& cell);
    void AbsorbTail();

    bool hasAbsorbedTail_ = false;
};

} // namespace Kestrel
