// Cleans the image of a line of what is not its text: rules, parts of the neighbouring lines and specks.
#pragma once

#include "Images/Areas/LineAreaClassifier.h"
#include "Images/LineImageInfo.h"

#include <optional>

namespace Kestrel {

class CLineImageFilter {
public:
    // `hasGray` tells that the image was binarized from a gray one, which leaves jagged edges.
    CLineImageFilter(CRLEImage image, CLineImageInfo info, int resolution, bool hasGray = false);

    const CRLEImage& Image() const { return image_; }
    // Its rows are those of the image; top and bottom are what the neighbouring lines leave to this one.
    const CLineImageInfo& LineInfo() const { return info_; }
    const CLineAreaClassifier& Analysis() const { return *analysis_; }
    bool HasSolidBlock() const { return analysis_->HasSolidBlock(); }

private:
    void MakeRelative();

    CLineImageInfo info_;
    CRLEImage image_;
    std::optional<CLineAreaClassifier> analysis_;
};

} // namespace Kestrel
