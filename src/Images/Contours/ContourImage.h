// The contour tree of a bilevel image: the outlines of its black regions, their holes, the regions inside those holes,
// and so on. It never changes once built, and contour parts keep it alive through a counted reference.
#pragma once

#include "Images/Contours/Contour.h"

#include <Kestrel/Object.h>

#include <memory>
#include <optional>
#include <vector>

namespace Kestrel {

class CRasterToContourMap;
class CRLEImage;
struct CTracedContours;

// A place in the boundary pixels of a contour.
struct CContourPosition {
    const CContour* contour;
    int index;
};

class CContourImage : public Vsk::IObject {
public:
    // The origin is where the image's top-left pixel lies in the coordinates of the contours.
    explicit CContourImage(const CRLEImage& image, int originX = 0, int originY = 0);
    CContourImage(const CContourImage&) = delete;
    CContourImage& operator=(const CContourImage&) = delete;
    ~CContourImage() override;

    CSiblingContours GetTopLevelContours() const { return CSiblingContours(contours_); }
    // Depth first, each contour before those inside it.
    std::span<const CContour> GetContours() const { return contours_; }

    // Of the corners of all contours; just the origin when there is none.
    const CImageRect& GetCornerRect() const { return cornerRect_; }
    int GetBlackArea() const { return blackArea_; }
    int GetTotalLength() const;
    // The width of the one straight stroke that has the same area and the same length of contour.
    CFixedNumber GetStrokeWidth() const;
    int CountTurnsInRect(const CImageRect& rect) const;

    // The contour along that side of a black pixel which faces the given way; nothing when black lies there too.
    std::optional<CContourPosition> FindContourPixel(CImagePoint pixel, Step side) const;

private:
    std::vector<CContour> contours_;
    std::vector<Step> steps_;
    std::vector<CImagePoint> pixels_;
    CImageRect cornerRect_;
    int blackArea_ = 0;
    mutable std::unique_ptr<CRasterToContourMap> rasterMap_;

    void BuildTree(CTracedContours traced, CImageVector origin);
    void Measure(CContour& contour);
};

// (p - sqrt(p² - areaTerm)) / 4 for p = length + 4; the whole pixels of p / 4 when the shape is too compact for that.
CFixedNumber SolveStrokeWidth(int length, int64_t areaTerm);

} // namespace Kestrel
