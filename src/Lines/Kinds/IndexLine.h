// A short code of digits that stand one in a box, as the postal index on an envelope does.
#pragma once

#include "Lines/RasterLine.h"

namespace Kestrel {

class CIndexLine : public CRasterLine {
public:
    CIndexLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage);

    // The widths that a digit may have.
    int MinCell() const { return XHeight() * 10 / 22; }
    int MaxCell() const { return Vsk::CeilDivide(XHeight() * 10, 12); }
    // The mean width of the digits that stand free; none when none does.
    std::optional<int> Pitch() const { return pitch_; }
    int EffectivePitch() const { return pitch_.value_or((XHeight() + 1) / 2); }
    // A gap that may as well be a break in a digit.
    bool IsCrack(const CGap& gap) const { return gap.Width() <= XHeight() / 15; }

private:
    bool FindSpaces() override;
    std::optional<int> EstimatePitch() const;
    bool IsBesideBoxBorder(int gap, int direction) const;

    std::optional<int> pitch_;
};

} // namespace Kestrel
