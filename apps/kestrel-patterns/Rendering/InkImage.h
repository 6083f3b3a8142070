// Ink on paper, and what printing and a bilevel scanner make of it.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Rendering/Outline.h"

#include <cstdint>
#include <vector>

namespace Kestrel {

// The default is a perfect print, perfectly scanned. Lengths are in pixels; ink runs from 0 (paper) to 1.
struct CDegradation {
    float blur = 0;             // standard deviation of the scanner's optics
    float threshold = 0.5F;     // lower spreads the ink, higher breaks the hairlines
    float grain = 0;            // amplitude of the fine noise that roughens edges
    float blotches = 0;         // amplitude of the coarse noise: uneven inking and worn type
    float hairlineLoss = 0;     // strokes print only where this much of the paper around them is inked; stems reach 0.5
    float hairlineReach = 1.5F; // how far around that is
    int rowRepeat = 1;          // 2 for a fax, whose scan lines are twice as high as its pixels are wide
    uint64_t seed = 0;
};

// A worn book page at 300 dpi that still reads easily.
constexpr CDegradation TypicalScan(uint64_t seed)
{
    return { .blur = 0.8F, .threshold = 0.47F, .grain = 0.12F, .blotches = 0.15F, .seed = seed };
}

class CInkImage {
public:
    CInkImage(int width, int height);

    int Width() const { return width_; }
    int Height() const { return height_; }
    float At(int x, int y) const { return ink_[y * width_ + x]; }

    // Draws an outline given in pixels with its origin at a point of the image (whose y points down). Strokes grow
    // wider by `spread.x` and higher by `spread.y`.
    void Draw(const COutline& outline, COutlinePoint origin, COutlinePoint spread = {}, float density = 1);
    // Adds ink around a point or, with a negative density, takes it away.
    void Stain(COutlinePoint centre, float radius, float density);
    CRLEImage Scan(const CDegradation& degradation) const;
    // What a scanner for shades of gray makes of it: ink and noise, a row after another. The threshold has no effect.
    std::vector<float> ScanShades(const CDegradation& degradation) const;

private:
    int width_;
    int height_;
    std::vector<float> ink_;

    // Printed, and seen through the optics.
    std::vector<float> See(const CDegradation& degradation) const;
};

} // namespace Kestrel
