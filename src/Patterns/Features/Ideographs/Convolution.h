// The responses of a character's image, scaled to a fixed square, to smooth kernels laid over parts of it.
#pragma once

#include "Images/Cell/RecognizerImage.h"

#include <functional>

namespace Kestrel {

inline constexpr int ConvolutionImageSize = 54;

// The cell's CJK adjusted image at that size.
struct CCjkConvolutionImagePair {
    CRLEImage image;
    CRLEImage transposed;
};

// Built once for a cell, which must not be empty.
const CCjkConvolutionImagePair& GetCjkConvolutionImages(const CRecognizerImage& cell);

// A function of the unit square, sampled so that no value exceeds about 100.
class CConvolutionKernel {
public:
    CConvolutionKernel(const std::function<double(double x, double y)>& function, int width, int height);

    CRect Rect() const { return { 0, 0, width_, height_ }; }
    // The sum of a row's values left of a column.
    int SumBefore(int column, int row) const { return sums_[row * (width_ + 1) + column]; }

private:
    int width_;
    int height_;
    std::vector<int16_t> sums_;
};

// The responses of a placed kernel lie between its negative and its positive mass, the larger of which is 512.
struct CKernelRange {
    int positive = 0;
    int negative = 0;
    // The response to a black image.
    int total = 0;
};

struct CKernelResponse {
    int value = 0;
    CKernelRange range;
};

// Kernels at fixed places. Their row sums lie side by side, so that one vector operation adds a run to many responses.
class CConvolutionBank {
public:
    // The top left corner of the kernel, which may lie outside the image.
    struct CPlacedKernel {
        const CConvolutionKernel* kernel;
        CPoint place;
    };

    explicit CConvolutionBank(std::span<const CPlacedKernel> kernels);
    // Each kernel at the first place, then each at the second, and so on.
    static std::vector<CPlacedKernel> Place(std::span<const CConvolutionKernel> kernels,
                                            std::span<const CPoint> places);

    // In the order of the kernels. The image must have the size of a convolution image.
    std::vector<CKernelResponse> Convolve(const CRLEImage& image) const;

private:
    static constexpr int LaneCount = 16;
    using CLanes = std::array<int16_t, LaneCount>;

    // By block of kernels, row and column.
    std::vector<CLanes> sums_;
    std::vector<CKernelRange> ranges_;
    std::vector<int> masses_; // what is scaled to 512

    void Add(const CPlacedKernel& placed);
    static std::array<int, LaneCount> SumRuns(const CLanes* block, const CRLERun* run);
};

} // namespace Kestrel
