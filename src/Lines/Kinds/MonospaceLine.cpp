/*
 * Decides whether a line fits a grid of equal cells and marks its empty cells as spaces.
 * FindSpaces has FindPitch get a grid from the subclass, and the pitch and boundaries stored there
 * then drive both the gap kinds and the extra cuts. Lines influence each other through a shared
 * pitch history: a pitch found on a long line becomes the hint for later ones, and failures on
 * text add up until the default search is no longer allowed.
 */
#include "Lines/Kinds/MonospaceLine.h"

#include "Lines/Graph/GraphBounds.h"
#include "Lines/LineFactory.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

constexpr int MaxFailedLines = 3;

CPitchHistory& History()
{
    return Vsk::Current<CLineKinds>().pitchHistory;
}

// Finds the empty cells of a line, looking through the specks in them.
class CEmptyCellFinder {
public:
    explicit CEmptyCellFinder(const CMonospaceLine& line) : line_(line), gaps_(line.Gaps())
    {
        // The walk starts at the left margin and visits the gaps in order, keeping a copy of the
        // cut at each, so that the blank tests can start from any gap.
        CLinePiece start{ .startBound = line.GetEdgeBound() };
        start.startBound.SetRange(gaps_.front().start, gaps_.front().end);
        CLineBoundsIterator cut(line, start);
        for (int gap = 0; gap < std::ssize(gaps_); ++gap) {
            cut.MoveTo(gap);
            cuts_.push_back(cut);
        }
    }

    // Only a speck lies between the gap and the next.
    bool IsJoinedToNext(int gap) const
    {
        return gaps_[gap + 1].start - gaps_[gap].end < line_.XHeight() / 3 && IsBlank(cuts_[gap], cuts_[gap + 1]);
    }

    // Whether the stretch from one gap to another covers a cell without ink. Reaching the right
    // margin or spanning a full pitch is enough; otherwise a cell of the grid must fit. With pitch
    // 30 and x-height 20 the slack is 4, so a stretch from 100 to 126 holds the cell from 98 to
    // 128.
    bool HoldEmptyCell(int firstGap, int lastGap) const
    {
        const int left = gaps_[firstGap].start;
        const int right = gaps_[lastGap].end;
        if (lastGap + 1 == std::ssize(gaps_) || right - left >= line_.Pitch())
            return true;
        const int slack = std::max(2, line_.XHeight() / 5);
        const std::vector<int>& boundaries = line_.Boundaries();
        auto cell = std::ranges::lower_bound(boundaries, left - slack);
        if (right - left <= line_.Pitch() / 2 || cell == boundaries.end())
            return false;
        // The last cell may reach beyond the image.
        const auto getEnd = [&](auto start) {
            return start + 1 == boundaries.end() ? *start + line_.Pitch() : start[1];
        };
        if (getEnd(cell) <= right + slack)
            return true;
        // The boundary found may belong to the next cell. With pitch 30, boundaries 88 and 118 and
        // a gap starting at 100, 118 is more than 15 away, so the cell at 88 is tested. The margin
        // ignores letters that reach over its edges.
        cell -= cell != boundaries.begin() && *cell - left > line_.Pitch() / 2;
        return IsBlankBefore(*cell + line_.CutMargin(), firstGap)
               && IsBlankAfter(lastGap, std::min(getEnd(cell) - line_.CutMargin(), line_.Image().Width()));
    }

private:
    bool IsBlank(const CLineBoundsIterator& start, const CLineBoundsIterator& end) const
    {
        return ComputeGraphBounds(start, end, line_.Params().baseLine, CellCheck::DropNoise).IsEmpty();
    }

    // From a gap that lies left of the column, if there is one.
    CLineBoundsIterator CutAt(int x, int gap) const
    {
        // Both ends are compared because a gap's start may lie right of its end.
        while (gap > 0 && std::max(gaps_[gap].start, gaps_[gap].end) > x)
            --gap;
        CLineBoundsIterator cut = cuts_[gap];
        if (x > cut.Right())
            cut.SeekNext(x);
        return cut;
    }

    bool IsBlankBefore(int x, int gap) const
    {
        return x >= std::min(gaps_[gap].start, gaps_[gap].end) || IsBlank(CutAt(x, gap), cuts_[gap]);
    }
    bool IsBlankAfter(int gap, int x) const
    {
        return x <= std::max(gaps_[gap].start, gaps_[gap].end) || IsBlank(cuts_[gap], CutAt(x, gap));
    }

    const CMonospaceLine& line_;
    const std::vector<CGap>& gaps_;
    std::vector<CLineBoundsIterator> cuts_; // at every gap
};

} // namespace

CMonospaceLine::CMonospaceLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage,
                               TextType type)
    : CRasterLine(std::move(image), params, std::move(topLevelImage))
{
    VSK_ASSERT(params.textType.HasAll({ TextType::FixedPitch, type }));
}

bool CMonospaceLine::IsDefaultSearchAllowed() const
{
    return History().failedLines < MaxFailedLines;
}

bool CMonospaceLine::FindSpaces()
{
    // Markup skips the plausibility test. Other lines that fail it never reach FindPitch, and so
    // leave the shared history alone.
    if (!(params_.textType.Has(TextType::Markup) || MayBeMonospaced()) || !FindPitch())
        return false;
    SetSpaceThresholds({ .upper = pitch_, .lower = pitch_ / 2 }, std::nullopt);
    ClassifyGapsByGrid();
    ComputeMeanSpaceWidth();
    return true;
}

// Any grid fits a line that is mostly white.
bool CMonospaceLine::MayBeMonospaced() const
{
    const int wide = 3 * std::min(XHeight(), GetMaxPitch()) / 5;
    int wideGaps = 0;
    for (int index = 1; index < LastGap(); ++index)
        wideGaps += Gaps()[index].Width() > wide;
    // At least one inner gap is needed, and at most four fifths of them may be wide: of ten, eight
    // pass and nine do not.
    return LastGap() >= 2 && 5 * wideGaps <= 4 * (LastGap() - 1) && XHeight() < 2 * GetMaxPitch();
}

bool CMonospaceLine::LooksLikeText() const
{
    // Ink unbroken over five x-heights counts as a rule, and such a line is no evidence against
    // monospaced text.
    const auto enclosesRule = [&](const CGap& left, const CGap& right) {
        return right.start - left.end >= 5 * XHeight();
    };
    return gapFinder_.GetBlackLength() >= 15 * XHeight()
           && std::ranges::adjacent_find(Gaps(), enclosesRule) == Gaps().end();
}

bool CMonospaceLine::FindPitch()
{
    // The hint goes in as inches, so a pitch remembered from one line also serves another of
    // different resolution.
    const std::optional<CCharacterGrid> grid =
        FindGrid(params_.pitchHint ? *params_.pitchHint / params_.resolution : History().lastPitch);
    if (!grid) {
        History().failedLines += LooksLikeText();
        return false;
    }
    if (gapFinder_.GetBlackLength() > 10 * XHeight())
        History().lastPitch = grid->pitch / params_.resolution;
    pitch_ = grid->pitch.Round();
    // Boundaries come from the grid, not from multiples of the rounded pitch: 25.4 rounded to 25
    // would drift by 4 columns in ten cells.
    for (int index = 0; grid->Boundary(index) <= Image().Width(); ++index)
        boundaries_.push_back(grid->Boundary(index));
    return true;
}

// Of the gaps that only specks divide, the widest stands for an empty cell among them.
void CMonospaceLine::ClassifyGapsByGrid()
{
    // INT_MAX keeps width alone from making an inner gap a space; that is left to the grid.
    ClassifyGaps(INT_MAX, GetNarrowGapLimit(pitch_));
    std::vector<CGap>& gaps = gapFinder_.Gaps();
    const CEmptyCellFinder cells(*this);
    for (int first = 1, last = 1; first < LastGap(); first = ++last) {
        while (last < LastGap() && cells.IsJoinedToNext(last))
            ++last;
        if (cells.HoldEmptyCell(first, last))
            std::ranges::max_element(&gaps[first], &gaps[last] + 1, {}, &CGap::Width)->SetKind(GapKind::Space);
        // Gaps of a joined run are also tried singly, so one run can yield several spaces.
        for (int gap = first; first < last && gap <= last; ++gap)
            if (cells.HoldEmptyCell(gap, gap))
                gaps[gap].SetKind(GapKind::Space);
    }
}

// Each boundary is proposed with a cut on either side, for letters that reach over it. They are
// added before the base call so that it also drops those near gaps.
void CMonospaceLine::RemoveCutsNearGaps()
{
    for (const int boundary : boundaries_) {
        for (const int x : { boundary, boundary - CutMargin(), boundary + CutMargin() })
            if (x >= 0 && x <= Image().Width())
                cutFinder_->AddGridCut(x);
    }
    CRasterLine::RemoveCutsNearGaps();
}

} // namespace Kestrel
