/*
 * Makes labelled cells for a sample set, each from its number alone. Low numbers index a list in
 * which a grapheme is repeated once per sample and give a letter; the numbers after them give
 * non-characters, such as halves and clumps, labelled NoGrid. Either kind is printed through a
 * fresh CImpression and cut out. An empty image means that the attempt failed, and MakeCell tries
 * again.
 */
#include "Samples/SampleSource.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Samples/Impression.h"

#include <cmath>

namespace Kestrel {
namespace {

// However rare a grapheme is, it gets the samples of this frequency.
constexpr float LeastFrequency = 0.4F;

// In x-heights.
constexpr float NoCut = 100;
constexpr CInterval TouchingGap{ -0.06F, 0.03F };
constexpr CInterval ClumpGap{ -0.06F, 0.14F };
// Positive errors move a cut outward into the neighbour, negative ones into the letter.
constexpr CInterval CutError{ -0.07F, 0.12F };
constexpr float NarrowestToTouch = 0.4F;
constexpr float NarrowestToHalve = 0.75F;

// Where a wrong cut falls, as a share of the letter's width.
constexpr CInterval WrongCut{ 0.3F, 0.7F };
constexpr float HalfLetterShare = 0.3F;
constexpr float WronglyCutClumpSideShare = 0.3F;
constexpr float BareLetterShare = 0.2F;
constexpr float BareMiscutShare = 0.5F;

float At(CInterval ink, float share)
{
    return ink.low + (ink.high - ink.low) * share;
}

CMishaps ChooseMishaps(GridId letter, CRandom& random)
{
    // A letter that has a base is that base without its marks.
    const bool isOwnBase = GetGridAccentTable().GetBase(letter) == letter;
    if (isOwnBase && random.Chance(BareLetterShare))
        return { .losesMarks = true };
    // A letter with another base loses its marks only together with a wrong cut, since bare but
    // well cut it would be a real letter labelled NoGrid.
    return { .isMiscut = true, .losesMarks = random.Chance(BareMiscutShare) };
}

float GetWidth(const CGlyph& glyph)
{
    return glyph.outline.GetBox().Width();
}

} // namespace

CSampleSource::CSampleSource(const CSampleSet& set) : set_(set), typeCase_(set)
{
    // Each grapheme fills a consecutive stretch of the list: with 1000 samples, a frequency of 0.1
    // is raised to 0.4 and gives 400 entries.
    for (const auto& [grid, shape] : Shapes())
        graphemes_.resize(graphemes_.size() + std::lround(set.samples * std::max(shape.frequency, LeastFrequency)),
                          grid);
}

size_t CSampleSource::GetCount() const
{
    return GetLetterCount() + std::lround(GetLetterCount() * set_.nonCharacters);
}

CLabelledCell CSampleSource::MakeCell(size_t number) const
{
    // Seeded by set and number, so a cell does not depend on which others were made before.
    // Retries go on with the same generator and so draw different values.
    CRandom random(set_.seed, number);
    for (;;) {
        // Wear may leave too little of a thin glyph.
        CLabelledCell cell = number < GetLetterCount()
                                 ? MakeLetter(*Shapes().at(graphemes_[number]).glyphs.Draw(random), random)
                                 : MakeNonCharacter(random);
        if (!cell.image.IsEmpty())
            return cell;
    }
}

CLabelledCell CSampleSource::MakeLetter(const CGlyph& glyph, CRandom& random) const
{
    CImpression impression(set_.print, random);
    if (glyph.IsJoined())
        return { impression.CutFromWord(glyph), glyph.grid, glyph.scripts, glyph.face };
    const auto touches = [&] {
        return random.Chance(set_.print.touchingShare / 2) && GetWidth(glyph) >= NarrowestToTouch;
    };
    const bool touchesLeft = touches();
    const bool touchesRight = touches();

    if (touchesLeft)
        impression.Set(typeCase_.DrawNeighbour(glyph, random));
    const CInterval ink = impression.Set(glyph, touchesLeft ? random.Uniform(TouchingGap) : 0);
    // Must be read before the right neighbour is set, which would replace it.
    const COutlinePoint size = impression.GetLastSize();
    if (touchesRight) {
        const CGlyph& neighbour = typeCase_.DrawNeighbour(glyph, random);
        impression.Set(neighbour, random.Uniform(TouchingGap));
    }
    const CInterval cuts{ ink.low - (touchesLeft ? random.Peaked(CutError) : NoCut),
                          ink.high + (touchesRight ? random.Peaked(CutError) : NoCut) };
    // The core starts further in than a neighbour can overlap, 0.12 against 0.06, so a sliver of
    // it that is not connected to the letter gets dropped. The narrowest letter that may touch,
    // 0.4 wide, still keeps a core of 0.16.
    const CInterval core{ touchesLeft ? ink.low + CutError.high : -NoCut,
                          touchesRight ? ink.high - CutError.high : NoCut };
    const CMetricImage cell = impression.Cut(cuts, core);
    return { impression.IsWhole(cell, size) ? cell : CMetricImage(), glyph.grid, glyph.scripts, glyph.face };
}

CLabelledCell CSampleSource::MakeNonCharacter(CRandom& random) const
{
    const CGlyph& first = typeCase_.DrawGlyph(random);
    CImpression impression(set_.print, random);
    if (first.IsJoined())
        return { impression.CutFromWord(first, ChooseMishaps(first.grid, random)), NoGrid, first.scripts, first.face };
    const CInterval firstInk = impression.Set(first);
    CInterval cuts{ -NoCut, NoCut };

    if (random.Chance(HalfLetterShare) && GetWidth(first) >= NarrowestToHalve) {
        const float cut = At(firstInk, random.Uniform(WrongCut));
        (random.Chance(0.5F) ? cuts.low : cuts.high) = cut;
        // With the cuts as the core too, no ink between them is dropped as a neighbour's. For ink
        // from 0 to 0.8 and a share of 0.3, the cut falls at 0.24 and either side of it may be
        // kept.
        return { impression.Cut(cuts, cuts), NoGrid, first.scripts, first.face };
    }

    const CGlyph& second = typeCase_.DrawNeighbour(first, random);
    // A pair that forms a ligature could be a character after all, so it is given up and MakeCell
    // draws anew.
    if (typeCase_.FormLigature(first, second))
        return {};
    const CInterval secondInk = impression.Set(second, random.Uniform(ClumpGap));
    if (random.Chance(WronglyCutClumpSideShare) && GetWidth(first) >= NarrowestToHalve)
        cuts.low = At(firstInk, random.Uniform(WrongCut));
    if (random.Chance(WronglyCutClumpSideShare) && GetWidth(second) >= NarrowestToHalve)
        cuts.high = At(secondInk, random.Uniform(WrongCut));
    return { impression.Cut(cuts, cuts), NoGrid, first.scripts & second.scripts, first.face };
}

} // namespace Kestrel
