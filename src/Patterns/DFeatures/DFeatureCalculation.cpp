#include "Images/Cell/BorderProfileFeatures.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/DFeatures/DFeature.h"
#include "Patterns/DFeatures/DFeatureMeasures.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {
namespace {

// The feature's window in pixels of the inspected image; nothing when it is too small to measure.
std::optional<CRect> MapWindow(const IImageInspector& inspector, const CRecognizerImage& cell, const CRect& window)
{
    constexpr int Frame = CDFeature::FrameSize;
    const auto [width, height] = inspector.GetImageSize(cell);
    const CPoint offset = inspector.GetImageOffset(cell);
    const CRect inFrame(window.left * width / Frame, window.top * height / Frame,
                        Vsk::CeilDivide(window.right * width, Frame), Vsk::CeilDivide(window.bottom * height, Frame));
    const CRect pixels = inFrame.Shifted(-offset.x, -offset.y) & inspector.GetImage(cell).Rect();
    return pixels.Width() >= 2 && pixels.Height() >= 2 ? std::optional(pixels) : std::nullopt;
}

std::optional<int> Measure(const CDFeature& feature, const CRLEImage& image, const CRLEImage& transposedImage,
                           const CRect& window)
{
    const auto side = static_cast<WindowSide>(feature.parameter);
    const bool isVertical = side == WindowSide::Top || side == WindowSide::Bottom;
    const ProfileEnd end = side == WindowSide::Left || side == WindowSide::Top ? ProfileEnd::Near : ProfileEnd::Far;
    const auto scan = [&](bool columns) {
        return columns ? CScanWindow::OfColumns(transposedImage, window) : CScanWindow::OfRows(image, window);
    };

    switch (feature.kind) {
    case DFeatureKind::Density:
        return MeasureDensity(scan(false));
    case DFeatureKind::Concavity:
        return MeasureConcavity(scan(isVertical), end);
    case DFeatureKind::Slope:
        return MeasureSlope(scan(isVertical), end);
    case DFeatureKind::EmptyBand:
        return MeasureEmptyBand(scan(isVertical));
    case DFeatureKind::Convexity:
        return MeasureConvexity(scan(isVertical), end);
    case DFeatureKind::MaxStep:
        return MeasureMaxStep(scan(isVertical), end);
    case DFeatureKind::Breaks:
        return MeasureBreaks(scan(isVertical), end);
    case DFeatureKind::LongestRun:
        return isVertical ? MeasureLongestRun(scan(true), feature.window.Height(), feature.window.Width())
                          : MeasureLongestRun(scan(false), feature.window.Width(), feature.window.Height());
    case DFeatureKind::CentreOfMass:
        return MeasureCentreOfMass(scan(!isVertical));
    case DFeatureKind::Skew:
        return MeasureSkew(image, window);
    case DFeatureKind::WhiteBay:
        return MeasureBay(image.Crop(window).Invert(), side);
    case DFeatureKind::BlackBay:
        return MeasureBay(image.Crop(window), side);
    case DFeatureKind::Holes:
        return MeasureHoles(image, window);
    case DFeatureKind::MildCjk:
        return isVertical ? CalculateGreyBorderFeature(
                   { feature.window.top, feature.window.left, feature.window.bottom, feature.window.right },
                   transposedImage)
                          : CalculateGreyBorderFeature(feature.window, image);
    default:
        // The other kinds belong to the CJK features, which this library does not have.
        return std::nullopt;
    }
}

// The part of the cell's own image that lies under a window of the inspected one; empty without ink.
CMetricImage CutDFeatureWindow(const IImageInspector& inspector, const CRecognizerImage& cell, const CRect& window)
{
    const CMetricImage& whole = cell.GetMetricImage();
    const CRect cut = inspector.MapRect(cell, window) & whole.image.Rect();
    if (cut.IsEmpty() || whole.image.GetBlackPixelCount(cut) == 0)
        return {};
    return CreateStandaloneMetricImage(whole.image.Crop(cut), cut, whole.lineGeometry.isVerticalLine);
}

int CompareGraphemesInWindow(const CDFeature& feature, const CRecognizerImage& cell, const COmnifontPatterns& patterns)
{
    const std::optional<CRect> window = MapWindow(OmnifontImageInspector(), cell, feature.window);
    const CMetricImage part = window ? CutDFeatureWindow(OmnifontImageInspector(), cell, *window) : CMetricImage();
    if (part.IsEmpty())
        return feature.defaultValue;
    CRecVariant first(feature.GetFirstGrapheme());
    CRecVariant second(feature.GetSecondGrapheme());
    return patterns.GetPairScore(first, second, CRecognizerImage(part)).value_or(feature.defaultValue);
}

} // namespace

int CalculateInspectedDFeature(const IImageInspector& inspector, const CRecognizerImage& cell, const CDFeature& feature)
{
    const std::optional<CRect> window = MapWindow(inspector, cell, feature.window);
    if (!window)
        return feature.defaultValue;
    return Measure(feature, inspector.GetImage(cell), inspector.GetTransposedImage(cell), *window)
        .value_or(feature.defaultValue);
}

int CalculateDFeature(const CDFeature& feature, const CRecognizerImage& cell, const COmnifontPatterns* partPatterns)
{
    if (feature.kind == DFeatureKind::GraphemePair && partPatterns != nullptr)
        return CompareGraphemesInWindow(feature, cell, *partPatterns);
    return CalculateInspectedDFeature(OmnifontImageInspector(), cell, feature);
}

} // namespace Kestrel
