// The cut of a CJK line. It goes first to the end of the cell that was read ahead from here, and looks no further when
// that is a sure character.
#pragma once

#include "Cjk/Lines/CjkLineAdmixture.h"
#include "Lines/Splitters/RasterLineFragment.h"
#include "Lines/Splitters/TextSplitter.h"

namespace Kestrel {

class CCJKLineFragment final : public CRasterLineFragment {
public:
    explicit CCJKLineFragment(CFragmentRequest request);

    // May be null.
    CCjkLineAdmixture* Admixture() const { return admixture_; }
    const CCjkSizeRange& Pitch() const { return pitch_; }

private:
    std::unique_ptr<CImageSplitter> CreateSplitter(CLineBoundsIterator cut) override;

    CCjkLineAdmixture* admixture_;
    CCjkSizeRange pitch_;
};

std::unique_ptr<CLineFragment> CreateCjkFragment(CFragmentRequest request);

class CCJKSplitter final : public CTextSplitter {
public:
    // A cell that is surely CJK starts here, with white on both sides, or ends here.
    bool startsCjk = false;
    bool endsCjk = false;

    CCJKSplitter(CLineBoundsIterator cut, int baseRow, CCJKLineFragment& fragment);

    CCjkLineAdmixture* Admixture() const { return CjkFragment().Admixture(); }

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;
    std::unique_ptr<CImageRecognizer> CreateArc(const CImageSplitter& target, CellCheck check) override;
    std::unique_ptr<CImageRecognizer> CreateArcWithImage(CMetricImage image) override;
    void SortArcs() override;

private:
    CCJKLineFragment& CjkFragment() const { return static_cast<CCJKLineFragment&>(Fragment()); }
    bool IsColumn() const { return Line().Params().flags.Has(LineFlag::VerticalCjk); }
    // Null also for a cut through ink.
    const CCjkPrerecognizedCell* FindOwnCell() const;

    void Prepare() override;
    bool CellFits(const CCjkPrerecognizedCell& cell) const;
    void LimitByGeometry();
    void ProposeGapCuts() override;
    void ProposePrerecognizedCut();
    void ProposeGapsNearPitch();

    bool FollowsEuropeanRules(const CImageRecognizer& cell) const;
    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
    void NarrowByConfirmedArc(const CImageRecognizer& cell) override;
    void NarrowByArc(const CImageRecognizer& cell) override;
    void NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next) override;
    void NarrowByDevelopedArc(const CImageRecognizer& cell) override;
    void NarrowByFinalArc(const CImageRecognizer& cell) override;
    void Pin(int x, int tolerance);
    void ForbidInkCuts() { windows.softLow = windows.softHigh + 1; }
};

} // namespace Kestrel
