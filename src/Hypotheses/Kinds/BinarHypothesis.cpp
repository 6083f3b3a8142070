/*
 * Chooses another binarization level for a piece and builds a line from the image at that level.
 * The ShouldTry functions and HasGrayContrast decide beforehand whether a level is worth a
 * reading, from the ink of the piece or from the graphemes read so far. They also establish that
 * the line has a top-level image, which CreatePieceLine dereferences without a test. Lines made
 * here are marked Derived, and ShouldTryBinarization refuses such lines.
 */
#include "Hypotheses/Kinds/BinarHypothesis.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Kinds/RebinarizedPiece.h"
#include "Images/Scaling.h"
#include "Lines/Kinds/MultiFragmentLine.h"

namespace Kestrel {

namespace {

// One step lighter than a darker line, or darker than a lighter one, is the main level again.
int GetEffectiveLevel(const CLine& line, BinarizationLevel level)
{
    const int own = line.Params().binarizationLevel;
    return own == MainLevel || own == level ? level : MainLevel;
}

// Runs that continue a run of the row above count against those that do not.
int CountStrokeEnds(const CRLERow& upper, const CRLERow& lower)
{
    int count = 0;
    auto above = upper.begin();
    auto below = lower.begin();
    while (above != upper.end() && below != lower.end()) {
        count += above->start < below->end && above->end > below->start ? -1 : 1;
        // The run that ends first can touch nothing further in the other row, while the longer one
        // still may.
        above->end <= below->end ? ++above : ++below;
    }
    return count + static_cast<int>((upper.end() - above) + (lower.end() - below));
}

int CountStrokeEnds(const CRLEImage& image)
{
    if (image.Height() == 1)
        return 0;
    int count = 0;
    CRLERow previous;
    // The empty row before the first makes the top runs count as starts, and the last row is added
    // below as ends. A bar gives 1 + 1 = 2 and a ring 1 - 1 - 1 + 1 = 0, so half the sum is the
    // number of connected parts less the holes.
    for (const CRLERow& row : image.Rows())
        count += CountStrokeEnds(std::exchange(previous, row), row);
    return count + static_cast<int>(previous.size());
}

struct CCellRuns {
    int total = 0;
    int longest = 0;
};

CCellRuns MeasureRunsOf(const CGridSet& graphemes, std::span<const GridId> cells)
{
    CCellRuns runs;
    int length = 0;
    for (const GridId grid : cells) {
        length = graphemes.Has(grid) ? length + 1 : 0;
        // Adds 1 for each cell in the set, not for each run: stick, stick, other, stick gives a
        // total of 3 and a longest run of 2.
        runs = { runs.total + std::min(length, 1), std::max(runs.longest, length) };
    }
    return runs;
}

} // namespace

CBinarHypothesis::CBinarHypothesis(const CHypothesisInput& input, RecognizerFlags flags, BinarizationLevel level)
    : CComplexHypothesis(input, flags), level_(level)
{
    // Kind reports every level but ThinLevel as darker, so the main level would pass for a darker
    // one.
    VSK_ASSERT(level != MainLevel);
}

HypothesisKind CBinarHypothesis::Kind() const
{
    return level_ == ThinLevel ? HypothesisKind::LighterBinarization : HypothesisKind::DarkerBinarization;
}

Vsk::CPtr<CLine> CBinarHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const CRebinarizedPiece other(piece, *piece.line->TopLevelImage(), GetEffectiveLevel(*piece.line, level_));
    if (other.Image().IsNull())
        return nullptr;
    // The new image knows nothing of what other hypotheses did to the strokes.
    CLineParams params = other.Params();
    params.baseLine += std::exchange(params.strokeOffset, 0);
    params.flags.Set(LineFlag::Derived);
    return Initialized(ConstructLine(other.Image(), params, piece));
}

Vsk::CPtr<CLine> CBinarHypothesis::ConstructLine(const CRLEImage& image, const CLineParams& params,
                                                 const CFragmentImageInfo& piece) const
{
    return Vsk::MakeObject<CMultiFragmentLine>(image, params, piece);
}

bool LooksFaint(const CRLEImage& image, int xHeight)
{
    const std::int64_t ink = image.GetTotalBlackPixelCount();
    const std::int64_t area = std::int64_t{ image.Width() } * xHeight;
    // Clear cases are settled by ink alone. With width 100 and x-height 20 the area is 2000: more
    // than 1000 black pixels is not faint, 285 or fewer is.
    if (2 * ink > area || 7 * ink < area)
        return 7 * ink < area;
    // In between, the parts less the holes must exceed 2.5 times the mean number of runs per row:
    // with height 20 and 80 runs, more than 10.
    return std::int64_t{ 2 } * image.Height() * std::abs(CountStrokeEnds(image) / 2) > 5 * image.GetRunCount();
}

bool LooksBroken(std::span<const GridId> cells)
{
    const int count = static_cast<int>(cells.size());
    const CCellRuns sticks = MeasureRunsOf(StickLikeGrids(), cells);
    const CCellRuns narrow = MeasureRunsOf(NarrowOrBracketGrids(), cells);
    // Of 9 cells, 5 sticks in all, 4 sticks in a row or 5 narrow signs in a row are enough. Fewer
    // than 3 cells prove nothing.
    return count >= 3
           && (sticks.total > count / 2 || sticks.longest > std::min(count / 3, 3) || narrow.longest > count / 2);
}

bool ShouldTryBinarization(const CFragmentImageInfo& piece, BinarizationLevel level)
{
    const CLine& line = *piece.line;
    // The last test accepts bold for a faint piece and thin for any other, so a piece never gets
    // both levels from here.
    return line.TopLevelImage() && !line.Params().flags.Has(LineFlag::Derived)
           && !line.TopLevelImage()->IsSameLevel(GetEffectiveLevel(line, level), line.Params().binarizationLevel)
           && level == (LooksFaint(piece.image, line.XHeight()) ? BoldLevel : ThinLevel);
}

bool ShouldTrySecondPassLevel(const CFragmentImageInfo& piece, const CFragmentHypothesis& reading)
{
    if (!piece.line->TopLevelImage())
        return false;
    CGridArray cells;
    const CImageRecognizer* previous = nullptr;
    for (const CContextFragment* word : reading.CollectWords()) {
        // Neighbouring letters that share a cell contribute its grapheme once; otherwise one cell
        // could pass for a run of sticks.
        for (const CContextVariant::CLetter& letter : word->Best().letters)
            if (std::exchange(previous, letter.cell) != letter.cell)
                cells.push_back(letter.cell->TopGrapheme());
    }
    return LooksBroken(cells) || LooksFaint(piece.image, piece.line->XHeight());
}

bool HasGrayContrast(const CFragmentImageInfo& piece)
{
    constexpr int MinThresholdSpread = 58;
    const CTopLevelLineImage* const source = piece.line->TopLevelImage().get();
    if (!source || piece.line->Params().binarizationLevel != MainLevel || source->IsSameLevel(MainLevel, BoldLevel))
        return false;
    // The columns are handed to the top-level image, so the rectangle must first be brought from
    // the scale of the line to that of the source.
    const CRect rect = ScaleByShift(GetPieceRectInSource(piece), -GetSourceScaleShift(*piece.line));
    return source->GetColumnContrast(rect.left, rect.right) > MinThresholdSpread;
}

} // namespace Kestrel
