/*
 * Tests one trait of a glyph by measuring it. Slant and height are compared directly with limits.
 * For the other traits the glyph is drawn upright as a small bitmap, where the ink runs in the
 * middle column are counted or the extents of horizontal bands compared.
 */
#include "Samples/GlyphTraits.h"

#include "Rendering/InkImage.h"

namespace Kestrel {
namespace {

constexpr int XHeight = 60;
constexpr float LeastItalicSlant = 0.08F;
// In x-heights.
constexpr float ShortGlyphTop = 1.2F;
constexpr float LeastDescender = 0.2F;
// What sticks out of a stem by less than this is a flare, not a serif.
constexpr int LeastSerif = XHeight / 12;

CRLEImage DrawUpright(COutline glyph, float slant)
{
    // Without this, the bands of a leaning stem would lie shifted against each other and pass for
    // serifs or a tail.
    glyph.Shear(-slant);
    glyph.Scale(XHeight, XHeight);
    const COutlineBox box = glyph.GetBox();
    CInkImage ink(static_cast<int>(box.Width()) + 4, static_cast<int>(box.Height()) + 4);
    ink.Draw(glyph, { 2 - box.left, 2 + box.top });
    CRLEImage image = ink.Scan({});
    image.TrimMargins();
    return image;
}

int CountStrokesDownTheMiddle(const CRLEImage& image)
{
    const int middle = image.Width() / 2;
    return image.Crop({ middle, 0, middle + 1, image.Height() }).Transpose().GetRunCount();
}

// The columns that hold ink between two heights, given in eighths from the top.
CRect GetBandBounds(const CRLEImage& image, int from, int to)
{
    return image.Crop({ 0, image.Height() * from / 8, image.Width(), image.Height() * to / 8 }).GetBlackBounds();
}

} // namespace

bool HasTrait(COutline glyph, float slant, GlyphTrait trait)
{
    switch (trait) {
    case GlyphTrait::Any:
        return true;
    case GlyphTrait::Italic:
        return slant >= LeastItalicSlant;
    case GlyphTrait::Short:
        return glyph.GetBox().top < ShortGlyphTop;
    case GlyphTrait::OneStorey: {
        // A tail below the base line may cross the middle column once more, so a descending glyph
        // passes with three runs instead of two.
        const int tails = glyph.GetBox().bottom < -LeastDescender ? 1 : 0;
        return CountStrokesDownTheMiddle(DrawUpright(glyph, slant)) <= 2 + tails;
    }
    case GlyphTrait::Crossed:
        return CountStrokesDownTheMiddle(DrawUpright(glyph, slant)) > 2;
    case GlyphTrait::Plain: {
        const CRLEImage image = DrawUpright(glyph, slant);
        return image.Width() - GetBandBounds(image, 3, 5).Width() < 2 * LeastSerif;
    }
    case GlyphTrait::Tailed: {
        const CRLEImage image = DrawUpright(glyph, slant);
        const CRect stem = GetBandBounds(image, 3, 5);
        const CRect foot = GetBandBounds(image, 6, 8);
        // With LeastSerif at 5 pixels, a foot 7 beyond the stem on the right and 2 on the left
        // passes; 7 on both sides does not.
        return stem.left - foot.left < LeastSerif && foot.right - stem.right >= LeastSerif;
    }
    }
    return false;
}

} // namespace Kestrel
