// The code lines of cheques. Their characters have fixed proportions, so the spaces follow from the height alone.
#pragma once

#include "Lines/RasterLine.h"

namespace Kestrel {

// The thresholds are set once, in the constructor. FindSpaces turns inner gaps wider than the
// x-height into spaces and lets gaps from the lower threshold up be possible ones.
class CMagneticLine : public CRasterLine {
public:
    // An object of too few rows is a speck whatever its weight: at an x-height of 45, fewer than
    // 10.
    bool IsSpeck(int top, std::span<const int> rowPixels, int baseLine) const override;

protected:
    CMagneticLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage,
                  TextType type, CSpaceThresholds thresholds);

    bool FindSpaces() override;
};

// At an x-height of 30 the thresholds are 20 and 10, so a gap of 10 may already be a space.
class CCMC7Line : public CMagneticLine {
public:
    CCMC7Line(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
        : CMagneticLine(std::move(image), params, std::move(topLevelImage), TextType::Cmc7,
                        { .upper = 2 * params.xHeight / 3, .lower = params.xHeight / 3 })
    {
    }
};

// Both thresholds equal the x-height, so narrower gaps are not even possible spaces.
class CE13bLine : public CMagneticLine {
public:
    CE13bLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
        : CMagneticLine(std::move(image), params, std::move(topLevelImage), TextType::E13B,
                        { .upper = params.xHeight, .lower = params.xHeight })
    {
    }
};

} // namespace Kestrel
