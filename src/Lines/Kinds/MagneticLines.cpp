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
    // The gap before a narrow digit stands out among its neighbours, and would be taken for a thin space.
    for (CGap& gap : gapFinder_.Gaps())
        gap.allowsPossibleSpace = gap.Width() >= SpaceThresholds().lower;
    return true;
}

} // namespace Kestrel
