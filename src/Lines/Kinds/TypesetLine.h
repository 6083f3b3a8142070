// A line of proportionally spaced text: the usual kind.
#pragma once

#include "Lines/RasterLine.h"

namespace Kestrel {

class CSpaceThresholdFinder;

class CTypesetLine : public CRasterLine {
public:
    CTypesetLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage);

protected:
    bool FindSpaces() override;

    CSpaceThresholdFinder CreateThresholdFinder() const;
    // Keeps the letters of a spaced-out word together.
    void ApplyLetterSpacing(CSpaceThresholds thresholds);

private:
    void DemoteNarrowSpaces();
    void PromoteIsolatedGaps();
};

} // namespace Kestrel
