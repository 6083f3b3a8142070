#include "Patterns/Features/Ideographs/CjkFeatures.h"

#include "Images/Cell/BorderProfileFeatures.h"
#include "Images/Cell/ImageInspectors.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Patterns/Features/BandMeasures.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/Ideographs/Convolution.h"
#include "Patterns/Features/Ideographs/FourierFeatures.h"
#include "Patterns/Features/Ideographs/TriangleFeatures.h"

#include <cmath>
#include <numbers>

namespace Kestrel {
namespace {

using Vsk::RoundDivideAwayFromZero;

constexpr int MeasureCount = CBandMeasurer::FullMeasureCount;
// The first band of each group, and the order of the bands within one.
enum Group { Rows = 0, Columns = 5, CentralColumns = 10, CentralRows = 15, Diagonals = 20, BandCount = 22 };
enum Band { FirstBand, AfterMiddle, MiddleBand, BeforeMiddle, LastBand };

CRLEImage CropToCentre(const CRLEImage& image)
{
    const int margin = std::min(9 * image.Width() / 50, (image.Width() - 4) / 2);
    return margin > 0 ? image.Crop(image.Rect().Inflated(-margin, 0)) : image;
}

void AppendBands(const CGraphemeImage& image, std::vector<uint8_t>& features)
{
    features.resize(BandCount * MeasureCount);
    const auto at = [&](Group group, int band) { return &features[(group + band) * MeasureCount]; };
    thread_local CBandMeasurer bands(MeasureCount);
    const auto measure = [&](Group group, const CRLEImage& rows, int frame) {
        bands.Scan(rows, frame);
        const CInkTotals ink = bands.MeasureThreeBands(
            bands.Count() / 4, { at(group, FirstBand), at(group, MiddleBand), at(group, LastBand) });
        bands.MeasureInnerBands(ink, at(group, BeforeMiddle), at(group, AfterMiddle));
        return ink;
    };
    const CInkTotals ink = measure(Rows, image.image, image.frameWidth)
                           + measure(CentralRows, CropToCentre(image.image), image.frameWidth)
                           + measure(Columns, image.transposedImage, image.frameHeight)
                           + measure(CentralColumns, CropToCentre(image.transposedImage), image.frameHeight);
    bands.MeasureDiagonals(image, ink, CBandMeasurer::Edges::Cleared, at(Diagonals, 0), at(Diagonals, 1));
}

void AppendWholeCell(const CRLEImage& image, std::vector<uint8_t>& features)
{
    static constexpr CCurvePoint AspectCurve[] = { { 0, 0 }, { 100, 14 }, { 200, 21 }, { 350, 26 }, { 600, 30 } };
    const int aspect = InterpolatePiecewiseLinear(Vsk::RoundDivide(100 * image.Width(), image.Height()), AspectCurve);
    features.insert(features.end(), { static_cast<uint8_t>(aspect), MaxFeatureValue, MaxFeatureValue });
}

// The finer a wave, the weaker the response to it.
constexpr struct {
    int cycles; // across the image
    int doubledGain;
} Waves[] = { { 3, 3 }, { 4, 3 }, { 5, 5 }, { 6, 6 } };

// Waves that run along each of the unit vectors, under a Gaussian window, at the corners and in the middle.
CConvolutionBank MakeWaveBank(std::initializer_list<CRealCurvePoint> directions)
{
    constexpr int KernelSize = 90;
    constexpr int Overhang = ConvolutionImageSize - KernelSize;
    constexpr CPoint Places[] = {
        { Overhang, Overhang }, { 0, Overhang }, { Overhang, 0 }, { 0, 0 }, { Overhang / 2, Overhang / 2 }
    };
    constexpr double Sharpness = std::numbers::e * std::numbers::e / 2;

    std::vector<CConvolutionKernel> kernels;
    for (const CRealCurvePoint direction : directions) {
        for (const auto& wave : Waves) {
            const double frequency = 2 * std::numbers::pi * wave.cycles * KernelSize / ConvolutionImageSize;
            const auto gabor = [&](double x, double y) {
                return std::exp(-Sharpness * ((x - 0.5) * (x - 0.5) + (y - 0.5) * (y - 0.5)))
                       * std::cos(frequency * (direction.x * x + direction.y * y));
            };
            kernels.emplace_back(gabor, KernelSize, KernelSize);
        }
    }
    std::vector<CConvolutionBank::CPlacedKernel> placed;
    for (size_t first = 0; first < kernels.size(); first += std::size(Waves))
        std::ranges::copy(CConvolutionBank::Place({ &kernels[first], std::size(Waves) }, Places),
                          std::back_inserter(placed));
    return CConvolutionBank(placed);
}

void AppendWaves(const CConvolutionBank& bank, const CRLEImage& image, std::vector<uint8_t>& features)
{
    size_t wave = 0;
    for (const auto& [value, range] : bank.Convolve(image)) {
        const int middle = (range.positive + range.negative) / 2;
        const int gained = RoundDivideAwayFromZero((value - middle) * Waves[wave++ % std::size(Waves)].doubledGain, 2);
        const int scaled =
            RoundDivideAwayFromZero((gained - range.negative) * MaxFeatureValue, range.positive - range.negative);
        features.push_back(static_cast<uint8_t>(std::clamp(scaled, 0, MaxFeatureValue)));
    }
}

void CalculateCjkConvolutionFeatures(const CCjkConvolutionImagePair& images, std::vector<uint8_t>& features)
{
    constexpr double Diagonal = std::numbers::sqrt2 / 2;
    static const CConvolutionBank level = MakeWaveBank({ { 1, 0 } });
    static const CConvolutionBank diagonals = MakeWaveBank({ { Diagonal, Diagonal }, { Diagonal, -Diagonal } });
    AppendWaves(level, images.image, features);
    AppendWaves(level, images.transposed, features);
    AppendWaves(diagonals, images.image, features);
}

struct CCjkFeatureVector : std::vector<uint8_t> {};
struct CMildCjkFeatures : std::vector<uint8_t> {};

CCjkFeatureVector CalculateCjkFeatures(const CGraphemeImage& adjusted, const CCjkConvolutionImagePair& images)
{
    CCjkFeatureVector features;
    features.reserve(CjkFeatureCount);
    AppendBands(adjusted, features);
    AppendWholeCell(adjusted.image, features);
    CalculateCjkConvolutionFeatures(images, features);
    return features;
}

CMildCjkFeatures CalculateMildCjkFeatures(const CGraphemeImage& adjusted, const CCjkConvolutionImagePair& images)
{
    CMildCjkFeatures features;
    features.reserve(MildCjkFeatureCount);
    std::ranges::copy(CalculateBorderProfileFeatures(adjusted.image, adjusted.transposedImage),
                      std::back_inserter(features));
    CalculateFlatTriangleFeatures(images.image, features);
    CalculateFlatTriangleFeatures(images.transposed, features);
    CalculateDiagonalTriangleFeatures(images.image, features);
    CalculateFourierFeatures(images.image, features);
    CalculateFourierFeatures(images.transposed, features);
    return features;
}

} // namespace

std::span<const uint8_t> GetCjkFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CCjkFeatureVector>(
        [&] { return CalculateCjkFeatures(GetCjkAdjustedImage(cell), GetCjkConvolutionImages(cell)); });
}

std::span<const uint8_t> GetMildCjkFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CMildCjkFeatures>(
        [&] { return CalculateMildCjkFeatures(GetCjkAdjustedImage(cell), GetCjkConvolutionImages(cell)); });
}

} // namespace Kestrel
