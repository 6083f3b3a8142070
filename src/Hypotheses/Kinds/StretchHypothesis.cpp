/*
 * Finds out whether print is condensed or expanded, and rescales its pieces to the usual width.
 * The two Find functions gather the proportions of the letters in a finished reading and turn them
 * into a factor, or into nothing when the print is near the usual or beyond the range. The
 * hypothesis then divides the width of each piece by its factor and leaves the height alone.
 */
#include "Hypotheses/Kinds/StretchHypothesis.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

#include <cmath>

namespace Kestrel {

namespace {

using Vsk::rational;

// Factors come in steps, so that the words of one heading get the same and the user patterns can learn its letters.
constexpr rational FactorStep{ 3, 100 };

// Signs, graphemes that stand for more than one character, and raised or lowered letters are left
// out, since their width says little about the print.
bool HasTypicalWidth(const CLetter& letter)
{
    const GridId grapheme = letter.grapheme;
    return SolidShapeGrids().Has(grapheme) && !"(c) (R) TM # $ $1 % & &1 + ? ?1 @ = +- Euro"_grids.Has(grapheme)
           && GetGlobalTranslationTable().GetTextLength(grapheme) <= 1 && letter.Position() == ScriptPosition::Normal;
}

// Sums over the letters whose width follows from their height.
struct CProportions {
    explicit CProportions(const CFragmentHypothesis& reading)
    {
        const double letterNorm = GetLanguageWidthNorm(reading.InitialLeftContext().language).ToDouble();
        constexpr int None = INT_MAX;
        // With this value no middle can be large enough to form a pair, so a letter after a gap in
        // the sequence starts afresh. It is not reset between words.
        int lastMiddle = None;
        for (const CContextFragment* word : reading.CollectWords()) {
            for (const CLetter& letter : word->Best().letters) {
                if (!HasTypicalWidth(letter)) {
                    lastMiddle = None;
                    continue;
                }
                const CRect& box = letter.cell->Box();
                // A digit 50 pixels high is expected to be 35 wide; letters take the norm of their
                // language.
                const double expected =
                    box.Height() * ("2 3 4 5 6 7 8 9"_grids.Has(letter.grapheme) ? 0.7 : letterNorm);
                ++letters;
                expectedWidth += expected;
                relativeWidth += box.Width() / expected;
                const int middle = (box.left + box.right) / 2;
                if (middle >= lastMiddle) {
                    ++pairs;
                    pitch += middle - lastMiddle;
                }
                lastMiddle = middle;
            }
        }
    }

    int letters = 0;
    double expectedWidth = 0;
    double relativeWidth = 0;
    int pairs = 0;
    int pitch = 0;
};

// The step nearest to a measure that lies between the mildest and the strongest factor.
std::optional<rational> ToFactor(double measure, rational mildest, rational strongest)
{
    // Narrow factors run downwards, from 4/5 to 1/3, so the mildest may be the larger bound.
    const auto [low, high] = std::minmax(mildest, strongest);
    if (measure <= low.ToDouble() || measure >= high.ToDouble())
        return {};
    // The steps are counted from the mildest factor: a narrow measure of 0.70 is 3 steps down and
    // gives 0.71. Rounding can overshoot the far end, as 0.334 would give 0.32, hence the clamp.
    const long steps = std::lround((measure - mildest.ToDouble()) / FactorStep.ToDouble());
    return std::clamp(mildest + FactorStep * steps, low, high);
}

} // namespace

CStretchHypothesis::CStretchHypothesis(const CHypothesisInput& input, RecognizerFlags flags, rational factor)
    : CComplexHypothesis(input, flags.Without(RecognizerFlag::FullReading) | RecognizerFlag::NormalOnly),
      factor_(factor)
{
}

Vsk::CPtr<CLine> CStretchHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const int width = std::max(1, (piece.image.Width() / factor_).Round());
    CLineParams params = GetPieceParams(piece);
    // Uses the rounded width rather than the factor, so that the scale fits the image exactly: 120
    // columns at a factor of 3/5 become 200.
    params.horizontalScale *= rational(width, piece.image.Width());
    return CreateLineFor(piece, params, piece.image.Scale(width, piece.image.Height()));
}

std::optional<rational> FindNarrowTextFactor(const CFragmentHypothesis& reading,
                                             std::span<const CFragmentImageInfo> pieces)
{
    const CProportions sums(reading);
    // Without letters the measure is 0, which lies outside the range and gives no factor.
    const auto factor = ToFactor(sums.relativeWidth / std::max(sums.letters, 1), { 4, 5 }, { 1, 3 });
    const auto fits = [&](const CFragmentImageInfo& piece) { return piece.image.Width() / *factor < MaxRLEImageSide; };
    // The factor must be tested first, since the check of the widths dereferences it.
    return factor && std::ranges::all_of(pieces, fits) ? factor : std::nullopt;
}

std::optional<rational> FindWideTextFactor(const CFragmentHypothesis& reading)
{
    // The usual distance between two letters, in letter widths.
    constexpr double UsualPitch = 1.3;
    const CProportions sums(reading);
    if (sums.pairs == 0)
        return {};
    // The mean pitch over the mean expected width: 52 against 25 is 2.08, or 1.6 times the usual,
    // and the nearest step is 1.61.
    return ToFactor(sums.pitch * sums.letters / (sums.pairs * sums.expectedWidth * UsualPitch), { 7, 5 }, 2);
}

} // namespace Kestrel
