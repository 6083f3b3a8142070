#include "Lines/Kinds/MagneticLines.h"

namespace Kestrel {

CMagneticLine::CMagneticLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage,
                             TextType type, CSpaceThresholds thresholds)
    : CRasterLine(std::move(image), params, std::move(topLevelImage))
{
    VSK_ASSERT(params.textType.Has(type));
    SetSpaceThresholds(thresholds, XHeight());
}

bool CMagneticLine::IsSpeck(int top, std::span<const int> rowPixels, int baseLine) const
{
    return std::ssize(rowPixels) < 2 * XHeight() / 9 || CRasterLine::IsSpeck(top, rowPixels, baseLine);
}

bool CMagneticLine::FindSpaces()
{
    ClassifyGaps(XHeight(), XHeight() / 3);
    return true;
}

} // namespace Kestrel
