// Cleans the image of a line of what is not its text: texture, rules, parts of the neighbouring lines and specks.
#pragma once

#include "Images/Areas/LineAreaClassifier.h"
#include "Images/LineImageInfo.h"

#include <optional>

namespace Kestrel {

struct CLineFilterOptions {
    // The image was binarized from a gray one, which leaves jagged edges.
    bool hasGray = false;
    bool mayBeFalseGray = true;
    // Another binarization of the same line, to fall back on when texture has eaten this one. May be null.
    CRLEImage companion{};
};

class CLineImageFilter {
public:
    CLineImageFilter(CRLEImage image, CLineImageInfo info, int resolution, const CLineFilterOptions& options = {});

    const CRLEImage& Image() const { return image_; }
    // Its top and bottom are what the neighbouring lines leave to this one.
    const CLineImageInfo& LineInfo() const { return info_; }
    const CLineAreaClassifier& Analysis() const { return *analysis_; }
    bool HasSolidBlock() const { return analysis_->HasSolidBlock(); }
    bool HasRemovedFalseGray() const { return hasRemovedFalseGray_; }

private:
    void LeaveRoomToNeighbours();
    CRLEImage WithoutTexture(int resolution, const CLineFilterOptions& options) const;
    void CleanFalseGray(int resolution);

    CLineImageInfo info_;
    CRLEImage image_;
    std::optional<CLineAreaClassifier> analysis_;
    bool hasRemovedFalseGray_ = false;
};

} // namespace Kestrel
