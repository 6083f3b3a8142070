/*
 * Maps feature windows to pixels, cuts out what lies there and keeps the result with the cell.
 * GetDerivedImage turns the mapped window into a CRegion, looks that up in the list in the cell's
 * slot and, on a miss, has CutRegion do the work. Plain windows are cut from the cell's own metric
 * image, roots from the inspector's image by CutRoot.
 */
#include "Patterns/DFeatures/DerivedImages.h"

#include "Patterns/DFeatures/RootCut.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {
namespace {

// The key of a cut. It holds pixels and not frame units, so features whose windows round to the
// same pixels share one image. Inspectors are compared by address.
struct CRegion {
    const IImageInspector* inspector;
    CRect window;
    std::optional<CRootSides> rootSides{};

    bool operator==(const CRegion&) const = default;
};

struct CDerivedImages : std::vector<std::pair<CRegion, Vsk::CPtr<CRecognizerImage>>> {};

// The part of the cell's own image that lies under a window of the inspected one; empty without ink.
CMetricImage CutDFeatureWindow(const IImageInspector& inspector, const CRecognizerImage& cell, const CRect& window)
{
    const CMetricImage& whole = cell.GetMetricImage();
    const CRect cut = inspector.MapRect(cell, window) & whole.image.Rect();
    if (cut.IsEmpty() || whole.image.GetBlackPixelCount(cut) == 0)
        return {};
    return CreateStandaloneMetricImage(whole.image.Crop(cut), cut, whole.lineGeometry.isVerticalLine);
}

CMetricImage CutRegion(const CRegion& region, const CRecognizerImage& cell)
{
    const IImageInspector& inspector = *region.inspector;
    if (!region.rootSides)
        return CutDFeatureWindow(inspector, cell, region.window);
    const CRLEImage root =
        CutRoot(inspector.GetImage(cell), inspector.GetTransposedImage(cell), region.window, *region.rootSides);
    if (root.IsNull() || root.GetRunCount() == 0)
        return {};
    return CreateStandaloneMetricImage(root, root.Rect(), cell.GetMetricImage().lineGeometry.isVerticalLine);
}

} // namespace

std::optional<CRect> MapWindow(const IImageInspector& inspector, const CRecognizerImage& cell, const CRect& window)
{
    constexpr int Frame = CDFeature::FrameSize;
    const auto [width, height] = inspector.GetImageSize(cell);
    const CPoint offset = inspector.GetImageOffset(cell);
    // Rounds outward, so that the window keeps pixels it covers in part. Taking off the offset
    // leads from the frame to the image, and clipping there can still leave too little.
    const CRect inFrame(window.left * width / Frame, window.top * height / Frame,
                        Vsk::CeilDivide(window.right * width, Frame), Vsk::CeilDivide(window.bottom * height, Frame));
    const CRect pixels = inFrame.Shifted(-offset.x, -offset.y) & inspector.GetImage(cell).Rect();
    return pixels.Width() >= 2 && pixels.Height() >= 2 ? std::optional(pixels) : std::nullopt;
}

const CRecognizerImage* GetDerivedImage(const IImageInspector& inspector, const CRecognizerImage& cell,
                                        const CDFeature& feature)
{
    const std::optional<CRect> window = MapWindow(inspector, cell, feature.window);
    if (!window)
        return nullptr;
    CRegion region{ &inspector, *window };
    // A pair is cut straight and has no sides. For the other kinds emplace() zeroes the sides,
    // which makes them Ordinary until a CjkRoot feature brings its own.
    if (feature.kind != DFeatureKind::GraphemePair)
        region.rootSides.emplace();
    if (feature.kind == DFeatureKind::CjkRoot)
        for (int side = 0; side < std::ssize(*region.rootSides); ++side)
            (*region.rootSides)[side] = static_cast<RootSide>(feature.GetRootSideKind(side));

    CDerivedImages& images = cell.Slot<CDerivedImages>();
    for (const auto& [known, image] : images)
        if (known == region)
            return image.get();
    const CMetricImage part = CutRegion(region, cell);
    // A cut without ink is stored as null, so it is not tried again. Growing the vector moves the
    // pointers but not the images, so results handed out earlier stay valid.
    images.emplace_back(region, part.IsEmpty() ? nullptr : Vsk::MakeObject<CRecognizerImage>(part));
    return images.back().second.get();
}

} // namespace Kestrel
