#include "Samples/Impression.h"

#include "Images/Areas/ConnectedAreas.h"
#include "Rendering/DotMatrix.h"

#include <cmath>
#include <numbers>

namespace Kestrel {
namespace {

constexpr CInterval SmallSizes{ 0.65F, 1.05F }; // of the smallest usual size
constexpr CInterval LargeSizes{ 0.9F, 1.7F };   // of the largest
constexpr float SmallShareOfOddSizes = 0.6F;
constexpr CInterval BlurPixels{ 0.35F, 1.3F };
constexpr CInterval DotSize{ 0.7F, 1.7F };
constexpr int Margin = 5;

// How far a face is varied at distortion 1.
constexpr float WidthVariation = 0.16F;
constexpr float AscenderVariation = 0.3F;
constexpr float DescenderVariation = 0.35F;
constexpr float SlantVariation = 0.05F;
constexpr float ItalicSlantVariation = 0.1F;
constexpr float RotationVariation = 0.035F;
constexpr float WaveAmplitude = 0.035F;
constexpr CInterval WaveFrequency{ 2, 5 }; // radians for each x-height
constexpr float LineHeightVariation = 0.05F;
constexpr float BaseLineVariation = 0.06F;
// What is higher than this is an accent, which a line does not take its height from.
constexpr float TallestCapital = 1.6F;
// Short lines and skewed ones are measured less well, by this factor.
constexpr float PoorLineShare = 0.08F;
constexpr float PoorLineFactor = 2.2F;
// Dots take ink less evenly than strokes do, and come out in all sizes and shapes.
constexpr float LargestDot = 0.45F;
constexpr float DotVariation = 0.3F;

// Older italics have no brackets of their own and borrow the upright ones.
constexpr float UprightBracketShare = 0.4F;

// A glyph that has lost more of its width or height than this no longer shows its grapheme: a comma without its tail
// is a full stop.
constexpr float LeastSurvivingShare = 0.72F;
// In x-heights. An accent is a small share of its capital's height, but without it the letter is another.
constexpr float MaxLostHeight = 0.2F;

// What the worst wear adds.
constexpr CInterval WornThresholdShift{ -0.16F, 0.2F };
constexpr float WornBlotches = 0.15F;
constexpr float WornGrain = 0.12F;
constexpr float WornInkSpread = 0.05F;
constexpr CInterval HairlineLoss{ 0.25F, 0.5F };
constexpr CInterval HairlineReach{ 0.05F, 0.08F };
constexpr float MaxStains = 3;
constexpr CInterval StainRadius{ 0.04F, 0.12F };
constexpr float NickShareOfStains = 0.65F;
// A stain would make another mark of a small one.
constexpr float SmallestStainedGlyph = 0.8F;

// In x-heights: how far a cut on a joining stroke may be from the end of the letter, how much more ink than the stroke
// a column of it may have, and how far from the stroke a cut is plainly wrong.
constexpr float JoinReach = 0.35F;
constexpr float JoinRise = 0.15F;
constexpr float LeastMiscut = 0.25F;
constexpr float NarrowestCell = 0.12F;
constexpr float StrokeMiddle = 0.07F; // above the base line

// A gentle swell across the glyph, which shifts its bowls and bars against each other.
struct CWave {
    float xFrequency;
    float yFrequency;
    float phase;
    float amplitude;

    CWave(CRandom& random, float maxAmplitude)
        : xFrequency(random.Uniform(-WaveFrequency.high, WaveFrequency.high)),
          yFrequency(random.Uniform(WaveFrequency)),
          phase(random.Uniform(0, 2 * std::numbers::pi_v<float>)),
          amplitude(random.Uniform(0, maxAmplitude))
    {
    }
    float At(COutlinePoint point) const
    {
        return amplitude * std::sin(xFrequency * point.x + yFrequency * point.y + phase);
    }
};

bool IsBracket(char32_t character)
{
    return std::u32string_view(U"()[]").find(character) != std::u32string_view::npos;
}

int Round(float value)
{
    return static_cast<int>(std::lround(value));
}

float ChooseXHeight(const CPrintConditions& conditions, CRandom& random)
{
    if (!random.Chance(conditions.oddSizeShare))
        return random.Peaked(conditions.xHeightPixels);
    if (random.Chance(SmallShareOfOddSizes))
        return conditions.xHeightPixels.low * random.Uniform(SmallSizes);
    return conditions.xHeightPixels.high * random.Uniform(LargeSizes);
}

void DeformDots(COutline& glyph, float variation, CRandom& random)
{
    size_t first = 0;
    for (const size_t last : glyph.contourEnds) {
        const std::span<COutlinePoint> contour = std::span(glyph.points).subspan(first, last + 1 - first);
        first = last + 1;
        const COutlineBox box = COutline{ { contour.begin(), contour.end() } }.GetBox();
        if (std::max(box.Width(), box.Height()) > LargestDot || box.Height() > 1.3F * box.Width())
            continue;
        const float growth = random.Peaked(-variation, variation);
        std::array<float, 4> stretch;
        std::ranges::generate(stretch, [&] { return random.Peaked(-variation, variation); });
        for (COutlinePoint& point : contour) {
            const float x = point.x - (box.left + box.right) / 2;
            const float y = point.y - (box.bottom + box.top) / 2;
            point.x += (growth + stretch[0]) * x + stretch[1] * y;
            point.y += (growth + stretch[2]) * y + stretch[3] * x;
        }
    }
}

// The columns around a join that hold little more than the stroke.
CInterval FindJoiningStroke(std::span<const int> columnInk, int join, float xHeight)
{
    const int last = static_cast<int>(columnInk.size()) - 1;
    const auto near = [&](float distance) { return std::clamp(join + Round(distance * xHeight), 0, last); };
    const auto thinnest = std::min_element(&columnInk[near(-JoinRise)], &columnInk[near(JoinRise)] + 1);
    const auto isStroke = [&](int x) { return columnInk[x] <= *thinnest + JoinRise * xHeight; };
    int left = static_cast<int>(thinnest - columnInk.data());
    int right = left;
    while (left > near(-JoinReach) && isStroke(left - 1))
        --left;
    while (right < near(JoinReach) && isStroke(right + 1))
        ++right;
    return { static_cast<float>(left), right + 1.F };
}

// The rows that no empty one parts from the given row.
CRLEImage KeepBandOfInk(const CRLEImage& image, int row)
{
    int top = 0;
    int bottom = image.Height();
    for (const CRLERow& other : image.Rows()) {
        if (other.begin() == other.end() && other.y <= row)
            top = other.y;
        if (other.begin() == other.end() && other.y >= row)
            bottom = std::min(bottom, other.y);
    }
    CRLEImageBuilder band(image.Width());
    for (const CRLERow& other : image.Rows())
        band.AddRows(other.y >= top && other.y < bottom ? other.data() : EmptyRLERow);
    return band.Build();
}

// Undoes a slant row by row, as the italic hypothesis does, and keeps the base line in place.
CRLEImage Straighten(const CRLEImage& image, float slant, int baseLine)
{
    CRLEImageBuilder upright(image.Width());
    for (const CRLERow& row : image.Rows()) {
        const int shift = Round(slant * (row.y - baseLine));
        for (const CRLERun run : row)
            upright.AddRun(std::max(run.start + shift, 0), std::min(run.end + shift, image.Width()));
        upright.EndRow();
    }
    return upright.Build();
}

} // namespace

CImpression::CImpression(const CPrintConditions& conditions, CRandom& random)
    : conditions_(conditions),
      random_(random),
      xHeight_(ChooseXHeight(conditions, random)),
      isFlawless_(conditions.flawlessShare > 0 && random.Chance(conditions.flawlessShare)),
      wear_(!isFlawless_ && random.Chance(conditions.wornShare) ? random.Fraction() : 0)
{
}

float CImpression::Distort(COutline& glyph)
{
    const float strength = conditions_.distortion;
    const auto vary = [&](float variation) { return strength * random_.Peaked(-variation, variation); };
    const float width = 1 + vary(WidthVariation);
    const float ascender = 1 + vary(AscenderVariation);
    const float descender = 1 + vary(DescenderVariation);
    if (isFlawless_) {
        glyph.Scale(width, 1);
        return width;
    }
    DeformDots(glyph, strength * DotVariation, random_);
    const CWave across(random_, strength * WaveAmplitude);
    const CWave along(random_, strength * WaveAmplitude);
    // Only a stroke that reaches well beyond the small letters is an ascender or a descender.
    const COutlineBox box = glyph.GetBox();
    const bool hasBody = box.bottom < 0.2F && box.top > 0.8F;
    for (COutlinePoint& point : glyph.points) {
        COutlinePoint moved{ point.x * width + across.At(point), point.y + along.At(point) };
        if (hasBody)
            moved.y += std::max(point.y - 1, 0.F) * (ascender - 1) + std::min(point.y, 0.F) * (descender - 1);
        point = moved;
    }
    glyph.Shear(vary(slant_ != 0 ? ItalicSlantVariation : SlantVariation));
    glyph.Rotate(vary(RotationVariation));
    return width;
}

CInterval CImpression::Set(const CGlyph& glyph, float gap)
{
    COutline& outline = glyphs_.emplace_back(conditions_.effect == PrintEffect::DotMatrix
                                                 ? ToDotMatrix(glyph.outline, random_.Peaked(DotSize))
                                                 : glyph.outline);
    if (conditions_.effect == PrintEffect::Straightened) {
        slant_ = glyph.slant;
        const bool isBorrowed = IsBracket(glyph.text[0]) && random_.Chance(UprightBracketShare);
        outline.Shear(isBorrowed ? -2 * slant_ : -slant_);
    }
    Distort(outline);
    const COutlineBox box = outline.GetBox();
    if (glyphs_.size() == 1 && glyph.isCapitalHigh && random_.Chance(conditions_.capitalLineShare))
        lineHeight_ = std::min(box.top, TallestCapital);
    const float left = right_ + gap;
    outline.Move(left - box.left, 0);
    right_ = left + box.Width();
    lastSize_ = { box.Width(), box.Height() };
    return { left, right_ };
}

bool CImpression::IsWhole(const CMetricImage& cell, COutlinePoint size) const
{
    const float leastHeight = std::max(LeastSurvivingShare * size.y, size.y - MaxLostHeight);
    return cell.Width() + 1 >= LeastSurvivingShare * size.x * xHeight_
           && (cell.Height() + 1 >= leastHeight * xHeight_ || conditions_.effect == PrintEffect::Underlined);
}

CDegradation CImpression::ChooseDegradation()
{
    if (isFlawless_)
        return { .threshold = random_.Peaked(conditions_.threshold) };
    const float blur = xHeight_ * random_.Peaked(conditions_.blur);
    return { .blur = blur > 0 ? std::clamp(blur, BlurPixels.low, BlurPixels.high) : 0,
             .threshold = random_.Peaked(conditions_.threshold) + wear_ * random_.Uniform(WornThresholdShift),
             .grain = random_.Uniform(conditions_.grain) + wear_ * random_.Uniform(0, WornGrain),
             .blotches = random_.Uniform(conditions_.blotches) + wear_ * random_.Uniform(0, WornBlotches),
             .hairlineLoss = random_.Chance(conditions_.brokenShare) ? random_.Uniform(HairlineLoss) : 0,
             .hairlineReach = xHeight_ * random_.Uniform(HairlineReach),
             .rowRepeat = conditions_.effect == PrintEffect::Fax ? 2 : 1,
             .seed = random_.Next() };
}

// Stems and hairlines gain different amounts, which varies the contrast of the face. Hairlines have nothing to lose.
COutlinePoint CImpression::ChooseInkSpread()
{
    if (isFlawless_)
        return {};
    const float stems = random_.Peaked(conditions_.inkSpread) + wear_ * random_.Uniform(0, WornInkSpread);
    const float hairlines = (stems + random_.Peaked(conditions_.inkSpread)) / 2;
    return { xHeight_ * stems, xHeight_ * std::max(hairlines, 0.F) };
}

// Nicks in the type and blots of ink, each somewhere on the edge of a glyph.
void CImpression::Damage(CInkImage& ink, COutlinePoint origin)
{
    for (const COutline& glyph : glyphs_) {
        if (glyph.GetBox().Height() < SmallestStainedGlyph * xHeight_)
            continue;
        for (int count = Round(wear_ * random_.Uniform(0, MaxStains)); count > 0; --count) {
            const COutlinePoint edge = random_.Pick(glyph.points);
            const float radius = xHeight_ * random_.Uniform(StainRadius);
            ink.Stain({ origin.x + edge.x, origin.y - edge.y }, radius, random_.Chance(NickShareOfStains) ? -1 : 1);
        }
    }
}

// An underline that is taken out takes with it what the descenders have in its rows, or all that is below it.
CRLEImage CImpression::RemoveUnderline(const CRLEImage& image, int baseLine)
{
    constexpr CInterval Distance{ 0.05F, 0.3F };
    constexpr CInterval Thickness{ 0.06F, 0.18F };
    const int top = baseLine + Round(xHeight_ * random_.Uniform(Distance));
    const int bottoms[] = { top, top + Round(xHeight_ * random_.Uniform(Thickness)), image.Height() };
    const int bottom = random_.Pick(bottoms);
    CRLEImageBuilder rest(image.Width());
    for (const CRLERow& row : image.Rows())
        rest.AddRows(row.y >= top && row.y < bottom ? EmptyRLERow : row.data());
    return rest.Build();
}

CImpression::CPrint CImpression::Print()
{
    COutlineBox box;
    for (COutline& glyph : glyphs_) {
        glyph.Shear(slant_);
        glyph.Scale(xHeight_, xHeight_);
        const COutlineBox own = glyph.GetBox();
        box = { std::min(box.left, own.left), std::min(box.bottom, own.bottom),
                std::max({ box.right, own.right, right_ * xHeight_ }), std::max(box.top, own.top) };
    }
    CInkImage ink(Round(box.Width()) + 2 * Margin, Round(box.Height()) + 2 * Margin);
    const COutlinePoint origin{ Margin - box.left + random_.Fraction(), Margin + box.top + random_.Fraction() - 0.5F };
    const COutlinePoint spread = ChooseInkSpread();
    for (const COutline& glyph : glyphs_)
        ink.Draw(glyph, origin, spread);
    Damage(ink, origin);

    CRLEImage image = ink.Scan(ChooseDegradation());
    if (slant_ != 0)
        image = Straighten(image, slant_, Round(origin.y));
    if (conditions_.effect == PrintEffect::Underlined)
        image = RemoveUnderline(image, Round(origin.y));

    // A CMC-7 line thickens its image by about this much, to make one piece of the bars of a character.
    if (conditions_.effect == PrintEffect::JoinedBars)
        image.DilateRight(2 * (Round(xHeight_ * random_.Uniform(1, 1.4F)) / 15));

    return { std::move(image), origin, spread.y };
}

CMetricImage CImpression::Cut(CInterval cuts, CInterval core)
{
    const CPrint print = Print();
    CRLEImage image = print.image;
    const auto toColumn = [&](float x) { return std::clamp(Round(print.origin.x + x * xHeight_), 0, image.Width()); };
    const int left = toColumn(cuts.low);
    if (left >= toColumn(cuts.high))
        return {};
    const CRect kept(toColumn(core.low) - left, 0, toColumn(core.high) + 1 - left, image.Height());
    image = image.Crop({ left, 0, toColumn(cuts.high), image.Height() });
    const CConnectedAreas areas = ExtractConnectedAreas(image);
    return ToCell(KeepAreas(image, areas, [&](int area) { return areas.areas[area].rect.Intersects(kept); }), print);
}

CMetricImage CImpression::CutFromWord(const CGlyph& glyph, CMishaps mishaps)
{
    const float widening = Distort(glyphs_.emplace_back(glyph.outline));
    const CPrint print = Print();
    const std::vector<int> ink =
        CalculateRLEColumnHistogram(print.image.Runs(), print.image.Width(), print.image.Height());
    const auto findStroke = [&](std::optional<float> join, int edge) {
        return join ? FindJoiningStroke(ink, Round(print.origin.x + *join * widening * xHeight_), xHeight_)
                    : CInterval{ float(edge), float(edge) };
    };
    const CRect bounds = print.image.GetBlackBounds();
    const CInterval leftStroke = findStroke(glyph.leftJoin, bounds.left);
    const CInterval rightStroke = findStroke(glyph.rightJoin, bounds.right);
    int left = Round(random_.Uniform(leftStroke));
    int right = Round(random_.Uniform(rightStroke));
    if (mishaps.isMiscut) {
        const bool isLeft = random_.Chance(0.5F);
        const CInterval stroke = isLeft ? leftStroke : rightStroke;
        const int anywhere = Round(random_.Uniform(bounds.left, bounds.right));
        const int cut = Round(random_.Uniform(FindJoiningStroke(ink, anywhere, xHeight_)));
        if (cut > stroke.low - LeastMiscut * xHeight_ && cut < stroke.high + LeastMiscut * xHeight_)
            return {};
        (isLeft ? left : right) = cut;
    }
    if (right - left < NarrowestCell * xHeight_)
        return {};
    const CRLEImage image = print.image.Crop({ left, 0, right, print.image.Height() });
    if (!mishaps.losesMarks)
        return ToCell(image, print);
    const CRLEImage body = KeepBandOfInk(image, Round(print.origin.y - StrokeMiddle * xHeight_));
    return mishaps.isMiscut || body.GetRunCount() < image.GetRunCount() ? ToCell(body, print) : CMetricImage();
}

CMetricImage CImpression::ToCell(const CRLEImage& image, const CPrint& print)
{
    if (image.GetRunCount() == 0)
        return {};

    const float inaccuracy = conditions_.distortion * (random_.Chance(PoorLineShare) ? PoorLineFactor : 1);
    const auto vary = [&](float variation) { return xHeight_ * inaccuracy * random_.Peaked(-variation, variation); };
    const int baseLine = Round(print.origin.y + print.inkSpread / 2 + vary(BaseLineVariation));
    const int lineHeight = Round(lineHeight_ * xHeight_ + print.inkSpread + vary(LineHeightVariation));
    return { image, image.Rect(), baseLine, lineHeight, { .cutDetachedParts = false } };
}

} // namespace Kestrel
