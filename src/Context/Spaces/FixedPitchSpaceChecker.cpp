/*
 * Tests whether the letters of a line lie on a regular grid of cells and, where they do, joins
 * words that have too little white between them for an empty cell. The pitch is first measured
 * inside words. A grid is then sought near the pitch the caller passes in and, failing that, near
 * the measured one. The checker walks the gaps between words in order, while the first and last
 * gap of the list serve only as neighbours. A join can raise the width that later gaps are
 * compared with, so the order of the walk matters.
 */
#include "Context/Spaces/FixedPitchSpaceChecker.h"

#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Pitch/GridPeriodFinder.h"

#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

using Vsk::rational;

struct CLetterPitch {
    rational mean;
    rational spread;
};

// From the distances between the middles of the letters within words. None unless they are nearly equal.
std::optional<CLetterPitch> MeasureLetterPitch(std::span<const CSpaceGap> gaps, int xHeight)
{
    int count = 0;
    int sum = 0;
    double squares = 0;
    // The distance needs a gap on either side, so the first and last are left out. Adding one to
    // the index, instead of taking one from the size, keeps an empty list from wrapping round.
    for (size_t index = 1; index + 1 < gaps.size(); ++index) {
        const CSpaceGap& gap = gaps[index];
        if (gap.IsInsideWord() && gap.Width() <= xHeight && !gap.left.Letter().IsLigature()
            && !gap.right.Letter().IsLigature()) {
            // Twice the distance between two middles is the span of both letters plus the gap. If
            // the left letter runs from 100 to 120 and the right one from 130 to 150, (50 + 10) /
            // 2 gives 30, the distance from 110 to 140.
            const int distance = (gaps[index + 1].start - gaps[index - 1].end + gap.Width()) / 2;
            ++count;
            sum += distance;
            squares += double(distance) * distance;
        }
    }
    if (count == 0)
        return std::nullopt;
    const rational mean(sum, count);
    // Rounding can push the variance of equal distances slightly below zero, which would have no
    // real root.
    const double deviation = std::sqrt(std::max(0.0, squares / count - mean.ToDouble() * mean.ToDouble()));
    // At least a hundredth of the mean, so that equal distances still leave a range to search.
    // With a mean of 30, a deviation that rounds to 2 is accepted and one that rounds to 3 is not.
    const rational spread = std::max(mean / 100, rational(std::lround(deviation)));
    return 10 * spread < mean ? std::optional(CLetterPitch{ mean, spread }) : std::nullopt;
}

std::vector<CGridGap> BuildGapIntervals(std::span<const CSpaceGap> gaps, int xHeight)
{
    std::vector<CGridGap> intervals;
    for (const CSpaceGap& gap : gaps) {
        // Letters may overlap, and then the gap starts to the right of its end.
        const auto [left, right] = std::minmax(gap.start, gap.end);
        // An interval that begins before the last one ends is dropped, which keeps the list
        // ordered and free of overlaps. The flag marks gaps between words that are wider than the
        // x-height.
        if (gap.IsInner() && (intervals.empty() || left >= intervals.back().right))
            intervals.push_back({ left, right, !gap.IsInsideWord() && gap.Width() > xHeight });
    }
    return intervals;
}

std::optional<CCharacterGrid> FindGrid(std::span<const CSpaceGap> gaps, int xHeight, rational priorPitch)
{
    const std::optional<CLetterPitch> letters = MeasureLetterPitch(gaps, xHeight);
    if (!letters)
        return std::nullopt;
    const std::vector<CGridGap> intervals = BuildGapIntervals(gaps, xHeight);
    const auto searchAround = [&](rational pitch, rational reach) {
        return FindCharacterGrid(intervals, { .minPitch = pitch - reach,
                                              .maxPitch = pitch + reach,
                                              .pitchStep = { xHeight, 200 },
                                              .gapMargin = Vsk::RoundDivide(xHeight, 30),
                                              .minScore = 850 });
    };
    // The earlier pitch must agree with the letters measured here, and is then searched more
    // closely. With a mean of 30 and a spread of 1, 30.5 is tried and 32 is not. The -1 of a line
    // without a grid is always too far off.
    if (abs(priorPitch - letters->mean) <= letters->spread) {
        if (std::optional<CCharacterGrid> grid = searchAround(priorPitch, priorPitch / 100))
            return grid;
    }
    return searchAround(letters->mean, letters->spread);
}

// Both sides are complete without the other.
bool PartsKnownWords(const CSpaceGap& gap)
{
    const CContextVariant& left = gap.left.Reading();
    const CContextVariant& right = gap.right.Reading();
    // One side may be of a format model if the other is a regular word, but two format models are
    // not enough.
    return gap.left.IsInWord() && gap.right.IsInWord()
           && (left.IsRegularWord() ? right.IsRegularWord() || right.model->IsFormatModel()
                                    : right.IsRegularWord() && left.model->IsFormatModel());
}

// Keeps a reference to the grid, which must outlive it. The index of a checked gap needs a
// neighbour on both sides.
class CFixedPitchSpaceChecker {
public:
    CFixedPitchSpaceChecker(std::span<CSpaceGap> gaps, int xHeight, const CCharacterGrid& grid)
        : gaps_(gaps), xHeight_(xHeight), grid_(grid), pitch_(grid.pitch.Round())
    {
    }

    // False when the gap speaks against the pitch.
    bool CheckWordGap(size_t index)
    {
        CSpaceGap& gap = gaps_[index];
        const CContextFragment& word = *gap.left.word;
        const int width = (gap.Width() + xHeight_ * word.WordGraph().LineSlant()).Round();
        const bool isLeftNarrow = NarrowOrBracketGrids().Has(gap.left.Letter().grapheme);
        const bool isRightNarrow = NarrowOrBracketGrids().Has(gap.right.Letter().grapheme);
        // Two narrow signs may have up to a whole cell of white between them and still be
        // neighbours. At a pitch of 30 the limit is 30 for them and 24 for others.
        const int widestJoint = isLeftNarrow && isRightNarrow ? pitch_ : Vsk::RoundDivide(4 * pitch_, 5);
        // Such a gap stays undecided, but it does not count against the pitch.
        if (width < 0 || width > widestJoint || gap.left.Cell().dropCapital || HoldsEmptyCell(index))
            return true;
        // IsLetterOffGrid looks at the letter after a gap, so the left letter is asked for through
        // the gap before it.
        const bool isOffGrid =
            (isLeftNarrow && IsLetterOffGrid(index - 1)) || (isRightNarrow && IsLetterOffGrid(index));
        // Before the first join the limit is INT_MIN, so a sure space between letters that are not
        // narrow is plain at any width that gets here. After a join of width 4 at a pitch of 30,
        // it takes more than 4.
        const bool isPlainSpace =
            word.End().isSureSpace && !isLeftNarrow && !isRightNarrow && width > std::min(pitch_ / 5, widestJoined_);
        if ((width >= widestJoint / 2 && PartsKnownWords(gap)) || isPlainSpace
            || (isOffGrid && !word.LineFlags().HasAny(FixedPitchTextTypes)) || !IsOnGrid(index))
            return false;
        gap.Decide(false);
        widestJoined_ = std::max(widestJoined_, width);
        return true;
    }

private:
    bool HoldsEmptyCell(size_t index) const
    {
        // Widths are capped at the pitch. At a pitch of 30 the middles may be 45 apart: two
        // letters 24 wide with a gap of 21 just fit, while a gap of 22 means an empty cell.
        const int leftWidth = std::min(pitch_, gaps_[index].start - gaps_[index - 1].end);
        const int rightWidth = std::min(pitch_, gaps_[index + 1].start - gaps_[index].end);
        return (leftWidth + rightWidth) / 2 + gaps_[index].Width() > (3 * pitch_ + 1) / 2;
    }

    bool IsOnGrid(size_t index) const
    {
        // Both letters must be bounded by the grid, hence the gap before and the gap after as
        // well. The ends of the line count as fitting.
        return std::ranges::all_of(
            gaps_.subspan(index - 1, 3),
            [&](const CSpaceGap& gap) { return !gap.IsInner() || grid_.Hits(gap.start, gap.end); });
    }

    // Whether the letter after a gap is not in the middle of its cell. Brackets lean towards what they enclose.
    bool IsLetterOffGrid(size_t index) const
    {
        const int left = gaps_[index].end;
        const int right = gaps_[index + 1].start;
        const int middle = (left + right) / 2;
        // At least 1, because the boundary before it is read too.
        const int cell = std::max(1, grid_.FindBoundaryFrom(middle + 1));
        const int cellLeft = grid_.Boundary(cell - 1);
        const int cellRight = grid_.Boundary(cell);
        const char16_t character = gaps_[index].right.Character();
        // In a cell from 0 to 30, a middle at 9 leans left, since 18 is less than 21, and one at
        // 10 does not.
        const bool leansLeft = 2 * (middle - cellLeft) < cellRight - middle && !") ] }"_symbols.Has(character);
        const bool leansRight = 2 * (cellRight - middle) < middle - cellLeft && !"( [ {"_symbols.Has(character);
        // Leaning counts only for a letter no wider than half its cell. Any letter is off the grid
        // when its middle is too far from that of the cell: in a cell of 30, by 8 but not by 7.
        return (right - left <= (cellRight - cellLeft) / 2 && (leansLeft || leansRight))
               || 5 * std::abs(middle - (cellLeft + cellRight) / 2) - 5 > cellRight - cellLeft;
    }

    std::span<CSpaceGap> gaps_;
    int xHeight_;
    const CCharacterGrid& grid_;
    int pitch_;
    int widestJoined_ = INT_MIN;
};

} // namespace

bool CheckFixedPitchSpaces(std::span<CSpaceGap> gaps, int xHeight, rational& linePitch)
{
    const std::optional<CCharacterGrid> grid = FindGrid(gaps, xHeight, linePitch);
    linePitch = grid ? grid->pitch : -1;
    if (!grid)
        return false;
    CFixedPitchSpaceChecker checker(gaps, xHeight, *grid);
    bool agrees = true;
    // A gap that disagrees does not end the loop, so the later ones are still checked and may be
    // joined.
    for (size_t index = 1; index + 1 < gaps.size(); ++index)
        agrees &= gaps[index].IsInsideWord() || checker.CheckWordGap(index);
    return agrees;
}

} // namespace Kestrel
