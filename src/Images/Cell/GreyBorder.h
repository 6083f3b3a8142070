// Windows with soft edges: a pixel counts by how far inside it lies, so that a stroke on the border counts in part.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <array>

namespace Kestrel {

// Along one axis of a grid on which the image spans 0..40.
struct CGreyBorderSpan {
    static constexpr int GridSize = 40;
    // To either side of an edge.
    static constexpr int Blur = 4;

    int from = 0;
    int to = 0;

    bool IsValid() const { return -Blur <= from && from < to && to <= GridSize + Blur; }
};

// The four spans that the fixed windows of the features are made of.
enum GreyBorderPart { WholeSpan, FirstHalf, MiddleHalf, LastHalf, GreyBorderPartCount };
inline constexpr CGreyBorderSpan GreyBorderSpans[GreyBorderPartCount] = {
    { -4, 44 }, { -4, 20 }, { 10, 30 }, { 20, 44 }
};

// The weights of a span along an axis of some length: a trapezoid.
class CGreyBorderProfile {
public:
    static constexpr int MaxLength = 199;

    CGreyBorderProfile(CGreyBorderSpan span, int length);

    // The pixels that have a weight.
    int First() const { return first_; }
    int End() const { return end_; }
    // Where the span ends by its weights; it may be past the last pixel.
    int Reach() const { return reach_; }
    int Weigh(int start, int end) const { return sums_[end] - sums_[start]; }
    int Weigh(int pixel) const { return Weigh(pixel, pixel + 1); }
    // At least 1.
    int Total() const { return total_; }

private:
    std::array<int16_t, MaxLength + 1> sums_;
    int first_;
    int end_;
    int reach_;
    int total_;
};

// By GreyBorderPart.
using CGreyBorderProfiles = std::array<CGreyBorderProfile, GreyBorderPartCount>;
CGreyBorderProfiles MakeGreyBorderProfiles(int length);

// Halves an image, or scales one that is too thin for that, until no side is longer than given.
CRLEImage ShrinkToFit(CRLEImage image, int maxSide);

} // namespace Kestrel
