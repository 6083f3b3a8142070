/*
 * Lets features read a cell either as it stands or after normalization, through one interface. The
 * normalizing inspector holds a function that fetches a grapheme image for the cell; the image,
 * its transposed form, the frame and the mapping back then come from that one object, so they
 * agree with one another.
 */
#include "Images/Cell/ImageInspectors.h"

namespace Kestrel {

namespace {

class COriginalImageInspector final : public IImageInspector {
public:
    const CRLEImage& GetImage(const CRecognizerImage& cell) const override { return cell.GetImage(); }
    const CRLEImage& GetTransposedImage(const CRecognizerImage& cell) const override
    {
        return cell.GetTransposedImage();
    }
    CFrameSize GetImageSize(const CRecognizerImage& cell) const override
    {
        return { cell.GetImage().Width(), cell.GetImage().Height() };
    }
    CRect MapRect(const CRecognizerImage&, const CRect& rect) const override { return rect; }
};

class CNormalizedImageInspector final : public IImageInspector {
public:
    using Normalize = const CGraphemeImage& (*)(const CRecognizerImage& cell);

    constexpr explicit CNormalizedImageInspector(Normalize normalize) : normalize_(normalize) {}

    const CRLEImage& GetImage(const CRecognizerImage& cell) const override { return normalize_(cell).image; }
    const CRLEImage& GetTransposedImage(const CRecognizerImage& cell) const override
    {
        return normalize_(cell).transposedImage;
    }
    CFrameSize GetImageSize(const CRecognizerImage& cell) const override
    {
        return { normalize_(cell).frameWidth, normalize_(cell).frameHeight };
    }
    CRect MapRect(const CRecognizerImage& cell, const CRect& rect) const override
    {
        return normalize_(cell).MapRect(rect);
    }

private:
    Normalize normalize_;
};

} // namespace

// A stem 4 wide in a frame of 20 starts at column 8. For the original image the frame and the
// image are equal, so the offset is 0.
CPoint IImageInspector::GetImageOffset(const CRecognizerImage& cell) const
{
    const auto [frameWidth, frameHeight] = GetImageSize(cell);
    const CRLEImage& image = GetImage(cell);
    return { (frameWidth - image.Width()) / 2, (frameHeight - image.Height()) / 2 };
}

const IImageInspector& OriginalImageInspector()
{
    // The inspectors have no state that changes, so one constant serves all cells and callers may
    // hold on to the reference.
    static constexpr COriginalImageInspector inspector;
    return inspector;
}

const IImageInspector& OmnifontImageInspector()
{
    static constexpr CNormalizedImageInspector inspector(
        [](const CRecognizerImage& cell) -> const CGraphemeImage& { return cell.GetGraphemeImage(); });
    return inspector;
}

const IImageInspector& CjkImageInspector()
{
    static constexpr CNormalizedImageInspector inspector(GetCjkAdjustedImage);
    return inspector;
}

const CGraphemeImage& GetCjkAdjustedImage(const CRecognizerImage& cell)
{
    // The cell keeps the result under this type. An empty cell gets a default image, since the
    // constructor of the grapheme image must not be given such a cell.
    struct CCjkAdjustedImage : CGraphemeImage {};
    return cell.Cached<CCjkAdjustedImage>([&] {
        return cell.IsEmpty()
                   ? CCjkAdjustedImage()
                   : CCjkAdjustedImage{ CGraphemeImage(cell.GetMetricImage(), GraphemeImageMode::Ideograph) };
    });
}

} // namespace Kestrel
