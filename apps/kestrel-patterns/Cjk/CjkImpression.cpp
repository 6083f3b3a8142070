/*
 * Turns the outline of a CJK glyph into the image of a printed and scanned cell. The outline is
 * first distorted in units of the em, then scaled to pixels, drawn with a chosen spread of ink and
 * scanned with random faults. All variation comes from the one random generator, so the order of
 * the draws is part of the result: adding or moving one changes every sample after it. A glyph
 * that loses too much of its size gives an empty image.
 */
#include "Cjk/CjkImpression.h"

#include "Rendering/InkImage.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Kestrel {
namespace {

constexpr float IdeographHeight = 0.92F;
constexpr int Margin = 4;
constexpr float LeastSurvivingShare = 0.8F;
constexpr float LeastBlur = 0.35F; // pixels

// How far a face is varied at distortion 1.
constexpr float WidthVariation = 0.12F;
constexpr float SlantVariation = 0.03F;
constexpr float RotationVariation = 0.025F;
// Designers give the parts of an ideograph different shares of its square, and set them higher or lower.
constexpr float ProportionVariation = 0.035F;
// Like the other variations this is a share of the em, so it must be applied before the glyph is
// scaled to pixels.
constexpr float SwellAmplitude = 0.018F;
constexpr float LargestFrequency = 11; // radians for each em

constexpr CInterval WornThresholdShift{ -0.1F, 0.14F };
constexpr float WornNoise = 0.1F;
constexpr CInterval HairlineLoss{ 0.2F, 0.36F };
constexpr float HairlineReach = 0.03F;

// A sine wave over the plane that gives the shift of a point. With an xFrequency of 0 the shift is
// the same all along a row.
struct CWave {
    float xFrequency;
    float yFrequency;
    float phase;
    float amplitude;

    float At(COutlinePoint point) const
    {
        return amplitude * std::sin(xFrequency * point.x + yFrequency * point.y + phase);
    }
};

void Distort(COutline& glyph, float strength, CRandom& random)
{
    // Strength scales the range: at 0.5 a variation of 0.12 stays within 0.06 either way.
    const auto vary = [&](float variation) { return strength * random.Peaked(-variation, variation); };
    const auto makeWave = [&](float xReach, float yReach, float amplitude) {
        return CWave{ xReach * random.Uniform(-LargestFrequency, LargestFrequency),
                      yReach * random.Uniform(-LargestFrequency, LargestFrequency),
                      random.Uniform(0, 2 * std::numbers::pi_v<float>), vary(amplitude) };
    };
    // The first wave moves points sideways by their x alone, which widens some parts and narrows
    // others. The second depends on both coordinates and so bends strokes.
    const CWave across[] = { makeWave(1, 0, ProportionVariation), makeWave(0.7F, 0.7F, SwellAmplitude) };
    const CWave down[] = { makeWave(0, 1, ProportionVariation), makeWave(0.7F, 0.7F, SwellAmplitude) };
    // Both coordinates are worked out from the old point before it is replaced, so the shift in x
    // does not affect the one in y.
    for (COutlinePoint& point : glyph.points)
        point = { point.x + across[0].At(point) + across[1].At(point),
                  point.y + down[0].At(point) + down[1].At(point) };
    glyph.Scale(1 + vary(WidthVariation), 1);
    glyph.Shear(vary(SlantVariation));
    glyph.Rotate(vary(RotationVariation));
}

CDegradation ChooseDegradation(const CPrintConditions& conditions, float em, CRandom& random)
{
    // One figure for the wear of the whole cell, which scales threshold, grain and blotches
    // together. At 0 those keep their plain values.
    const float wear = random.Chance(conditions.wornShare) ? random.Fraction() : 0;
    const float blur = em * random.Peaked(conditions.blur);
    // Blur is raised to a least value, but none stays none: 0.01 of an em of 20 pixels is 0.2 and
    // becomes 0.35.
    return { .blur = blur > 0 ? std::max(blur, LeastBlur) : 0,
             .threshold = random.Peaked(conditions.threshold) + wear * random.Uniform(WornThresholdShift),
             .grain = random.Uniform(conditions.grain) + wear * random.Uniform(0, WornNoise),
             .blotches = random.Uniform(conditions.blotches) + wear * random.Uniform(0, WornNoise),
             .hairlineLoss = random.Chance(conditions.brokenShare) ? random.Uniform(HairlineLoss) : 0,
             .hairlineReach = em * HairlineReach,
             .seed = random.Next() };
}

} // namespace

CMetricImage PrintCjkGlyph(COutline glyph, const CPrintConditions& conditions, CRandom& random)
{
    const float em = random.Peaked(conditions.xHeightPixels);
    if (conditions.distortion > 0)
        Distort(glyph, conditions.distortion, random);
    glyph.Scale(em, em);
    const COutlineBox box = glyph.GetBox();

    // Stems and hairlines gain different amounts, which varies the contrast of the face.
    const float stems = random.Peaked(conditions.inkSpread);
    // The mean of the stems' spread and a second draw, so the two are related but seldom equal:
    // 0.04 and 0.02 give 0.03. A negative mean becomes 0.
    const float hairlines = std::max((stems + random.Peaked(conditions.inkSpread)) / 2, 0.F);
    CInkImage ink(static_cast<int>(box.Width()) + 2 * Margin, static_cast<int>(box.Height()) + 2 * Margin);
    // The random fractions move the glyph by less than a pixel, so the same outline falls
    // differently on the pixel grid.
    const COutlinePoint origin{ Margin - box.left - random.Fraction(), Margin + box.top - random.Fraction() };
    ink.Draw(glyph, origin, { em * stems, em * hairlines });

    CRLEImage image = ink.Scan(ChooseDegradation(conditions, em, random));
    image.TrimMargins();
    // Two pixels are allowed for rounding: a box 50 wide needs 40, so an image of 38 is kept and
    // one of 37 is given up. The caller has to expect an empty image.
    if (image.IsNull() || image.Width() + 2 < LeastSurvivingShare * box.Width()
        || image.Height() + 2 < LeastSurvivingShare * box.Height())
        return {};
    // The last height follows from the em and not from the trimmed image, so a flat glyph gets the
    // same one as a tall glyph: 46 for an em of 50.
    return {
        image, image.Rect(), image.Height(), static_cast<int>(IdeographHeight * em), { .cutDetachedParts = false }
    };
}

} // namespace Kestrel
