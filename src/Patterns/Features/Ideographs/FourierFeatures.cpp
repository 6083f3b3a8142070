#include "Patterns/Features/Ideographs/FourierFeatures.h"

#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/Ideographs/Convolution.h"

#include <cmath>
#include <numbers>

namespace Kestrel {
namespace {

constexpr int Size = ConvolutionImageSize;
constexpr int MaxWaves = 8;
constexpr double FullTurn = 2 * std::numbers::pi;

double FadeAtEnds(double t)
{
    constexpr double Ramp = 0.15;
    return std::min({ t / Ramp, (1 - t) / Ramp, 1.0 });
}

// A sine and a cosine for each number of waves.
CConvolutionBank MakeBank(int fewestWaves, int height, std::initializer_list<CPoint> places)
{
    std::vector<CConvolutionKernel> kernels;
    for (int k = fewestWaves; k <= MaxWaves; ++k) {
        kernels.emplace_back([k](double x, double y) { return std::sin(FullTurn * k * x) * FadeAtEnds(y); }, Size,
                             height);
        kernels.emplace_back([k](double x, double y) { return std::cos(FullTurn * k * x) * FadeAtEnds(y); }, Size,
                             height);
    }
    return CConvolutionBank(CConvolutionBank::Place(kernels, places));
}

// Here the two are the same whole waves, a quarter of one apart.
CConvolutionBank MakeCornerBank()
{
    constexpr int Side = 30;
    constexpr int Far = Size - Side;
    constexpr CPoint Corners[] = { { 0, 0 }, { Far, 0 }, { 0, Far }, { Far, Far } };
    std::vector<CConvolutionKernel> kernels;
    for (int k = 2; k <= 5; ++k) {
        const double waves = k + 0.25;
        kernels.emplace_back(
            [=](double x, double y) { return x <= k / waves ? std::sin(FullTurn * waves * x) * FadeAtEnds(y) : 0; },
            Side, Side);
        kernels.emplace_back(
            [=](double x, double y) { return x >= 0.25 / waves ? std::cos(FullTurn * waves * x) * FadeAtEnds(y) : 0; },
            Side, Side);
    }
    return CConvolutionBank(CConvolutionBank::Place(kernels, Corners));
}

double GetDeviation(const CKernelResponse& response)
{
    return 2.0 * (response.value - response.range.total) / (response.range.positive - response.range.negative);
}

void AppendAmplitudes(const CConvolutionBank& bank, const CRLEImage& image, std::vector<uint8_t>& features)
{
    constexpr double Gain = 45;
    const std::vector<CKernelResponse> responses = bank.Convolve(image);
    for (size_t i = 0; i < responses.size(); i += 2) {
        const double sine = GetDeviation(responses[i]);
        const double cosine = GetDeviation(responses[i + 1]);
        const double amplitude = Gain * std::sqrt(sine * sine + cosine * cosine);
        features.push_back(static_cast<uint8_t>(std::min<double>(amplitude + 0.5, MaxFeatureValue)));
    }
}

} // namespace

void CalculateFourierFeatures(const CRLEImage& image, std::vector<uint8_t>& features)
{
    constexpr int BandHeight = 22;
    static const CConvolutionBank bank = MakeBank(3, BandHeight, { { 0, 0 }, { 0, 18 }, { 0, 37 } });
    AppendAmplitudes(bank, image, features);
}

void CalculateShiftedFourierFeatures(const CRLEImage& image, std::vector<uint8_t>& features)
{
    static const CConvolutionBank bank = MakeCornerBank();
    AppendAmplitudes(bank, image, features);
}

int CalculateFourierFeature(int waves, const CRLEImage& image)
{
    VSK_ASSERT(waves >= 1 && waves <= MaxWaves);
    static const CConvolutionBank bank = MakeBank(1, Size, { { 0, 0 } });
    std::vector<uint8_t> features;
    AppendAmplitudes(bank, image.Scale(Size, Size), features);
    return features[waves - 1];
}

} // namespace Kestrel
