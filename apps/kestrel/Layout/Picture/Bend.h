// How the lines of a photographed page rise and sink where the paper is curved.
#pragma once

#include "Layout/Ink/Blob.h"

#include <array>

namespace Kestrel {

class CBend {
public:
    CBend() = default;
    // Fits it to the lines of the letters, and levels their boxes.
    explicit CBend(std::span<CBlob> letters);

    // By how many rows a place of the straight page has sunk in the picture.
    double At(double x, double y) const;
    // The range of that within the corners of the text, but for what a slope of all lines accounts for.
    double Depth(double slope) const;
    CPix Straighten(const CPix& gray) const;

private:
    CRect text_;
    std::array<double, 12> factors_{};
};

} // namespace Kestrel
