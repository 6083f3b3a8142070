/*
 * Finds the next cut of a line of evenly spaced digits. The window is set from the pitch, or from
 * the smallest and largest cell where no pitch is known. Gaps supply one candidate, and a column
 * in ink is tried while the cut has no arc yet. If nothing else serves, the fallback arc goes one
 * effective pitch on.
 */
#include "Lines/Splitters/IndexSplitter.h"

namespace Kestrel {

// The line must be a CIndexLine; the cast to a reference throws otherwise.
CIndexSplitter::CIndexSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : CRasterImageSplitter(std::move(cut), baseRow, fragment), line_(dynamic_cast<const CIndexLine&>(Line()))
{
}

std::unique_ptr<CRasterImageSplitter> CIndexSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CIndexSplitter>(std::move(cut), BaseLine().row, Fragment());
}

void CIndexSplitter::Prepare()
{
    CRasterImageSplitter::Prepare();
    const std::optional<int> pitch = line_.Pitch();
    // A pitch of 30 puts the window from 24 to 40 columns after the cut. The loop below lowers the
    // start to the first white gap if that comes sooner.
    int nearest = Cut().Right() + (pitch ? 4 * *pitch / 5 : line_.MinCell());
    for (const CGap& gap : GapsAhead())
        nearest = gap.Width() > 0 ? std::min(nearest, gap.start) : nearest;
    windows.RaiseHardLow(nearest);
    windows.LowerHardHigh(Cut().Right() + (pitch ? 4 * *pitch / 3 : line_.MaxCell()));
}

void CIndexSplitter::ProposeGapCuts()
{
    // The first allowed gap that is not Narrow wins and is not replaced. A Narrow one gives way to
    // a wider gap further on.
    const CGap* best = nullptr;
    for (const CGap& gap : GapsAhead())
        if (windows.AllowsCleanCut(gap.start)
            && (!best || (best->kind == GapKind::Narrow && gap.Width() > best->Width())))
            best = &gap;
    if (best)
        ProposeCut(CutAtGap(static_cast<int>(best - Line().Gaps().data())));
}

void CIndexSplitter::ProposeFinderCuts()
{
    const int onePitchOn = std::min(Fragment().EndBound().Left(), Cut().Right() + line_.EffectivePitch());
    const std::optional<int> even = DivideEvenly();
    const int x = even && windows.AllowsInkCut(*even) ? *even : onePitchOn;
    if (ArcCount() == 0 && windows.AllowsInkCut(x))
        ProposeCut(CutAtColumn(x));
}

// The next cut, if the stretch of ink that this one lies in is several digits long.
std::optional<int> CIndexSplitter::DivideEvenly() const
{
    // Walks back to the cut where the ink began, so that the whole stretch is measured and not
    // just what is left of it.
    const CImageSplitter* start = this;
    while (start && start->CrossesInk())
        start = start->PreviousCut();
    const std::span<const CGap> gaps = GapsAhead();
    const auto end = std::ranges::find_if(gaps, [&](const CGap& gap) {
        return gap.start >= windows.softLow && (&gap == &gaps.back() || !line_.IsCrack(gap));
    });
    if (!start || end == gaps.end())
        return std::nullopt;
    const int pitch = line_.EffectivePitch();
    const int length = end->start - start->Cut().Right();
    // With a pitch of 30, a stretch of 120 gives 130 / 40, rounded to 3 digits. Each would be 40
    // wide, above the minimum of 24, so the next cut lies 40 columns on.
    const int digits = Vsk::RoundDivide(length + pitch / 3, std::max(1, pitch + pitch / 3));
    if (digits < 2 || length / digits < 4 * pitch / 5)
        return std::nullopt;
    return Cut().Right() + Vsk::CeilDivide(length, digits);
}

CGLDArc* CIndexSplitter::CreateFallbackArc()
{
    return CreateFallbackArcTo(Cut().Right() + std::max(1, line_.EffectivePitch()));
}

} // namespace Kestrel
