// The cell of a CJK line. It is read in full as soon as it is proposed, by the European recognizers and the CJK ones,
// unless it was read ahead.
#pragma once

#include "Cjk/Unified/CjkCellReading.h"
#include "Lines/Splitters/RasterImageRecognizer.h"

namespace Kestrel {

class CCjkLineAdmixture;
class CCJKSplitter;
struct CCjkPrerecognizedCell;

class CCJKImageRecognizer final : public CRasterImageRecognizer {
public:
    using CRasterImageRecognizer::CRasterImageRecognizer;
    CCJKImageRecognizer(const CCJKImageRecognizer& other, CLineFragment& fragment)
        : CRasterImageRecognizer(other, fragment)
    {
    }

    std::unique_ptr<CGLDArc> Clone() const override;
    std::unique_ptr<CImageRecognizer> CloneFor(CLineFragment& fragment) const override;
    bool IsWorseThan(const CGLDArc& other) const override;
    // The base line of a CJK line does not follow its cells.
    bool IsReliableLetter() const override { return false; }

    void CompleteResult() override;
    void Recognize() override {}
    void ContinueRecognition() override {}
    void FinishRecognition() override;

private:
    CCJKSplitter& Start() const;
    CCJKSplitter& End() const;
    CCjkLineAdmixture* Admixture() const;
    bool IsColumn() const;
    bool HasWhiteOnBothSides() const;
    const CCjkPrerecognizedCell* FindPrerecognized() const;

    bool IsDoubleDash() const;
    bool MayLieOnItsSide() const;
    bool IsWorthCjkReading() const;
    bool IsRegularCell() const;
    CCompactRecResult ReadAsEuropean(const CRecognizerImage& cell) const;
    CCompactRecResult ReadOnItsSide() const;
    void ReadAsBoth(const CCjkPrerecognizedCell* stored);
    void Take(const CCjkCellReading& reading);
    void FilterVariants();
    void SetCertainties();
};

} // namespace Kestrel
