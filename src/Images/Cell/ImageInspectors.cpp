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

class COmnifontImageInspector final : public IImageInspector {
public:
    const CRLEImage& GetImage(const CRecognizerImage& cell) const override { return cell.GetGraphemeImage().image; }
    const CRLEImage& GetTransposedImage(const CRecognizerImage& cell) const override
    {
        return cell.GetGraphemeImage().transposedImage;
    }
    CFrameSize GetImageSize(const CRecognizerImage& cell) const override
    {
        return { cell.GetGraphemeImage().frameWidth, cell.GetGraphemeImage().frameHeight };
    }
    CRect MapRect(const CRecognizerImage& cell, const CRect& rect) const override
    {
        return cell.GetGraphemeImage().MapRect(rect);
    }
};

} // namespace

CPoint IImageInspector::GetImageOffset(const CRecognizerImage& cell) const
{
    const auto [frameWidth, frameHeight] = GetImageSize(cell);
    const CRLEImage& image = GetImage(cell);
    return { (frameWidth - image.Width()) / 2, (frameHeight - image.Height()) / 2 };
}

const IImageInspector& OriginalImageInspector()
{
    static constexpr COriginalImageInspector inspector;
    return inspector;
}

const IImageInspector& OmnifontImageInspector()
{
    static constexpr COmnifontImageInspector inspector;
    return inspector;
}

} // namespace Kestrel
