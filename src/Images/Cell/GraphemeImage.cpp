/*
 * Scales a copy of a cell's image by powers of two, then thickens thin strokes and strips thin
 * runs from the edges, first along the rows and then, on the transposed image, along the columns.
 * What is cut, scaled or thickened is recorded in the same object, because MapRect computes the
 * way back to the cell from it. When too much was cut away, the constructor returns to the bare
 * copy, without scaling or cleaning.
 */
#include "Images/Cell/GraphemeImage.h"

#include "Images/Cell/IdeographThickening.h"

#include <algorithm>

namespace Kestrel {

namespace {

// Text no higher than this is doubled, and no text is halved down to it.
constexpr int SmallTextHeight = 14;
constexpr CRect LargestLetter(0, 0, 80, 60);
constexpr CRect LargestIdeograph(0, 0, 110, 100);
constexpr int MaxWhiskerThickness = 4;

// What the normalization of one direction cut away, in the orientation in which it saw the image.
struct CTrims {
    // References to the object's fields, so that the pass over the transposed image can add its
    // left trim to the top and its top trim to the left.
    int& left;
    int& top;
    int& right;
    int& bottom;
};

// A stem 4 wide and 60 high gets a frame of 20 by 60, so that limits taken from the frame do not
// shrink with its thin side.
void SetFrame(CGraphemeImage& grapheme)
{
    grapheme.frameWidth = std::max(grapheme.image.Width(), grapheme.image.Height() / 3);
    grapheme.frameHeight = std::max(grapheme.image.Height(), grapheme.image.Width() / 3);
}

void HalveToStandardSize(CGraphemeImage& grapheme)
{
    const CRLEImage& image = grapheme.image;
    const CRect& largest = grapheme.mode == GraphemeImageMode::Ideograph ? LargestIdeograph : LargestLetter;
    // A letter of 150 by 100 with an x-height of 60 is halved once: at 75 by 50 it fits, and the
    // loop ends with an x-height of 30.
    while (grapheme.xHeight / 2 > SmallTextHeight && std::min(image.Width(), image.Height()) > 1
           && !largest.Contains(image.Rect())) {
        CRLEImage half = image.Halve();
        const CTrimOffset trimmed = half.TrimMargins();
        // An image that vanishes is dropped before a field changes, so the last scale stays whole.
        if (half.IsNull())
            return;
        ++grapheme.scaleExponent;
        grapheme.trimLeft = grapheme.trimLeft / 2 + trimmed.left;
        grapheme.trimTop = grapheme.trimTop / 2 + trimmed.top;
        // A width of 101 halves to 51; if 1 column goes at the left and 48 remain, 2 went at the
        // right.
        grapheme.trimRight = grapheme.trimRight / 2 + (image.Width() + 1) / 2 - half.Width() - trimmed.left;
        grapheme.trimBottom = grapheme.trimBottom / 2 + (image.Height() + 1) / 2 - half.Height() - trimmed.top;
        grapheme.baseLineOffset = grapheme.baseLineOffset / 2 - trimmed.top;
        grapheme.xHeight /= 2;
        grapheme.sizeValue /= 2;
        grapheme.image = std::move(half);
    }
}

void Double(CGraphemeImage& grapheme)
{
    grapheme.image = grapheme.image.Double();
    grapheme.baseLineOffset *= 2;
    grapheme.xHeight *= 2;
    grapheme.sizeValue *= 2;
    grapheme.scaleExponent = -1;
}

// How much the strokes across the rows lack of about an eighth of the frame.
int FindThickening(const CRLEImage& image, int frameAlong, int frameAcross, GraphemeImageMode mode)
{
    // Too few short runs give no measure of the strokes, and the early return also keeps the
    // divisor above zero. With 40 along and 50 across the wanted width is 6, so 50 runs of 150
    // pixels, 3 on average, lack 3.
    const CRunCount strokes = image.CountShortRuns(frameAlong / 2);
    if (strokes.runs <= frameAcross / 2)
        return 0;
    if (mode == GraphemeImageMode::Ideograph)
        return FindIdeographThickening(image, strokes, frameAlong, frameAcross);
    int wanted = std::max((std::min(frameAlong, 2 * frameAcross) + 7) / 8, 2) + 1;
    // An ornate capital has many strokes, which must not run together.
    if (mode == GraphemeImageMode::DropCapital)
        wanted = std::min(wanted, image.Width() / (2 * (image.GetDataLength() / image.Height()) - 1));
    return std::max(wanted - (strokes.pixels + strokes.runs / 2) / strokes.runs, 0);
}

// Drops the thin runs of the top and bottom rows. Returns whether the image changed; it may become null.
bool RemoveWhiskers(CRLEImage& image, int pixelSize, const CTrims& trims)
{
    const int height = image.Height();
    // Half the height at most, so that the two bands do not overlap.
    const int band = std::min(std::max(height / 10, pixelSize), height / 2);
    const int maxLength = std::min(pixelSize, MaxWhiskerThickness);

    CRLEImage cleaned(image.Width(), height, image.Capacity());
    const CRLERun* const middle = image.Row(band);
    const CRLERun* const lowerBand = SkipRLERows(middle, height - 2 * band);
    CRLERun* end = RemoveShortRLERuns(image.Runs(), cleaned.MutableRuns(), maxLength, band);
    end = RemoveShortRLERuns(lowerBand, std::copy(middle, lowerBand, end), maxLength, band);

    const bool droppedRuns = end - cleaned.Runs() != SkipRLERows(lowerBand, band) - image.Runs();
    // Two row ends in succession mean an empty last row, which is trimmed even when no run was
    // dropped.
    const bool lastRowIsEmpty = end[-2].IsTerminator();
    if (!droppedRuns && !lastRowIsEmpty)
        return false;

    const CTrimOffset trimmed = cleaned.TrimMargins();
    if (!cleaned.IsNull()) {
        trims.left += trimmed.left;
        trims.top += trimmed.top;
        trims.right += image.Width() - trimmed.left - cleaned.Width();
        trims.bottom += height - trimmed.top - cleaned.Height();
    }
    image = std::move(cleaned);
    return true;
}

// Returns whether the image changed; it may become null.
bool NormalizeRows(CRLEImage& image, int thickening, int pixelSize, const CTrims& trims)
{
    if (thickening > 0)
        image.DilateRight(thickening);
    // A page pixel that has shrunk to 0 rules the cleaning out. The cleaning stands first in the
    // return so that it also runs on a thickened image.
    const bool mayHaveWhiskers = thickening < pixelSize && 2 * pixelSize < image.Width();
    return (mayHaveWhiskers && RemoveWhiskers(image, pixelSize, trims)) || thickening > 0;
}

// Fails when the cleaning would take too much of the letter.
bool Normalize(CGraphemeImage& g, bool thickensStrokes)
{
    SetFrame(g);
    if (thickensStrokes)
        g.dilationX = FindThickening(g.image, g.frameWidth, g.frameHeight, g.mode);
    NormalizeRows(g.image, g.dilationX, g.sizeValue, { g.trimLeft, g.trimTop, g.trimRight, g.trimBottom });
    if (g.image.IsNull())
        return false;

    g.transposedImage = g.image.Transpose();
    if (thickensStrokes)
        g.dilationY = FindThickening(g.transposedImage, g.frameHeight, g.frameWidth, g.mode);
    // The trims change places because this image is transposed. The upright image is rebuilt from
    // it when it changed, so that the two agree.
    if (NormalizeRows(g.transposedImage, g.dilationY, g.sizeValue,
                      { g.trimTop, g.trimLeft, g.trimBottom, g.trimRight })) {
        if (g.transposedImage.IsNull())
            return false;
        g.image = g.transposedImage.Transpose();
    }

    g.baseLineOffset -= g.trimTop;
    SetFrame(g);
    // With a frame 50 wide and a page pixel of 2, up to 10 columns may go at either side.
    return std::max(g.trimLeft, g.trimRight) <= std::max(g.frameWidth / 5, 2 * g.sizeValue)
           && std::max(g.trimTop, g.trimBottom) <= std::max(g.frameHeight / 5, 2 * g.sizeValue);
}

CGraphemeImage CopyOfCell(const CMetricImage& cell, GraphemeImageMode mode)
{
    CGraphemeImage grapheme;
    grapheme.image = cell.image;
    grapheme.baseLineOffset = cell.baseLineOffset;
    grapheme.xHeight = cell.xHeight;
    grapheme.isVerticalLine = cell.lineGeometry.isVerticalLine;
    grapheme.sizeValue = cell.scaleFactor;
    grapheme.mode = mode;
    return grapheme;
}

} // namespace

CGraphemeImage::CGraphemeImage(const CMetricImage& cell, GraphemeImageMode imageMode)
    : CGraphemeImage(CopyOfCell(cell, imageMode))
{
    // Dots and dashes keep their weight.
    const bool thickensStrokes = 6 * image.Height() > xHeight;
    if (xHeight > SmallTextHeight && image.Height() > 2 && image.Width() > 2)
        HalveToStandardSize(*this);
    else
        Double(*this);

    // The fresh copy has no trims, no dilation and exponent 0, so MapRect then returns its
    // argument unchanged.
    if (!Normalize(*this, thickensStrokes)) {
        *this = CopyOfCell(cell, imageMode);
        transposedImage = image.Transpose();
        SetFrame(*this);
    }
}

// With a trim of 2 at the left, a dilation of 1 and one halving, columns 5 to 10 inside the image
// become 7 to 11 and then 14 to 23.
CRect CGraphemeImage::MapRect(CRect rect) const
{
    // A side that lies on the edge of the image goes out to the edge of the cell.
    rect.left += rect.left > 0 ? trimLeft : 0;
    rect.top += rect.top > 0 ? trimTop : 0;
    rect.right += (rect.right >= image.Width() ? trimRight : 0) + trimLeft - dilationX;
    rect.bottom += (rect.bottom >= image.Height() ? trimBottom : 0) + trimTop - dilationY;
    if (scaleExponent < 0)
        return CRect(rect.left / 2, rect.top / 2, rect.right / 2, rect.bottom / 2);

    const int factor = 1 << scaleExponent;
    return CRect(rect.left * factor, rect.top * factor, (rect.right + 1) * factor - 1, (rect.bottom + 1) * factor - 1);
}

} // namespace Kestrel
