#include "Patterns/Features/Ideographs/TriangleFeatures.h"

#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/Ideographs/Convolution.h"

#include <algorithm>

namespace Kestrel {
namespace {

using Vsk::RoundDivideAwayFromZero;

constexpr size_t WindowCount = 9;
constexpr int WindowWidth = 36;

// Its peak is at a quarter.
double Triangle(double t)
{
    return std::max(std::min(4 * t, (1 - t) * 4 / 3), 0.0);
}

double Trapezoid(double t, double steepness)
{
    return std::min({ steepness * t, steepness * (1 - t), 1.0 });
}

// The first kernel is the plain window, and each of the others is measured against it.
CConvolutionBank MakeBank(std::span<const CConvolutionKernel> kernels, std::array<int, 3> lefts,
                          std::array<int, 3> tops)
{
    std::vector<CConvolutionBank::CPlacedKernel> placed;
    for (const CConvolutionKernel& kernel : kernels)
        for (const int top : tops)
            for (const int left : lefts)
                placed.push_back({ &kernel, { left, top } });
    return CConvolutionBank(placed);
}

CConvolutionBank MakeFlatBank()
{
    constexpr int Height = 24;
    constexpr double Steepness = 8;
    const CConvolutionKernel kernels[] = {
        { [](double x, double y) { return Trapezoid(x, Steepness) * Trapezoid(y, Steepness); }, WindowWidth, Height },
        { [](double x, double y) { return Triangle(x) * Trapezoid(y, Steepness); }, WindowWidth, Height },
        { [](double x, double y) { return Triangle(1 - x) * Trapezoid(y, Steepness); }, WindowWidth, Height },
    };
    return MakeBank(kernels, { 0, 9, 18 }, { -3, 15, 32 });
}

CConvolutionBank MakeDiagonalBank()
{
    const auto inWindow = [](double (*weigh)(double x, double y)) {
        constexpr double Steepness = 6;
        return CConvolutionKernel(
            [weigh](double x, double y) { return Trapezoid(x, Steepness) * Trapezoid(y, Steepness) * weigh(x, y); },
            WindowWidth, WindowWidth);
    };
    const CConvolutionKernel kernels[] = {
        inWindow([](double, double) { return 1.0; }),
        inWindow([](double x, double y) { return Triangle(0.8 * (x + y - 4. / 7)); }),
        inWindow([](double x, double y) { return Triangle(0.8 * (1.25 - (x + y - 2. / 7))); }),
        inWindow([](double x, double y) { return Triangle(0.8 * (x - y) + 16. / 35); }),
        inWindow([](double x, double y) { return Triangle(0.8 * (1.25 - (x - y + 6. / 7))); }),
    };
    return MakeBank(kernels, { -5, 9, 23 }, { -5, 9, 23 });
}

// The weighted ink against the plain ink, each as a share of what a black window has. A window with hardly any ink is
// taken to have a sixth, or a speck would decide.
int GetLean(int64_t weighted, int64_t fullWeighted, int64_t plain, int64_t fullPlain)
{
    const int64_t divisor = std::max<int64_t>(2 * fullWeighted * std::max(plain, fullPlain / 6), 1);
    const int64_t ratio = RoundDivideAwayFromZero(3 * MaxFeatureValue * fullPlain * weighted, divisor);
    return static_cast<int>(std::clamp<int64_t>(ratio - MaxFeatureValue, 0, MaxFeatureValue));
}

void AppendLeans(const CConvolutionBank& bank, const CRLEImage& image, std::vector<uint8_t>& features)
{
    const std::vector<CKernelResponse> responses = bank.Convolve(image);
    for (size_t i = WindowCount; i < responses.size(); ++i) {
        const CKernelResponse& plain = responses[i % WindowCount];
        features.push_back(static_cast<uint8_t>(
            GetLean(responses[i].value, responses[i].range.positive, plain.value, plain.range.positive)));
    }
}

} // namespace

void CalculateFlatTriangleFeatures(const CRLEImage& image, std::vector<uint8_t>& features)
{
    static const CConvolutionBank bank = MakeFlatBank();
    AppendLeans(bank, image, features);
}

void CalculateDiagonalTriangleFeatures(const CRLEImage& image, std::vector<uint8_t>& features)
{
    static const CConvolutionBank bank = MakeDiagonalBank();
    AppendLeans(bank, image, features);
}

int CalculateCjkTriangleFeature(const CRect& window, const CRLEImage& image, bool leansRight)
{
    constexpr int GridSize = 60;
    constexpr int Blur = 6;
    const auto toGrid = [](int position) { return RoundDivideAwayFromZero(position * GridSize, 256); };
    const CRect grid(toGrid(window.left), toGrid(window.top), toGrid(window.right), toGrid(window.bottom));
    const int gridApex = grid.left + RoundDivideAwayFromZero((leansRight ? 3 : 1) * grid.Width(), 4);
    if (grid.IsEmpty() || gridApex >= grid.right
        || !CRect(-Blur, -Blur, GridSize + Blur - 1, GridSize + Blur - 1).Contains(grid))
        return MaxFeatureValue + 1;

    const auto toColumn = [&](int x) { return RoundDivideAwayFromZero(x * image.Width(), GridSize); };
    const auto toRow = [&](int y) { return RoundDivideAwayFromZero(y * image.Height(), GridSize); };
    const int left = toColumn(grid.left);
    const int right = std::max(toColumn(grid.right), left + 1);
    const int apex = std::min(toColumn(gridApex), right - 1);
    const int ramp = toRow(2 * Blur);
    const int top = toRow(grid.top - Blur);
    const int bottom = std::max(toRow(grid.bottom + Blur), top + 2 * ramp);
    const CRect seen = CRect(left, top, right, bottom) & image.Rect();

    std::vector<int64_t> weightsBefore(seen.right + 1);
    for (int64_t x = seen.left; x < seen.right; ++x)
        weightsBefore[x + 1] =
            weightsBefore[x] + (x < apex ? (x + 1 - left) * (right - apex) : (right - x) * (apex - left + 1));

    int64_t weighted = 0;
    int64_t plain = 0;
    int64_t rowWeights = 0;
    for (const CRLERow& row : image.Rows(seen.top, seen.bottom)) {
        const int64_t weight = std::min({ row.y - top + 1, bottom - row.y, ramp + 1 });
        rowWeights += weight;
        for (const CRLERun run : row) {
            const int start = std::clamp<int>(run.start, seen.left, seen.right);
            const int end = std::clamp<int>(run.end, seen.left, seen.right);
            weighted += weight * (weightsBefore[end] - weightsBefore[start]);
            plain += weight * (end - start);
        }
    }
    // In real numbers, since the products would overflow for a large image.
    const int64_t columnWeights = std::max<int64_t>(weightsBefore.back(), 1);
    const double lean = static_cast<double>(weighted) * seen.Width() / static_cast<double>(columnWeights);
    const double ink = static_cast<double>(std::max<int64_t>({ plain, seen.Width() * rowWeights / 6, 1 }));
    return std::clamp(static_cast<int>(1.5 * MaxFeatureValue * lean / ink + 0.5) - MaxFeatureValue, 0, MaxFeatureValue);
}

} // namespace Kestrel
