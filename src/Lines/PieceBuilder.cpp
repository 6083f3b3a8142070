/*
 * Cuts a line into pieces in one walk from left to right, and then judges the pieces at its ends
 * by where their ink lies. DivideIntoPieces asks the cutter for the next space and cuts at
 * whichever comes first: that space, a leader or a forced break. The cutter's bound and gap index
 * pass from each cut to the next, so cuts must go rightwards; one that lies behind the bound does
 * nothing. Finish comes last and hands the pieces over. TrimNoisePieces works on the finished
 * pieces and needs their bounds to find the ink between two gaps.
 */
#include "Lines/PieceBuilder.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Line.h"

#include <cmath>

namespace Kestrel {

namespace {

// A long dash or an ellipsis that fills two cells in the middle of a CJK line.
bool IsCjkLeader(const CLeaderRecord& leader, const CLineParams& line)
{
    // At an x-height of 20 the mark must be 33 to 59 pixels wide and less than 5 high, with its
    // top 6 to 14 pixels above the base line.
    const int h = line.xHeight;
    const int elevation = line.baseLine - leader.rect.top;
    return CurrentParams().languages.cjk && leader.rect.Width() > 8 * h / 5 && leader.rect.Width() < 3 * h
           && leader.rect.Height() < h / 4 && elevation > h / 4 && elevation < 3 * h / 4;
}

GridId GetLeaderGrapheme(const CLeaderRecord& leader, const CLineParams& line)
{
    const bool isVertical = line.flags.Has(LineFlag::VerticalCjk);
    switch (leader.kind) {
    case LeaderKind::Dashes:
        if (IsCjkLeader(leader, line))
            return isVertical ? "j_double_--1"_grid : "j_double_--"_grid;
        return "-"_grid;
    case LeaderKind::Dots:
        if (leader.count >= 5 && leader.count <= 7 && IsCjkLeader(leader, line))
            return isVertical ? "j_double_ellipsis1"_grid : "j_double_ellipsis"_grid;
        return "."_grid;
    case LeaderKind::Underscores:
        return "_"_grid;
    // A high rule gets no grapheme, yet its piece is still trivial. AreJoined relies on that pair
    // to part it from the piece before.
    case LeaderKind::HighRule:
        return NoGrid;
    case LeaderKind::Candidate:
        break;
    }
    VSK_FAIL();
}

bool HasLayerText(const CLine& line, int left, int right)
{
    return line.Layer() && line.Layer()->HasTextBetween(line, left, right);
}

// Whether the columns hold only specks that lie far from the text of the page's line.
bool IsDetachedDirt(const CLine& line, int left, int right)
{
    CTopLevelLineImage* const source = line.TopLevelImage().get();
    if (!source)
        return false;
    // Columns of the line are first freed of its horizontal scale and offset, then moved to the
    // source's scale by a power of two. An upscaled source and a scale shift of 0 give a shift of
    // 1, so x doubles.
    const int shift = (source->IsUpscaled() ? 1 : 0) - line.Params().scaleShift;
    const auto toSource = [&](int column) {
        const int x = line.Params().left + (Vsk::rational(column) / line.Params().horizontalScale).Round();
        return (shift >= 0 ? x * (1 << shift) : x / (1 << -shift)) - source->LineInfo().origin.x;
    };
    return source->IsDetachedSmallObjectGroup(toSource(left + 1), toSource(right - 1));
}

// Walks a line from left to right and cuts a piece off it at every step.
class CPieceCutter {
public:
    explicit CPieceCutter(const CLine& line) : line_(line), gaps_(line.Gaps()), bound_(line.GetEdgeBound())
    {
        if (gaps_.size() > 1)
            bound_.SetRange(gaps_.front().start, gaps_.front().end);
    }

    // None at the end of the line.
    std::optional<int> FindNextSpace() const
    {
        // The search starts behind the last cut, so spaces that a leader's piece has swallowed are
        // passed over, and a space not yet reached is found again on the next call.
        const auto space = std::ranges::find(gaps_.begin() + gap_ + 1, gaps_.end(), GapKind::Space, &CGap::kind);
        return space != gaps_.end() ? std::optional<int>(space - gaps_.begin()) : std::nullopt;
    }

    // Both take what else is to be said about the piece.
    void CutAtGap(int index, CLinePiece piece = {})
    {
        if (index > gap_) {
            piece.lastGap = index;
            piece.endBound = bound_;
            piece.endBound.SetRange(gaps_[index].start, gaps_[index].end);
            Add(std::move(piece), index);
        }
    }

    // Cuts at the whole gap if the column falls into one, otherwise through the ink. With gaps 3
    // at 40 to 44 and 4 at 70 to 75, column 42 cuts at gap 3. Column 55 ends the piece at the
    // column but gives it gap 4 as its last, while the next piece starts from gap 3. The two index
    // ranges then overlap, which tells AreJoined that no gap lies between them.
    void CutAtColumn(int x, CLinePiece piece = {})
    {
        if (x <= std::max(bound_.Left(), bound_.Right()))
            return;
        int index = gap_;
        while (index + 1 < std::ssize(gaps_) && std::min(gaps_[index + 1].start, gaps_[index + 1].end) <= x)
            ++index;
        if (x <= std::max(gaps_[index].start, gaps_[index].end) || index + 1 == std::ssize(gaps_)) {
            CutAtGap(index, std::move(piece));
            return;
        }
        piece.lastGap = index + 1;
        piece.endBound = bound_;
        piece.endBound.AdvanceTo(x);
        Add(std::move(piece), index);
    }

    std::vector<CLinePiece> Finish()
    {
        for (size_t index = 0; index + 1 < pieces_.size(); ++index) {
            pieces_[index].joinsNext = AreJoined(pieces_[index], pieces_[index + 1]);
            pieces_[index].widestRun = MeasureWidestRun(pieces_[index]);
        }
        if (!pieces_.empty())
            pieces_.back().joinsNext = line_.Params().flags.Has(LineFlag::JoinsNext);
        return std::move(pieces_);
    }

private:
    // The walk moves on even when the piece is dropped for having no width or being detached dirt.
    // Pieces that are neighbours in the list may therefore have several gaps between them. Text in
    // the layer keeps a piece whatever its ink looks like.
    void Add(CLinePiece piece, int nextGap)
    {
        piece.firstGap = std::exchange(gap_, nextGap);
        piece.startBound = std::exchange(bound_, piece.endBound);
        piece.left = piece.startBound.Right();
        piece.right = piece.endBound.Left();
        piece.widestRun = piece.Width();
        if (piece.Width() > 0
            && (HasLayerText(line_, piece.left, piece.right) || !IsDetachedDirt(line_, piece.left, piece.right)))
            pieces_.push_back(std::move(piece));
    }

    // Looks at all gaps from the end of one piece to the start of the next, since dropped pieces
    // may have lain there. One real space parts them; a gap of no width does not count, even if
    // its kind is a space.
    bool AreJoined(const CLinePiece& piece, const CLinePiece& next) const
    {
        for (int index = piece.lastGap; index <= next.firstGap; ++index) {
            const bool isSpace = gaps_[index].kind == GapKind::Space
                                 || line_.GapFinder().GetGapWidth(index) >= line_.SpaceThresholds().upper;
            if (gaps_[index].Width() >= 1 && isSpace)
                return false;
        }
        return !next.isTrivial || next.grapheme != NoGrid;
    }

    // Narrow gaps do not end a run. In a piece from 10 to 70 with a wider gap at 30 to 34 and a
    // narrow one at 50 to 51, the runs are 20 and 36, and the result is 36.
    int MeasureWidestRun(const CLinePiece& piece) const
    {
        int widest = 1;
        int start = piece.left;
        for (int index = piece.firstGap + 1; index < piece.lastGap; ++index) {
            if (gaps_[index].kind != GapKind::Narrow) {
                widest = std::max(widest, gaps_[index].start - start);
                start = gaps_[index].end;
            }
        }
        return std::max(widest, piece.right - start);
    }

    const CLine& line_;
    const std::vector<CGap>& gaps_;
    CRLEBound bound_;
    int gap_ = 0; // at or before the bound
    std::vector<CLinePiece> pieces_;
};

// A leader whose grapheme the alphabet lacks is still cut off, but as an ordinary piece that is
// not trivial and has no grapheme.
CLinePiece DescribeLeader(const CLeaderRecord& leader, const CLineParams& line)
{
    const GridId grapheme = GetLeaderGrapheme(leader, line);
    if (grapheme != NoGrid && !CurrentParams().alphabet.Has(grapheme))
        return {};

    return { .repeatCount = leader.count, .isTrivial = true, .grapheme = grapheme };
}

enum class NoiseTest {
    Strict,      // next to the text: all ink counts
    Normal,      // ink counts if it lies where letters do
    IgnoreSmall, // far from the text: besides, it must be half as high as a letter
};

// Judges the ink between two bounds by the rows in which they differ; no such rows means no ink.
// Anything wider than the x-height passes before its height is looked at. With an x-height of 20
// and the base line at 100, other ink fails if it starts below 106 or ends above 74. What remains
// must reach into rows 80 to 100 or be at least 13 high.
bool CouldBeText(const CRLEBound& start, const CRLEBound& end, const CLineParams& line, NoiseTest test)
{
    const int h = line.xHeight;
    const auto [top, bottom] = start.GetDifferingRows(end);
    if (top == bottom)
        return false;
    if (test == NoiseTest::Strict || end.Left() - start.Right() > h)
        return true;
    if ((test == NoiseTest::IgnoreSmall && bottom - top <= h / 2) || top > line.baseLine + h / 3
        || bottom < line.baseLine - 4 * h / 3)
        return false;
    return (bottom >= line.baseLine - h && top <= line.baseLine) || bottom - top >= 2 * h / 3;
}

// The first piece must be the left one. Layer text settles the matter before the dirt test may,
// and after that a single stretch between two gaps that could be text saves the whole run.
bool IsNoiseRun(const CLine& line, const CLinePiece& first, const CLinePiece& last, NoiseTest test)
{
    if (HasLayerText(line, first.left, last.right))
        return false;
    if (IsDetachedDirt(line, first.left, last.right))
        return true;
    // A CJK mark may be small and stand anywhere in its square.
    if (line.IsCjkLine())
        test = NoiseTest::Strict;
    CRLEBound start = first.startBound;
    for (int index = first.firstGap + 1; index < last.lastGap; ++index) {
        CRLEBound end = start;
        end.SetRange(line.Gaps()[index].start, line.Gaps()[index].end);
        if (CouldBeText(start, end, line.Params(), test))
            return false;
        start = std::move(end);
    }
    // The last stretch ends at the piece's own bound instead of a gap, because the piece may have
    // been cut through ink.
    return !CouldBeText(start, last.endBound, line.Params(), test);
}

// The arm of ト and the ー after it line up as the dashes of a leader do.
bool IsPartOfCjkCharacter(const CLeaderRecord& leader, const CLine& line)
{
    // A real leader starts in a gap. If no gap holds its left end, the stroke is attached to what
    // stands before it.
    const auto isAtStart = [&](const CGap& gap) {
        return gap.start <= leader.rect.left && leader.rect.left <= gap.end;
    };
    return line.IsCjkLine() && leader.rect.Width() <= 5 * line.XHeight() / 2
           && std::ranges::none_of(line.Gaps(), isAtStart);
}

// The number of pieces that are noise at the end that the range starts from; it has at least two.
template <class Iterator>
int CountNoisePieces(const CLine& line, Iterator outer, Iterator stop)
{
    const int nearDistance = line.XHeight();
    const int farDistance = 5 * line.XHeight() / 2;
    // The iterators run inwards from either end, so the neighbour may lie on either side. For
    // pieces that lie apart one difference is negative, and the larger is the distance.
    const auto distanceInwards = [](Iterator piece) {
        return std::max(piece[0].left - piece[1].right, piece[1].left - piece[0].right);
    };
    const auto isNoise = [&](Iterator inner, NoiseTest test) {
        const auto [first, last] = std::minmax(outer, inner, [](Iterator a, Iterator b) { return a->left < b->left; });
        return IsNoiseRun(line, *first, *last, test);
    };

    const int distance = distanceInwards(outer);
    const bool isFarAndSmall = distance > farDistance && outer->Width() < farDistance;
    const NoiseTest closeTest = distance < nearDistance ? NoiseTest::Strict : NoiseTest::Normal;
    if (isNoise(outer, isFarAndSmall ? NoiseTest::IgnoreSmall : closeTest))
        return 1;
    // The outer piece alone looked like text, so it is tried together with its close and narrow
    // neighbours. The run may take in the whole range, and then no piece is left.
    Iterator inner = outer;
    while (inner + 1 != stop && distanceInwards(inner) < nearDistance && inner[1].Width() < farDistance)
        ++inner;
    const bool isAlone = inner + 1 == stop || distanceInwards(inner) > farDistance;
    const bool isNoisyRun = inner != outer && isNoise(inner, isAlone ? NoiseTest::IgnoreSmall : NoiseTest::Normal);
    return isNoisyRun ? static_cast<int>(inner - outer) + 1 : 0;
}

} // namespace

std::vector<CLinePiece> DivideIntoPieces(const CLine& line, std::span<const CLeaderRecord> leaders,
                                         std::span<const int> forcedBreaks)
{
    const auto [upper, lower] = line.SpaceThresholds();
    // The geometric mean lies between the two thresholds: 16 and 9 give 12, which beats the 8 that
    // an x-height of 20 gives. It is left out when the lower threshold is not positive.
    const int narrowSpace = std::max(2 * line.XHeight() / 5, lower > 0 ? int(std::sqrt(double(upper) * lower)) : 0);
    CPieceCutter cutter(line);
    while (const std::optional<int> spaceIndex = cutter.FindNextSpace()) {
        const CGap& space = line.Gaps()[*spaceIndex];
        const int leaderStart = leaders.empty() ? INT_MAX : leaders.front().rect.left;
        const int forcedBreak = forcedBreaks.empty() ? INT_MAX : forcedBreaks.front();
        const CLinePiece plain{ .endsAtNarrowSpace = !forcedBreaks.empty() && space.Width() <= narrowSpace };
        // Only the front leader and the front break are compared, so both lists must be sorted.
        // Each other branch uses up one of them, which brings the loop back to the same space
        // until nothing lies before it.
        if (std::min(leaderStart, forcedBreak) >= space.start) {
            cutter.CutAtGap(*spaceIndex, plain);
        } else if (leaderStart < forcedBreak && IsPartOfCjkCharacter(leaders.front(), line)) {
            leaders = leaders.subspan(1);
        } else if (leaderStart < forcedBreak) {
            // The text before the leader must go first, or it would become part of the leader's
            // piece.
            cutter.CutAtColumn(leaderStart);
            cutter.CutAtColumn(leaders.front().rect.right, DescribeLeader(leaders.front(), line.Params()));
            leaders = leaders.subspan(1);
        } else {
            cutter.CutAtColumn(forcedBreak, plain);
            forcedBreaks = forcedBreaks.subspan(1);
        }
    }
    return cutter.Finish();
}

std::vector<CLinePiece> TakeAsOnePiece(const CLine& line)
{
    CPieceCutter cutter(line);
    // A line with one gap or none has nothing behind the starting gap, so no cut is made and the
    // result is empty.
    cutter.CutAtGap(static_cast<int>(line.Gaps().size()) - 1);
    return cutter.Finish();
}

void TrimNoisePieces(const CLine& line, std::vector<CLinePiece>& pieces)
{
    auto first = pieces.begin();
    auto end = pieces.end();
    // Each round drops what was found and looks again at the new end until nothing more is noise.
    // The count starts at 1 only to enter the loop. Two pieces must remain, because the distance
    // is measured to a neighbour.
    for (int count = 1; end - first > 1 && count > 0; end -= count)
        count = CountNoisePieces(line, std::reverse_iterator(end), std::reverse_iterator(first));
    for (int count = 1; end - first > 1 && count > 0; first += count)
        count = CountNoisePieces(line, first, end);
    pieces = { std::make_move_iterator(first), std::make_move_iterator(end) };
}

void MergePieces(std::vector<CLinePiece>& pieces)
{
    if (pieces.empty())
        return;
    // The pieces must be in order: the start comes from the first, the end from the last.
    CLinePiece whole = pieces.front();
    whole.right = pieces.back().right;
    whole.lastGap = pieces.back().lastGap;
    whole.endBound = pieces.back().endBound;
    whole.joinsNext = false;
    for (const CLinePiece& piece : pieces) {
        // The merged piece stays trivial only if all its parts are trivial and share one grapheme.
        whole.isTrivial &= piece.isTrivial && piece.grapheme == whole.grapheme;
        whole.widestRun = std::max(whole.widestRun, piece.widestRun);
    }
    pieces = { std::move(whole) };
}

} // namespace Kestrel
