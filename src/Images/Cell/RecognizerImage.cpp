/*
 * Holds one cell's measured image and derives the other forms from it on demand. Const getters
 * fill mutable caches, so a form costs its work once per edit. An edit runs through SetImage,
 * which first has PrepareChange drop every cache and then measures the new ink against the stored
 * base line and x-height. Those two numbers are kept apart from the image so that they outlive an
 * emptied cell.
 */
#include "Images/Cell/RecognizerImage.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {

// From an empty image both metrics stay UnknownMetric, and PrepareChange then refuses edits.
CRecognizerImage::CRecognizerImage(CMetricImage metricImage) : metricImage_(std::move(metricImage))
{
    if (!IsEmpty()) {
        baseLine_ = metricImage_.BaseLine();
        xHeight_ = metricImage_.xHeight;
    }
}

CRecognizerImage::CRecognizerImage(CMetricImage metricImage, CRLEImage stretchedImage, const CStretchKey& key)
    : CRecognizerImage(std::move(metricImage))
{
    stretchedImages_.push_front({ key, std::move(stretchedImage) });
}

// The mode holds only until the first edit; after that GetGraphemeImage builds the form without
// one.
CRecognizerImage::CRecognizerImage(CMetricImage metricImage, GraphemeImageMode mode)
    : CRecognizerImage(std::move(metricImage))
{
    graphemeImage_ = CGraphemeImage(metricImage_, mode);
}

CRecognizerImage::CRecognizerImage(int baseLine, int xHeight) : baseLine_(baseLine), xHeight_(xHeight) {}

Vsk::CPtr<CRecognizerImage> CRecognizerImage::Clone() const
{
    // The read-only mark and the derived forms are not carried over, so the clone builds its own.
    Vsk::CPtr<CRecognizerImage> clone = CreateEmptyCopy();
    clone->metricImage_ = metricImage_;
    clone->slantAngle_ = slantAngle_;
    clone->shearsRows_ = shearsRows_;
    return clone;
}

Vsk::CPtr<CRecognizerImage> CRecognizerImage::CreateEmptyCopy() const
{
    return Vsk::MakeObject<CRecognizerImage>(baseLine_, xHeight_);
}

const CRasterImage& CRecognizerImage::GetRasterImage() const
{
    if (!rasterImage_)
        rasterImage_ = IsEmpty() ? CRasterImage() : CRasterImage(GetImage());
    return *rasterImage_;
}

const CGraphemeImage& CRecognizerImage::GetGraphemeImage() const
{
    if (!graphemeImage_)
        graphemeImage_ = IsEmpty() ? CGraphemeImage() : CGraphemeImage(metricImage_);
    return *graphemeImage_;
}

const CRLEImage& CRecognizerImage::GetTransposedImage() const
{
    if (transposedImage_.IsNull() && !IsEmpty())
        transposedImage_ = GetImage().Transpose();
    return transposedImage_;
}

const CRLEImage& CRecognizerImage::GetStretchedImage(const CStretchKey& key) const
{
    for (const CStretchedEntry& entry : stretchedImages_)
        if (entry.key == key)
            return entry.image;
    // Adding to a forward_list moves no existing entry, so references handed out for other keys
    // stay valid.
    stretchedImages_.push_front({ key, BuildStretchedImage(metricImage_, key) });
    return stretchedImages_.front().image;
}

CImageRect CRecognizerImage::GetImageRect() const
{
    const CRect& rect = Rect();
    return IsEmpty() ? CImageRect::Undefined() : CImageRect(rect.left, rect.top, rect.right - 1, rect.bottom - 1);
}

CImageRect CRecognizerImage::GetContourRect() const
{
    const CRect& rect = Rect();
    // Columns [10, 20) give 9 to 20 here, and 10 to 19 in GetImageRect.
    return IsEmpty() ? CImageRect::Undefined() : CImageRect(rect.left - 1, rect.top - 1, rect.right, rect.bottom);
}

void CRecognizerImage::AddSlant(int degrees)
{
    VSK_ASSERT(!isReadOnly_);
    // Only the sum is recorded; the pixels and the derived forms stay as they are.
    slantAngle_ += degrees;
}

CImagePoint CRecognizerImage::ShearPoint(CImagePoint point) const
{
    constexpr int Thousandths = 1000;
    const int angle = NormalizeAngle(slantAngle_);
    VSK_ASSERT(GetCosine(angle) != 0);
    const auto tangent = std::lround(double(Thousandths) * GetSine(angle) / GetCosine(angle));
    // Halves go toward zero, as they do when the image is sheared.
    const auto shiftAt = [tangent](int position) {
        // With a tangent of 577, row 10 gives 5770, then 6269 / 1000 = 6 columns to the left. A
        // product of 2500 gives 2999 / 1000 = 2, and 2501 gives 3.
        const std::int64_t product = position * tangent;
        return static_cast<int>((product + (product < 0 ? -1 : 1) * (Thousandths / 2 - 1)) / Thousandths);
    };
    return shearsRows_ ? CImagePoint(point.x - shiftAt(point.y), point.y)
                       : CImagePoint(point.x, point.y + shiftAt(point.x));
}

void CRecognizerImage::PrepareChange()
{
    VSK_ASSERT(!isReadOnly_);
    // SetImage measures the new content with this x-height.
    VSK_ASSERT(xHeight_ != UnknownMetric);
    slots_.clear();
    stretchedImages_.clear();
    transposedImage_ = {};
    graphemeImage_.reset();
    rasterImage_.reset();
}

void CRecognizerImage::SetImage(const CRect& rect, CRLEImage image)
{
    PrepareChange();
    // CMetricImage must be given some ink, so blank content is caught here. The base line and
    // x-height remain, and a later SetImage can fill the cell again.
    if (rect.IsEmpty() || image.IsNull() || image.GetRunCount() == 0) {
        metricImage_ = {};
        return;
    }
    // What an edit leaves above the letter was meant to be there.
    const CCutLimits keepTop{ .top = -1 };
    // The base line turns from a line coordinate into rows below the image's top: 40 with a top of
    // 12 gives 28.
    metricImage_ = CMetricImage(std::move(image), rect, baseLine_ - rect.top, xHeight_,
                                { .lineGeometry = metricImage_.lineGeometry, .cutLimits = keepTop });
}

CRecognizerImage::CCanvas CRecognizerImage::ExpandToRect(const CRect& rect) const
{
    VSK_ASSERT(!rect.IsEmpty());
    if (IsEmpty())
        return { rect, CRLEImage::Blank(rect.Width(), rect.Height()) };

    const CRect& own = Rect();
    const CRect both = own | rect;
    // The union encloses both rectangles, so no margin is negative: own columns [10, 20) and
    // wanted [5, 18) give 5 on the left and 0 on the right.
    return { both, GetImage().Pad(own.left - both.left, own.top - both.top, both.right - own.right,
                                  both.bottom - own.bottom) };
}

} // namespace Kestrel
