#include "Patterns/Features/Ideographs/Convolution.h"

#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/Vectorized.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {
namespace {

constexpr int Size = ConvolutionImageSize;
constexpr int BlockSize = Size * (Size + 1);
constexpr int FullMass = 512;

int Normalize(int sum, int mass)
{
    return Vsk::RoundDivide(sum * FullMass, mass);
}

} // namespace

const CCjkConvolutionImagePair& GetCjkConvolutionImages(const CRecognizerImage& cell)
{
    return cell.Cached<CCjkConvolutionImagePair>([&] {
        const CRLEImage scaled = GetCjkAdjustedImage(cell).image.Scale(Size, Size);
        return CCjkConvolutionImagePair{ scaled, scaled.Transpose() };
    });
}

CConvolutionKernel::CConvolutionKernel(const std::function<double(double, double)>& function, int width, int height)
    : width_(width), height_(height)
{
    constexpr double Amplitude = 100;
    const int stride = width + 1;
    std::vector<double> corners;
    for (int row = 0; row <= height; ++row)
        for (int column = 0; column <= width; ++column)
            corners.push_back(function(static_cast<double>(column) / width, static_cast<double>(row) / height));
    const auto [lowest, highest] = std::ranges::minmax(corners);
    const double scale = Amplitude / std::max({ std::abs(lowest), std::abs(highest), highest - lowest });

    for (int row = 0; row < height; ++row) {
        double sum = 0;
        sums_.push_back(0);
        for (int i = row * stride; i < row * stride + width; ++i) {
            sum += (corners[i] + corners[i + 1] + corners[i + stride] + corners[i + stride + 1]) * scale / 4;
            sums_.push_back(static_cast<int16_t>(std::lround(sum)));
        }
    }
}

CConvolutionBank::CConvolutionBank(std::span<const CPlacedKernel> kernels)
    : sums_(Vsk::CeilDivide(std::ssize(kernels), LaneCount) * BlockSize)
{
    for (const CPlacedKernel& placed : kernels)
        Add(placed);
}

std::vector<CConvolutionBank::CPlacedKernel> CConvolutionBank::Place(std::span<const CConvolutionKernel> kernels,
                                                                     std::span<const CPoint> places)
{
    std::vector<CPlacedKernel> placed;
    for (const CPoint place : places)
        for (const CConvolutionKernel& kernel : kernels)
            placed.push_back({ &kernel, place });
    return placed;
}

void CConvolutionBank::Add(const CPlacedKernel& placed)
{
    const auto [x, y] = placed.place;
    const CRect overlap = placed.kernel->Rect().Shifted(x, y) & CRect(0, 0, Size, Size);
    const size_t lane = ranges_.size() % LaneCount;
    CLanes* const block = &sums_[ranges_.size() / LaneCount * BlockSize];
    int positive = 0;
    int negative = 0;
    for (int row = overlap.top; row < overlap.bottom; ++row) {
        int previous = placed.kernel->SumBefore(overlap.left - x, row - y);
        for (int column = 0; column <= Size; ++column) {
            const int sum = placed.kernel->SumBefore(std::clamp(column, overlap.left, overlap.right) - x, row - y);
            (sum > previous ? positive : negative) += sum - previous;
            block[row * (Size + 1) + column][lane] = static_cast<int16_t>(sum);
            previous = sum;
        }
    }
    const int mass = masses_.emplace_back(std::max(positive, -negative));
    VSK_ASSERT(mass > 0);
    ranges_.push_back({ Normalize(positive, mass), Normalize(negative, mass), Normalize(positive + negative, mass) });
}

KESTREL_VECTORIZED std::array<int, CConvolutionBank::LaneCount> CConvolutionBank::SumRuns(const CLanes* block,
                                                                                          const CRLERun* run)
{
    // The responses of this many rows fit 16 bits.
    constexpr int RowsAtOnce = 6;
    std::array<int, LaneCount> totals{};
    for (int first = 0; first < Size; first += RowsAtOnce) {
        CLanes sums{};
        for (int row = 0; row < RowsAtOnce; ++row, ++run, block += Size + 1)
            for (; !run->IsTerminator(); ++run)
                for (int lane = 0; lane < LaneCount; ++lane)
                    sums[lane] = static_cast<int16_t>(sums[lane] + block[run->end][lane] - block[run->start][lane]);
        for (int lane = 0; lane < LaneCount; ++lane)
            totals[lane] += sums[lane];
    }
    return totals;
}

std::vector<CKernelResponse> CConvolutionBank::Convolve(const CRLEImage& image) const
{
    VSK_ASSERT(image.Width() == Size && image.Height() == Size);
    std::vector<CKernelResponse> responses(ranges_.size());
    for (size_t first = 0; first < responses.size(); first += LaneCount) {
        const std::array<int, LaneCount> sums = SumRuns(&sums_[first / LaneCount * BlockSize], image.Runs());
        for (size_t i = first; i < std::min(first + LaneCount, responses.size()); ++i)
            responses[i] = { Normalize(sums[i - first], masses_[i]), ranges_[i] };
    }
    return responses;
}

} // namespace Kestrel
