/*
 * Gives the value of a feature on a cell. The window is mapped from the 256-unit frame to pixels,
 * and Measure picks the routine for the kind; wherever no value can be found, the default value of
 * the feature stands in. Pairs of graphemes take another path: the part patterns, if there are
 * any, judge a derived image of the window. Since those patterns may use features themselves, that
 * path counts its own nesting.
 */
#include "Images/Cell/BorderProfileFeatures.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/DFeatures/DFeature.h"
#include "Patterns/DFeatures/DFeatureMeasures.h"
#include "Patterns/DFeatures/DerivedImages.h"
#include "Patterns/DFeatures/RootCut.h"
#include "Patterns/Features/Ideographs/FourierFeatures.h"
#include "Patterns/Features/Ideographs/TriangleFeatures.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {
namespace {

// `window` is in pixels of the image, while `feature.window` stays in frame units. The transposed
// image lets columns be scanned as rows.
std::optional<int> Measure(const CDFeature& feature, const CRLEImage& image, const CRLEImage& transposedImage,
                           const CRect& window)
{
    // The values derived from the side have a meaning only for kinds with an axis or a side; the
    // other cases below do not use them.
    const auto side = static_cast<WindowSide>(feature.parameter);
    const bool isVertical = side == WindowSide::Top || side == WindowSide::Bottom;
    const ProfileEnd end = side == WindowSide::Left || side == WindowSide::Top ? ProfileEnd::Near : ProfileEnd::Far;
    // Still in frame units, and turned together with the image for the two kinds that take the
    // whole image and map the window themselves.
    const CRect ownWindow = isVertical ? Transpose(feature.window) : feature.window;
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
        // The frame sides go along with the scan: the first is the one that runs along the scanned
        // lines, so the two swap when columns are scanned.
        return isVertical ? MeasureLongestRun(scan(true), feature.window.Height(), feature.window.Width())
                          : MeasureLongestRun(scan(false), feature.window.Width(), feature.window.Height());
    case DFeatureKind::CentreOfMass:
        // The scan is turned the other way here because the measure weighs black by the number of
        // its line: rows are needed to find the height of the centre.
        return MeasureCentreOfMass(scan(!isVertical));
    case DFeatureKind::Skew:
        return MeasureSkew(image, window);
    case DFeatureKind::WhiteBay:
        // A white bay is measured as a black one, on the inverted window.
        return MeasureBay(image.Crop(window).Invert(), side);
    case DFeatureKind::BlackBay:
        return MeasureBay(image.Crop(window), side);
    case DFeatureKind::Holes:
        return MeasureHoles(image, window);
    case DFeatureKind::MildCjk:
        return CalculateGreyBorderFeature(ownWindow, isVertical ? transposedImage : image);
    case DFeatureKind::Triangle:
        return CalculateCjkTriangleFeature(ownWindow, isVertical ? transposedImage : image, end == ProfileEnd::Far);
    case DFeatureKind::Fourier: {
        const CRLEImage part = image.Crop(window);
        // The parameter 0x0301 asks for order 3 on the transposed part.
        return CalculateFourierFeature(feature.parameter / 256, feature.parameter % 256 == 0 ? part : part.Transpose());
    }
    default:
        // The other kinds need patterns.
        return std::nullopt;
    }
}

// How many comparisons in a window stand one inside another.
struct CNesting {
    int depth = 1;
};

int CompareGraphemesInWindow(const CDFeature& feature, const CRecognizerImage& cell, const COmnifontPatterns& patterns)
{
    // The rules of the part patterns may ask those patterns in turn. A file could make that endless.
    constexpr int MaxDepth = 2;
    // An enclosing comparison, if there is one, has left its depth here; without one this is depth
    // 1. A pair inside a pair is still compared, but a third level gets the default value.
    const CNesting* const outer = Vsk::FindCurrent<CNesting>();
    CNesting nesting{ outer != nullptr ? outer->depth + 1 : 1 };
    const CRecognizerImage* const part =
        nesting.depth <= MaxDepth ? GetDerivedImage(OmnifontImageInspector(), cell, feature) : nullptr;
    if (part == nullptr)
        return feature.defaultValue;
    // The scope has to be open while GetPairScore runs, so that comparisons started by its rules
    // find this depth.
    const Vsk::CScopedCurrent scope(nesting);
    CRecVariant first(feature.GetFirstGrapheme());
    CRecVariant second(feature.GetSecondGrapheme());
    return patterns.GetPairScore(first, second, *part).value_or(feature.defaultValue);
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
    // RootGraphemePair belongs to this group too. Without part patterns both pair kinds go on to
    // Measure, which has no value for them, and so end with the default.
    if (GetDFeatureParamGroup(feature.kind) == DFeatureParamGroup::GraphemePair && partPatterns != nullptr)
        return CompareGraphemesInWindow(feature, cell, *partPatterns);
    return CalculateInspectedDFeature(OmnifontImageInspector(), cell, feature);
}

} // namespace Kestrel
