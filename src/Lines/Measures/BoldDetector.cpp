/*
 * Judges stroke weight from two measures: the density of black in the lower half of the x-height,
 * and the dominant run length of the image. DetectBoldLine decides on density alone, while
 * DetectBoldPiece also weighs the stroke and, for a piece that is not bold, tests whether it is
 * very thin. The limits of that test depend on the history that the caller passes in; nothing is
 * remembered here.
 */
#include "Lines/Measures/BoldDetector.h"

#include "Images/Rle/StrokeThickness.h"
#include "Lines/Graph/FragmentImageInfo.h"

namespace Kestrel {

const Vsk::CCacheSetup<bool> UseSuperThin("Kestrel\\Control", "UseSuperThin", true);

namespace {

using Vsk::rational;

constexpr rational BoldLineDensity(9, 16);
constexpr rational BoldPieceDensity(7, 10);

// Print is thin when any one of these holds.
struct CThinRule {
    rational maxDensity;
    int strokesPerXHeight; // more strokes than this fit in the x-height; so do gaps in the ink's length
    rational minWhitePerInk;
};

CThinRule ChooseThinRule(CThinPrintHistory history)
{
    // Without any history neither condition holds and the middle rule applies. Two losses and no
    // win choose the first rule; four wins against two losses choose the second.
    if (history.losses >= 2 * history.wins + 2)
        return { { 3, 16 }, 10, { 1, 2 } };
    if (history.wins > 3 && 2 * history.wins >= 3 * history.losses)
        return { { 5, 16 }, 6, { 3, 2 } };
    return { { 1, 4 }, 7, { 2, 3 } };
}

// The share of black in the lower half of the letters, between their gaps.
rational MeasureDensity(const CRLEImage& image, int baseLine, int xHeight, int inkLength)
{
    const int top = std::max(baseLine - xHeight / 2, 0);
    const int rows = std::min(image.Height() - top, xHeight / 2);
    if (rows <= 0 || inkLength < 1)
        return 0;
    // A narrow shape is measured against at least half the x-height. At an x-height of 40, a stem
    // of 8 columns and 20 rows has 160 black pixels in 400, a density of 2/5 and not 1.
    return { image.GetBlackPixelCount({ 0, top, image.Width(), top + rows }), std::max(xHeight / 2, inkLength) * rows };
}

std::optional<rational> TrustedLength(const CDominantRunLength& stroke)
{
    return stroke.hasEnoughRuns ? std::optional(stroke.length) : std::nullopt;
}

} // namespace

CStrokeVerdict DetectBoldLine(const CLine& line)
{
    const rational density =
        MeasureDensity(line.Image(), line.Params().baseLine, line.XHeight(), line.GapFinder().GetBlackLength());
    return { .strokeWidth = TrustedLength(EstimateDominantRunLength(line.Image(), line.XHeight())),
             .isBold = density >= BoldLineDensity };
}

CStrokeVerdict DetectBoldPiece(const CFragmentImageInfo& piece, int baseLine, CThinPrintHistory history)
{
    const CLinePiece& columns = piece.Piece();
    const int h = piece.line->XHeight();
    int white = 0;
    int gapCount = 0;
    // The first and last gaps lie outside the piece, so they must not be taken from its width.
    for (int index = columns.firstGap + 1; index < columns.lastGap; ++index) {
        white += piece.line->Gaps()[index].Width();
        ++gapCount;
    }
    const int inkLength = columns.Width() - white;
    const rational density = MeasureDensity(piece.image, baseLine - piece.offset.y, h, inkLength);
    const CDominantRunLength stroke = EstimateDominantRunLength(piece.image, h);

    CStrokeVerdict verdict{ .strokeWidth = TrustedLength(stroke) };
    // Middling density needs support: at an x-height of 40, a density of 3/5 is bold only with
    // strokes over 10 and at least 160 columns of ink.
    verdict.isBold =
        density >= BoldPieceDensity || (density >= BoldLineDensity && stroke.length > h / 4 && inkLength >= 4 * h);
    if (!verdict.isBold && UseSuperThin.Get()) {
        const CThinRule rule = ChooseThinRule(history);
        const bool isSparse =
            inkLength > 4 * h
            && (white > rule.minWhitePerInk * inkLength || rule.strokesPerXHeight * gapCount >= inkLength);
        verdict.isSuperThin = density <= rule.maxDensity || stroke.length * rule.strokesPerXHeight < h || isSparse;
    }
    return verdict;
}

} // namespace Kestrel
