/*
 * Keeps an amount of ink from 0 to 1 for each pixel and imitates how a scanner would see it. Draw
 * and Stain change the ink; Scan and ScanShades work on copies, so one image can be scanned
 * repeatedly under different conditions. Both start from See, which fades the hairlines and then
 * blurs, and both add noise afterwards. Scan goes on to compare with the threshold and returns
 * runs of black, while ScanShades returns the shades themselves.
 */
#include "Rendering/InkImage.h"

#include "Rendering/FreeTypeLibrary.h"
#include "Rendering/Random.h"

#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>

namespace Kestrel {
namespace {

// Widths of the features of the noise, in pixels: the coordinates are divided by them before Noise
// is asked.
constexpr float GrainSize = 1.6F;
constexpr float BlotchSize = 5.F;
// A stroke goes from whole to lost over this range of inked surroundings.
constexpr float HairlineFading = 0.2F;
// Noise leaves paper that is cleaner than this alone, so that it makes no specks.
constexpr float FaintestInk = 0.08F;

// FreeType's coordinates are in 64ths of a pixel, so 1.5 becomes 96.
FT_Pos ToSubpixels(float pixels)
{
    return std::lround(pixels * 64);
}

// Smooth noise between -1 and 1 whose features are one unit wide.
float Noise(float x, float y, uint64_t seed)
{
    // The casts cut off the fraction to find the lattice cell, which is right only for coordinates
    // from 0 up.
    const auto column = static_cast<uint64_t>(x);
    const auto row = static_cast<uint64_t>(y);
    // The value at a lattice point depends on nothing but the seed and the place, so pixels can be
    // asked for in any order. The upper 16 bits, from 0 to 65535, are mapped to between -1 and
    // just under 1.
    const auto at = [&](uint64_t dx, uint64_t dy) {
        return static_cast<float>(MixBits(seed + ((row + dy) << 24) + column + dx) >> 48) / 32768 - 1;
    };
    // The four corners of the cell are blended by the position within it, so neighbouring cells
    // meet without a step.
    const float right = x - column;
    const float above = at(0, 0) + (at(1, 0) - at(0, 0)) * right;
    const float below = at(0, 1) + (at(1, 1) - at(0, 1)) * right;
    return above + (below - above) * (y - row);
}

class CNoise {
public:
    // The two seeds differ, so that grain and blotches do not come from the same lattice values.
    explicit CNoise(const CDegradation& degradation)
        : grain_(degradation.grain),
          blotches_(degradation.blotches),
          grainSeed_(MixBits(degradation.seed + 1)),
          blotchSeed_(MixBits(degradation.seed + 2))
    {
    }

    // Does not clamp, so the sum may leave the range from 0 to 1.
    void AddTo(float& ink, int x, int y) const
    {
        ink += grain_ * Noise(x / GrainSize, y / GrainSize, grainSeed_);
        ink += blotches_ * Noise(x / BlotchSize, y / BlotchSize, blotchSeed_);
    }

private:
    float grain_;
    float blotches_;
    uint64_t grainSeed_;
    uint64_t blotchSeed_;
};

// Gaussian blur along one axis, whose neighbouring pixels lie `step` apart. Rows are taken to run into each other,
// which does no harm to an image with white margins.
std::vector<float> Blur(const std::vector<float>& ink, size_t step, float deviation)
{
    // The kernel is cut off at 2.5 deviations, rounded up: a deviation of 1 reaches 3 pixels. The
    // deviation must be above 0, which See ensures.
    const auto radius = static_cast<size_t>(std::ceil(2.5F * deviation));
    std::vector<float> kernel;
    // The loop counts each weight twice, for both sides. The centre, whose weight is 1, belongs in
    // the sum once, so one is taken off in advance.
    float total = -1;
    for (size_t distance = 0; distance <= radius; ++distance)
        total += 2 * kernel.emplace_back(std::exp(-0.5F * distance * distance / (deviation * deviation)));

    std::vector<float> blurred(ink.size());
    for (size_t distance = 0; distance <= radius; ++distance) {
        // At distance 0 both loops below add the same pixel, so each adds half.
        const float weight = kernel[distance] / (distance == 0 ? 2 * total : total);
        const size_t shift = distance * step;
        for (size_t i = shift; i < ink.size(); ++i)
            blurred[i] += weight * ink[i - shift];
        for (size_t i = shift; i < ink.size(); ++i)
            blurred[i - shift] += weight * ink[i];
    }
    return blurred;
}

} // namespace

// Starts as blank paper, with no ink anywhere.
CInkImage::CInkImage(int width, int height) : width_(width), height_(height), ink_(size_t(width) * height) {}

// The origin is the place of the outline's own origin, counted from the top left of the image. Ink
// adds up to at most 1, so two shapes of density 0.6 give 1 where they overlap.
void CInkImage::Draw(const COutline& outline, COutlinePoint origin, COutlinePoint spread, float density)
{
    if (outline.points.empty())
        return;
    // FreeType counts y from the bottom row and thickens strokes to the right and upwards only.
    std::vector<FT_Vector> points;
    // Moving the points back by half the spread makes the one-sided thickening come out even on
    // both sides.
    for (const auto [x, y] : outline.points)
        points.push_back(
            { ToSubpixels(origin.x + x - spread.x / 2), ToSubpixels(height_ - origin.y + y - spread.y / 2) });
    // FreeType takes pointers to data that it may change, so it works on copies and the caller's
    // outline stays as it is.
    std::vector<char> kinds = outline.pointKinds;
    std::vector<short> ends = outline.contourEnds;
    FT_Outline placed{ static_cast<short>(ends.size()),
                       static_cast<short>(points.size()),
                       points.data(),
                       kinds.data(),
                       ends.data(),
                       FT_OUTLINE_NONE };
    FT_Outline_EmboldenXY(&placed, ToSubpixels(spread.x), ToSubpixels(spread.y));

    struct CTarget {
        CInkImage* image;
        float inkPerCoverage;
    } target{ this, density / 255 };
    FT_Raster_Params params{};
    // In direct mode FreeType passes spans of coverage to the callback instead of filling a
    // bitmap. The clip box keeps them inside the image; without it, an outline that sticks out
    // would write beyond the row or the buffer.
    params.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
    params.clip_box = { 0, 0, width_, height_ };
    params.user = &target;
    // FreeType wants a plain function pointer, so the lambda captures nothing and gets the image
    // through the user pointer.
    params.gray_spans = [](int y, int count, const FT_Span* spans, void* user) {
        const auto [image, inkPerCoverage] = *static_cast<CTarget*>(user);
        // FreeType's row 0 is the bottom one: in an image of height 10 it becomes row 9.
        float* row = &image->ink_[size_t(image->height_ - 1 - y) * image->width_];
        for (const FT_Span& span : std::span(spans, count))
            for (float& ink : std::span(row + span.x, span.len))
                ink = std::min(1.F, ink + span.coverage * inkPerCoverage);
    };
    if (FT_Outline_Render(GetFreeTypeLibrary().get(), &placed, &params) != 0)
        throw std::runtime_error("FreeType cannot render an outline");
}

void CInkImage::Stain(COutlinePoint centre, float radius, float density)
{
    // The right and bottom edges are exclusive, hence the 1 that is added. Cutting with the image
    // lets a stain lie partly outside it.
    const CRect reach = CRect(0, 0, width_, height_)
                        & CRect(static_cast<int>(centre.x - radius), static_cast<int>(centre.y - radius),
                                static_cast<int>(centre.x + radius) + 1, static_cast<int>(centre.y + radius) + 1);
    for (int y = reach.top; y < reach.bottom; ++y) {
        for (int x = reach.left; x < reach.right; ++x) {
            // Measured from the centre of the pixel, with an edge that fades over one pixel: a
            // radius of 3 covers fully up to 2.5 and not at all from 3.5.
            const float cover =
                std::clamp(radius + 0.5F - std::hypot(x + 0.5F - centre.x, y + 0.5F - centre.y), 0.F, 1.F);
            float& ink = ink_[size_t(y) * width_ + x];
            // A negative density takes ink away, so the lower bound is needed as well.
            ink = std::clamp(ink + density * cover, 0.F, 1.F);
        }
    }
}

std::vector<float> CInkImage::See(const CDegradation& degradation) const
{
    const auto blur = [&](const std::vector<float>& ink, float deviation) {
        // Neighbours in a row are 1 apart and those in a column a whole width, so two passes blur
        // both ways. A deviation of 0 would be a division by zero and returns the ink unchanged.
        return deviation > 0 ? Blur(Blur(ink, 1, deviation), width_, deviation) : ink;
    };
    std::vector<float> printed = ink_;
    if (degradation.hairlineLoss > 0) {
        const std::vector<float> around = blur(ink_, degradation.hairlineReach);
        // Ink is kept by how much ink surrounds it. With a hairlineLoss of 0.3, a pixel is lost
        // where the surroundings are at 0.2 or less, halved at 0.3, and whole from 0.4.
        for (size_t i = 0; i < printed.size(); ++i)
            printed[i] *= std::clamp(0.5F + (around[i] - degradation.hairlineLoss) / HairlineFading, 0.F, 1.F);
    }
    return blur(printed, degradation.blur);
}

// Neither the threshold nor rowRepeat plays a part here, and the noise is added to blank paper
// too, so shades can lie a little outside 0 to 1.
std::vector<float> CInkImage::ScanShades(const CDegradation& degradation) const
{
    std::vector<float> shades = See(degradation);
    const CNoise noise(degradation);
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            noise.AddTo(shades[size_t(y) * width_ + x], x, y);
    return shades;
}

CRLEImage CInkImage::Scan(const CDegradation& degradation) const
{
    const std::vector<float> seen = See(degradation);
    const CNoise noise(degradation);
    const auto isBlack = [&](int x, int top) {
        // Up to rowRepeat rows share one decision, made on their average ink. The last group may
        // be cut short by the edge, so the division below uses the real number of rows. rowRepeat
        // has to be at least 1.
        const int bottom = std::min(top + degradation.rowRepeat, height_);
        float ink = 0;
        for (int y = top; y < bottom; ++y)
            ink += seen[size_t(y) * width_ + x];
        ink /= bottom - top;
        if (ink < FaintestInk)
            return false;
        // Most pixels are too far from the threshold for the noise to matter.
        if (std::abs(ink - degradation.threshold) > 1.01F * (degradation.grain + degradation.blotches))
            return ink >= degradation.threshold;
        // The noise is taken at the group's top row, so all its rows get the same answer.
        noise.AddTo(ink, x, top);
        return ink >= degradation.threshold;
    };

    CRLEImageBuilder image(width_);
    // Each row asks for the top of its group: with a rowRepeat of 2, rows 6 and 7 both ask for 6
    // and come out alike.
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x)
            if (isBlack(x, y - y % degradation.rowRepeat))
                image.AddRun(x, x + 1);
        // Rows without ink are ended as well, or those below would move up.
        image.EndRow();
    }
    return image.Build();
}

} // namespace Kestrel
