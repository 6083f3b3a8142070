// A piece of a text line (a character cell, a group of cells, a sample) with the vertical metrics of its line.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <climits>
#include <memory>
#include <optional>

namespace Kestrel {

// Measured by the CJK line geometry; images only carry it.
struct CCjkLineGeometryInfoData;

struct CCjkLineGeometryInfo {
    bool isVerticalLine = false;
    std::shared_ptr<const CCjkLineGeometryInfoData> data{};
};

// In line coordinates: ink is cut off at the top only if the rest starts above `top`, and at the bottom only if the
// rest ends below `bottom`. The defaults set no limit.
struct CCutLimits {
    int top = INT_MAX;
    int bottom = -1;
};

struct CMetricImageOptions {
    CCjkLineGeometryInfo lineGeometry{};
    int scaleFactor = 1;
    CCutLimits cutLimits{};
    // Cut off light specks that empty rows separate from the body.
    bool cutDetachedParts = true;
};

class CMetricImage {
public:
    // A step, column or count that was not found or not measured. It is larger than any real one.
    static constexpr int Unset = 32767;

    CMetricImage() = default;
    // Trims the image to its ink, of which it must have some, and measures it. `imageRect` is in line coordinates.
    CMetricImage(CRLEImage cellImage, const CRect& imageRect, int rowsToBaseLine, int lineXHeight,
                 const CMetricImageOptions& options = {});

    bool IsEmpty() const { return image.IsNull(); }
    int Width() const { return rect.Width(); }
    int Height() const { return rect.Height(); }
    // In line coordinates.
    int BaseLine() const { return rect.top + baseLineOffset; }
    // Black pixels per row.
    std::vector<int> CountRowPixels() const;

    // Keeps the ink of the rows [first, end), counted from the top of the image, and moves the rectangle with it.
    // Returns whether anything changed; without ink there the image becomes empty.
    bool CropToRows(int first, int end, bool checkWidth = false);
    // Whether keeping only the columns [left, right) would leave the letter's shape intact.
    bool IsCropWidthAcceptable(int left, int right) const;

    // Removes what the neighbouring lines left in a cell at the edge of a line that is `lineBottom` rows high: detached
    // ink first and, with `trySplit`, ink that touches the letter. Returns whether anything changed.
    bool Recut(int lineBottom, bool trySplit, const CCutLimits& limits = {});
    // The last row of what seems to hang on the letter from above. Only for an image at the top edge of its line.
    std::optional<int> FindTopSplit(std::optional<int> firstRow = {});
    // The last row of the letter above what seems to hang below it. Only for an image at the bottom edge of its line.
    std::optional<int> FindBottomSplit(int lineBottom, std::optional<int> endRow = {});

    CRLEImage image;
    // In line coordinates: row 0 is the top row of the line image.
    CRect rect{};
    // Rows from the top of the image down to the base line.
    int baseLineOffset = 0;
    // The height of the line's small letters.
    int xHeight = 0;
    // Rows above the base line at which the ink, going down, becomes markedly wider.
    int upperStep = Unset;
    // Rows below the base line at which the ink, going down, becomes markedly narrower.
    int lowerStep = Unset;
    // Black pixels of the rows that were cut off.
    int removedPixels = 0;
    // The base line of a vertical line, counted from the left of the image.
    int baseColumn = Unset;
    // How much the image is magnified against the page.
    int scaleFactor = 1;
    int emptyColumns = Unset;
    CCjkLineGeometryInfo lineGeometry;
    // Set by whoever cuts the cell: it has hardly more ink than a speck.
    bool isSmallPiece = false;
    bool hasEmptyRow = false;
    bool topSplitSearched = false;
    bool bottomSplitSearched = false;

private:
    struct CDetachmentRule;

    bool CutDetachedParts(const CDetachmentRule& rule, const CCutLimits& limits);
    bool TrimAtLineEdges(int lineBottom);
    void FindSteps();
};

// An image that lies at the corner of its line.
CMetricImage CreateMetricImageAtOrigin(const CRLEImage& image, int baseLineOffset, int xHeight, int scaleFactor = 1,
                                       bool isVerticalLine = false);
// An image that is its own line: it stands on the base line and is one x-height high.
CMetricImage CreateStandaloneMetricImage(const CRLEImage& image, const CRect& rect, bool isVerticalLine = false);
// See CRLEImage::Shear; rows move by their number in line coordinates, so the cells of a line stay aligned.
CMetricImage ShearMetricImage(const CMetricImage& source, int numerator, int denominator,
                              std::vector<int>* rowShifts = nullptr);

} // namespace Kestrel
