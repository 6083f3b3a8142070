// The model of one training step, which the host's dialog reads and changes.
#pragma once

#include "Training/CandidateRules.h"
#include "Training/TeachImageSplitter.h"

#include <Kestrel/Training.h>

namespace Kestrel {

class CTeacherInformation final : public ITeacherInformation {
public:
    // The candidates are cells of the cut.
    CTeacherInformation(CTeachImageSplitter& cut, CCandidates candidates, const CImageRecognizer& proposed,
                        CPatternStyles styles, ITrainingMessages* messages);

    CBitmap CreateImageBitmap() const override;
    CRect GetSelectionRect() const override { return ToWindow(selection_.image.rect); }
    CRect GetAllowedRect() const override;

    bool HasPrevious() const override { return FindPrevious() != nullptr; }
    bool HasNext() const override { return FindNext() != nullptr; }
    void SelectPrevious() override { Select(FindPrevious()); }
    void SelectNext() override { Select(FindNext()); }
    void SetSelectionRect(const CRect& rect) override;

    Vsk::CUnicodeSet GetAllowedCharacters() const override;
    std::u16string GetName() const override { return name_; }
    bool SetName(std::u16string_view name) override;
    CPatternStyles GetStyleFlags() const override { return styles_; }
    void SetStyleFlags(CPatternStyles styles) override { styles_ = styles; }
    std::string GetPatternSetName() const override;

    const CSelectedCell& Selection() const { return selection_; }
    // It has no grapheme while the selection has no name.
    CCachePatternLabel GetLabel() const;

private:
    CRect ToWindow(const CRect& rect) const { return rect.Shifted(-window_.left, -window_.top); }
    const CImageRecognizer* FindPrevious() const;
    const CImageRecognizer* FindNext() const;
    void Select(const CImageRecognizer* candidate);

    void ProposeName(const CCompactRecResult& result, const CRecVariant& reference = {});
    bool ProposeVariant(const CRecVariant& variant);
    GridId FindGraphemeForText(std::u16string_view text) const;
    GridId PickByShape(const CGridSet& graphemes) const;

    CTeachImageSplitter& cut_;
    ITrainingMessages* messages_;
    // From the narrowest to the widest, no two alike.
    std::vector<const CImageRecognizer*> candidates_;
    // The part of the line that is shown.
    CRect window_;
    CSelectedCell selection_;
    std::u16string name_;
    GridId grapheme_ = NoGrid;
    CPatternStyles styles_;
};

} // namespace Kestrel
