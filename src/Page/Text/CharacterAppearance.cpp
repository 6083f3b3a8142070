/*
 * Turns the pixels of a character into a profile of stroke width and area at rising darkness, and
 * into mean colours of ink and paper. One pass over the pixels collects the counts for all steps,
 * and sums from dark to light then make them cumulative. Results are in page pixels, so widths
 * from upscaled images are halved and areas quartered.
 */
#include "Page/Text/CharacterAppearance.h"

#include "Images/Scaling.h"

#include <cmath>

namespace Kestrel {
namespace {

constexpr int StepCount = std::tuple_size_v<decltype(CTextCharacter::grayProfile)>;
// StepCount must divide 256 evenly, or the darkest values would fall in a step past the end of the
// array.
constexpr int LevelsPerStep = 256 / StepCount;
constexpr int MaxMeasure = 32767;
constexpr uint32_t Black = 0;
constexpr uint32_t White = 0xFFFFFF;

// The pixels that are at least as dark as a step, and the length of their outline.
struct Blot {
    int64_t area = 0;
    int64_t outline = 0;

    // Of the one rectangle that has this area and outline.
    double StrokeWidth() const
    {
        // The smaller root for a rectangle's sides. A 2 by 10 stroke has area 20 and outline 24:
        // the root of 576 - 320 is 16, and (24 - 16) / 4 = 2.
        return (outline - std::sqrt(std::max<int64_t>(0, outline * outline - 16 * area))) / 4;
    }
};

std::array<Blot, StepCount> MeasureBlots(const CGrayImage& gray, const CRect& rect)
{
    std::array<Blot, StepCount> blots{};
    const auto stepAt = [&](int x, int y) { return gray.At(x, y) / LevelsPerStep; };
    // A border between steps 5 and 2 is outline for the blots of steps 3 to 5. Adding at 5 and
    // subtracting at 2 gives just that once the sums below have run; equal steps cancel.
    const auto addBorder = [&](int a, int b) {
        ++blots[std::max(a, b)].outline;
        --blots[std::min(a, b)].outline;
    };
    for (int y = rect.top; y < rect.bottom; ++y) {
        for (int x = rect.left; x < rect.right; ++x) {
            const int step = stepAt(x, y);
            ++blots[step].area;
            blots[step].outline += (x == rect.left) + (x == rect.right - 1) + (y == rect.top) + (y == rect.bottom - 1);
            if (x > rect.left)
                addBorder(step, stepAt(x - 1, y));
            if (y > rect.top)
                addBorder(step, stepAt(x, y - 1));
        }
    }
    for (int step = StepCount - 2; step >= 0; --step) {
        blots[step].area += blots[step + 1].area;
        blots[step].outline += blots[step + 1].outline;
    }
    return blots;
}

uint16_t InTenths(double width)
{
    return std::clamp<long>(std::lround(10 * width), 1, MaxMeasure);
}

class CColorSum {
public:
    void Add(uint32_t color)
    {
        for (size_t channel = 0; channel < sums_.size(); ++channel)
            sums_[channel] += static_cast<uint8_t>(color >> 8 * channel);
        ++count_;
    }

    std::optional<CMeanColor> Mean(int pixelsPerPagePixel) const
    {
        if (count_ == 0)
            return std::nullopt;
        uint32_t color = 0;
        for (size_t channel = 0; channel < sums_.size(); ++channel)
            color |= sums_[channel] / count_ << 8 * channel;
        return CMeanColor{ color, count_ / pixelsPerPagePixel };
    }

private:
    std::array<int64_t, 3> sums_{};
    int count_ = 0;
};

// With lightest 40 and darkest 200, level 128 becomes 40 + 80 = 120.
int ToPageDarkness(const CCharacterPixels& pixels, int level)
{
    return pixels.lightest + level * (pixels.darkest - pixels.lightest) / 255;
}

} // namespace

void FillGrayProfile(const CCharacterPixels& pixels, CTextCharacter& record)
{
    const int scale = pixels.isUpscaled ? 2 : 1;
    const std::array<Blot, StepCount> blots = MeasureBlots(pixels.gray, pixels.rect);
    for (int step = 0; step < StepCount; ++step) {
        record.grayProfile[step] = { static_cast<uint16_t>(ToPageDarkness(pixels, step * LevelsPerStep)),
                                     InTenths(blots[step].StrokeWidth() / scale),
                                     static_cast<int>(
                                         std::clamp<int64_t>(blots[step].area / (scale * scale), 1, MaxMeasure)) };
    }
    record.backgroundLevel = ToPageDarkness(pixels, pixels.threshold);
}

void FillCharacterColors(const CCharacterPixels& pixels, CTextCharacter& record)
{
    constexpr uint32_t AllChannels = 0x010101;
    CColorSum ink;
    CColorSum paper;
    for (int y = pixels.rect.top; y < pixels.rect.bottom; ++y) {
        for (int x = pixels.rect.left; x < pixels.rect.right; ++x) {
            const int darkness = pixels.gray.At(x, y);
            const uint32_t color =
                pixels.color ? pixels.color.At(x, y) : White - ToPageDarkness(pixels, darkness) * AllChannels;
            // Pixels between the two thresholds are blurred edges, and would tint both means, so
            // they count for neither.
            if (darkness >= pixels.inkThreshold)
                ink.Add(color);
            else if (darkness < pixels.paperThreshold)
                paper.Add(color);
        }
    }
    record.textColor = ink.Mean(pixels.isUpscaled ? 4 : 1);
    record.backgroundColor = paper.Mean(pixels.isUpscaled ? 4 : 1);
}

void FillBilevelAppearance(CStrokeThickness stroke, int scaleShift, CTextCharacter& record)
{
    // Width shrinks with the scale but area with its square: at a scaleShift of 1, a thickness of
    // 12 becomes 6, stored as 60 tenths, and 400 black pixels become 100.
    record.grayProfile.fill({ 0, InTenths(std::ldexp(stroke.thickness, -scaleShift)),
                              std::min(ScaleByShift(stroke.blackPixels, -2 * scaleShift), MaxMeasure) });
    record.textColor = CMeanColor{ Black };
    record.backgroundColor = CMeanColor{ White };
}

} // namespace Kestrel
