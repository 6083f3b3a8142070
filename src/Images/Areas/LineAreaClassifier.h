// The image of a line also holds specks, rules and pieces of the lines above and below. This decides for every
// connected area whether it belongs to the line.
#pragma once

#include "Images/Areas/ConnectedAreas.h"
#include "Images/LineImageInfo.h"

namespace Kestrel {

struct CLanguageSwitches;

class CLineAreaClassifier {
public:
    // The rows of `line` are those of the image. Uses the languages of the current parameters.
    CLineAreaClassifier(const CLineImageInfo& line, const CRLEImage& image, int resolution);
    CLineAreaClassifier(const CLineImageInfo& line, const CRLEImage& image, int resolution,
                        const CLanguageSwitches& languages);

    // Ordered by their middle columns.
    const std::vector<CConnectedArea>& Areas() const { return areas_.areas; }
    bool IsRemoved(int area) const { return isRemoved_[area]; }
    // Some area is a black block of the line's full height and at least an inch wide.
    bool HasSolidBlock() const { return hasSolidBlock_; }
    // The image without the removed areas.
    CRLEImage CreateFilteredImage() const;

private:
    CRLEImage image_;
    CConnectedAreas areas_;
    std::vector<bool> isRemoved_;
    bool hasSolidBlock_ = false;
};

} // namespace Kestrel
