/*
 * Proposes the ends of letters for proportional text and decides which of them are still worth
 * trying. The first class gathers the gaps and ink candidates within reach and proposes them,
 * while the windows and the gap limit may move between proposals. The second class adapts this to
 * a set of rules, passed on to each cut of the same kind: the freedoms decide which restrictions
 * Prepare adds and which cells count as implausible, and the levels of trust decide how strongly a
 * cell that was read narrows the windows. Prepare must run before the proposals, because they
 * depend on its limits.
 */
#include "Lines/Splitters/TextSplitter.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Splitters/MergedLetterTests.h"
#include "Lines/Splitters/ShapeClasses.h"

namespace Kestrel {

namespace {

// In x-heights.
constexpr Vsk::rational WidestLetter(11, 4);
constexpr Vsk::rational WidestArabicLetter(18, 5);

bool IsCachedWhole(const CImageRecognizer& cell)
{
    // The last test excludes slanted ink cuts, whose right side lies left of the left one; there
    // the column of the cut says too little about the end of the letter.
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    return cell.HasReliableCacheVariant() && Shapes::CachedWhole().Has(cell.cacheVariant.grid)
           && !(end.CrossesInk() && end.Width() < 0);
}

bool MayHoldTwoLetters(GridId grapheme)
{
    // A cut in the middle of such a shape may be right, so the callers do not raise the low limit
    // on the strength of its reading.
    return Shapes::ReadWide().Has(grapheme) || StemPairGrids().Has(grapheme);
}

// Marks may be bits of anything, and the tail of a letter such as "Ц" may go on beyond a cut through ink.
bool SaysNothingOfItsEnd(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    return NarrowShapeGrids().Has(top) || (DescenderTailGrids().Has(top) && cell.EndCut().CrossesInk());
}

bool IsWellReadLetter(const CImageRecognizer& cell)
{
    // The quality must be sure in both cases; a reliable cached shape can stand in for the class
    // of the top reading, but not for its quality.
    return cell.TopQuality() >= CellQuality::Sure
           && (Shapes::ReadLetters().Has(cell.TopGrapheme())
               || (cell.HasReliableCacheVariant() && Shapes::CachedLetters().Has(cell.cacheVariant.grid)));
}

// The end of a cell, as the narrowing rules see it.
struct CCellEnd {
    explicit CCellEnd(const CImageRecognizer& cell)
    {
        const CLineBoundsIterator& end = cell.EndCut().Cut();
        x = end.Left();
        leftmostX = std::min(x, end.Right());
        isInk = end.CrossesInk();
        // Ink gets twice the finder's near distance. An overhanging gap gets a fifth of the
        // x-height, rounded to nearest, so 22 gives 4 and 23 gives 5; a gap that does not overhang
        // gets 0.
        if (isInk)
            slack = 2 * end.Line().CutFinder().NearDistance();
        else
            slack = end.Width() < 0 ? (end.Line().XHeight() + 2) / 5 : 0;
    }

    int x;
    // Where the next letter begins, if that is further left.
    int leftmostX;
    bool isInk;
    // How far the true end may lie from a cut through ink, or beyond a white gap whose sides overhang.
    int slack;
};

} // namespace

std::optional<int> CProportionalSplitter::FindOrdinaryGap(int ordinal) const
{
    // The ordinal counts from 1, and narrow gaps do not use it up: after narrow, ordinary, narrow,
    // ordinary, ordinal 2 finds the fourth gap. The result is empty if the piece has too few.
    for (int index = Cut().GapIndex() + 1; index <= LastGap(); ++index)
        if (GapAt(index).kind != GapKind::Narrow && --ordinal == 0)
            return index;
    return {};
}

std::optional<int> CProportionalSplitter::FindLikelyGap() const
{
    const std::optional<int> index = FindOrdinaryGap(1);
    // The gap must pass three tests: the limit on parts, the window for clean cuts, and the
    // distance at which a letter of likely width would end.
    const bool isNear = index && index <= gapLimit && windows.AllowsCleanCut(GapAt(*index).start)
                        && GapAt(*index).start <= Cut().Right() + LikelyWidth();
    return isNear ? index : std::nullopt;
}

void CProportionalSplitter::Prepare()
{
    CRasterImageSplitter::Prepare();
    const int farthest = Cut().Right() + Reach();
    // The reach is measured from the right side of the cut, where the ink of the next letter can
    // begin.
    windows.LowerHardHigh(farthest);

    // No letter consists of more than three parts side by side.
    constexpr int MaxParts = 3;
    gapLimit = Cut().GapIndex();
    // A narrow gap is passed without being counted as a part. With gaps ordinary, narrow,
    // ordinary, ordinary, ordinary the limit stops at the fourth, unless one of them starts beyond
    // the reach.
    for (int parts = 0; parts < MaxParts && gapLimit < LastGap() && GapAt(gapLimit + 1).start <= farthest;)
        parts += GapAt(++gapLimit).kind != GapKind::Narrow;
}

void CProportionalSplitter::ProposeGapCuts()
{
    // Once the likeliest letter is read, the windows may rule out the others.
    const std::optional<int> likeliest = FindLikelyGap();
    if (likeliest)
        ProposeCut(CutAtGap(*likeliest));
    // Both the window and gapLimit are read anew at each step, since a proposal may change them.
    // The likeliest gap is left out because it has been tried; an empty optional equals no index,
    // so then nothing is left out.
    for (int index = Cut().GapIndex() + 1; index <= gapLimit && GapAt(index).start <= windows.hardHigh; ++index)
        if (index != likeliest && GapAt(index).start >= windows.hardLow)
            ProposeCut(CutAtGap(index));
}

// Outwards from where a letter of the usual width would end, while the windows close in from both sides.
void CProportionalSplitter::ProposeFinderCuts()
{
    const CCutFinder& finder = Line().CutFinder();
    const std::vector<CCandidateCut>& candidates = finder.Cuts();
    const int count = static_cast<int>(candidates.size());
    const auto consider = [&](int index) {
        // False means that this side has run out of candidates or left the window. A candidate
        // that MayCutAt refuses still returns true, so the walk goes on past it.
        if (index < 0 || index >= count || !windows.AllowsInkCut(candidates[index].x))
            return false;
        if (MayCutAt(candidates[index]))
            ProposeCut(CutAtColumn(candidates[index].x));
        return true;
    };
    // FindNearestCut yields an index that is used at once, so the list must not be empty. A closed
    // soft window skips the walk, but the end of the piece is still proposed below.
    if (count > 0 && windows.softLow <= windows.softHigh) {
        int right = finder.FindNearestCut(Cut().Right() + Fragment().TypicalLetterWidth());
        // The two loops move the start into the soft window if the usual width falls outside it.
        // They stop at the ends of the list, and consider then rejects a candidate that is still
        // outside.
        while (right > 0 && candidates[right].x > windows.softHigh)
            --right;
        while (right + 1 < count && candidates[right].x < windows.softLow)
            ++right;
        // With candidates at 90, 100, 112 and 125 and a start at 100, the order is 100, 90, 112,
        // 125 as long as the window allows. A side that fails stays where it is while the other
        // goes on.
        for (int left = right - 1;;) {
            const bool wentRight = consider(right);
            const bool wentLeft = consider(left);
            if (!wentRight && !wentLeft)
                break;
            right += wentRight;
            left -= wentLeft;
        }
    }
    ProposePieceEnd();
}

// A piece that runs into a leader or a forced break ends in ink, where neither a gap nor a candidate lies.
void CProportionalSplitter::ProposePieceEnd()
{
    const int end = Fragment().EndBound().Left();
    const auto endsThere = [end](const CImageRecognizer& cell) { return cell.EndCut().Cut().Left() == end; };
    // The last test avoids a second cell to the same end if a gap or a candidate has already led
    // there.
    if (GapAt(LastGap()).start < end && windows.AllowsInkCut(end) && Cells().Find(endsThere) == nullptr)
        ProposeCut(CutAtPieceEnd());
}

CGLDArc* CProportionalSplitter::CreateFallbackArc()
{
    // Both conditions are needed to give up; while the fragment is unfinished an arc is still
    // made, so that the graph can reach its end.
    if (Fragment().IsMemoryExhausted() && Fragment().IsFinished())
        return nullptr;
    const CGap* gap = NextGap();
    if (gap == nullptr)
        return &ArcToCut(CutAtPieceEnd());
    // Ink that runs on beyond the reach is taken for a blot and cut in slices of one and a half
    // x-heights, rounded up: 32 columns for an x-height of 21.
    const int blotEnd = Cut().Right() + Vsk::CeilDivide(3 * XHeight(), 2);
    const bool isBlot = gap->start - Cut().Right() > Reach();
    const CLineBoundsIterator cut = CutAtColumn(std::max(isBlot ? blotEnd : gap->start, Cut().Left()));
    // The arc must lead forward and stay inside the piece. If the column fails either test, the
    // end of the piece takes its place.
    const bool isInside =
        Cut().Compare(cut) == BoundOrder::Before && cut.Bound().Compare(Fragment().EndBound()) == BoundOrder::Before;
    return &ArcToCut(isInside ? cut : CutAtPieceEnd());
}

CTextSplitter::CTextSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment, const CCutRules& rules)
    : CProportionalSplitter(std::move(cut), baseRow, fragment), rules_(rules)
{
}

std::unique_ptr<CRasterImageSplitter> CTextSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    // The rules go along with the new cut, so it keeps the freedoms and the trust of this one.
    return std::make_unique<CTextSplitter>(std::move(cut), BaseLine().row, Fragment(), rules_);
}

int CTextSplitter::Reach() const
{
    // An x-height of 20 gives 55 columns, or 72 with Arabic. The base class takes this as the hard
    // limit for the end of a letter.
    return ((CurrentParams().languages.arabic ? WidestArabicLetter : WidestLetter) * XHeight()).Round();
}

// The first gap within the windows at which a glyph of the text layer ends.
std::optional<int> CTextSplitter::FindLikelyGap() const
{
    // A gap found by the layer is held to the hard window but not to gapLimit, unlike the one
    // found by the base class.
    if (Line().Layer())
        for (int index = Cut().GapIndex() + 1; index <= LastGap() && GapAt(index).start <= windows.hardHigh; ++index)
            if (GapAt(index).layer.isInCutZone && GapAt(index).start >= windows.hardLow)
                return index;
    return CProportionalSplitter::FindLikelyGap();
}

bool CTextSplitter::MayCutAt(const CCandidateCut& candidate) const
{
    // Thick ink may be cut where the rules allow it; elsewhere the candidate must be thin or
    // coincide with a gap in the text layer.
    return Allows(CutFreedom::ThickInk) || candidate.isThin || candidate.isInTextGap;
}

void CTextSplitter::Prepare()
{
    // The base class has to come first: it sets gapLimit and the far end of the window, which the
    // restrictions below can then tighten.
    CProportionalSplitter::Prepare();
    // A letter that both spans a white gap and touches its neighbour is too unlikely, except for Korean syllables.
    const std::optional<int> gap = FindOrdinaryGap(1);
    if (gap && !CurrentParams().languages.korean)
        windows.LowerSoftHigh(GapAt(*gap).start);
    if (!Allows(CutFreedom::PastGaps))
        StopAtNextGap();
    if (!Allows(CutFreedom::ShortLetters))
        KeepLetterWidth();
    // This step comes last because it reads the hard low limit, which the steps before it may have
    // moved.
    if (!Allows(CutFreedom::OffLayer))
        FollowCutZones();
}

void CTextSplitter::StopAtNextGap()
{
    if (const CGap* gap = NextGap()) {
        // After a cut through ink the very next gap ends the search, even a narrow one. After a
        // clean cut narrow gaps are passed, and the limit stays as it was if no ordinary gap
        // follows.
        gapLimit = std::min(gapLimit, CrossesInk() ? Cut().GapIndex() + 1 : FindOrdinaryGap(1).value_or(gapLimit));
        windows.LowerHigh(gap->start, CrossesInk());
    }
}

// Allows one gap more, because what lies before the last one need not be a letter.
void CTextSplitter::LookBeyond(const CImageSplitter& cut)
{
    // Only a clean cut at or beyond the limit, at a gap that is not narrow, moves it, by one and
    // at most to the last gap: a limit of 4 becomes 5. ProposeGapCuts sees the new value in its
    // loop.
    if (!cut.CrossesInk() && cut.Cut().GapIndex() >= gapLimit && cut.Gap().kind != GapKind::Narrow)
        gapLimit = std::min(gapLimit + 1, LastGap());
}

void CTextSplitter::KeepLetterWidth()
{
    const int narrowest = Fragment().NarrowestLetterWidth();
    // The cap at the end of the piece keeps a short last letter possible.
    windows.RaiseLow(std::min(Cut().Right() + narrowest, Fragment().EndBound().Left()), CrossesInk());
    // A cut through ink must also leave room for a letter before the gap. With a right side at
    // 100, a narrowest width of 6 and a gap at 130, the limits are 106 and 124.
    if (const CGap* gap = NextGap())
        windows.LowerSoftHigh(gap->start - narrowest);
}

// The next cut belongs where the next glyph of the text layer ends.
void CTextSplitter::FollowCutZones()
{
    const int tolerance = Vsk::RoundDivide(14 * XHeight(), 100);
    const std::vector<CCutZone>& zones = Line().LayerMatch().zones;
    // Skips the zones that begin before this cut and end no more than the tolerance beyond the
    // hard low limit. The tolerance is 14 percent of the x-height, so 7 columns for 50.
    const auto zone = std::ranges::find_if(zones, [&](const CCutZone& zone) {
        return zone.start >= Cut().Right() || zone.end > windows.hardLow + tolerance;
    });
    if (zone == zones.end())
        return;
    // The cut already lies past the start of this zone, so the letter may run to the end of the
    // following zone. The low side is left alone, as nothing here says where the letter ends.
    if (zone->start < Cut().Right()) {
        if (zone + 1 != zones.end())
            windows.LowerHardHigh(zone[1].end);
    } else if (zone->origin >= Cut().Right() + tolerance) {
        windows.RaiseHardLow(std::min(zone->start, Fragment().EndBound().Left()));
        windows.LowerHardHigh(zone->end);
    }
}

void CTextSplitter::OnArcAdded(CImageRecognizer& cell)
{
    if (!Allows(CutFreedom::PastGaps)) {
        const CMetricImage& image = cell.Image();
        const GridId top = cell.TopGrapheme();
        // Narrow means less than half of the height or of the x-height, whichever is greater: a
        // cell 30 rows high in print with an x-height of 20 must be under 15 columns wide.
        const bool isNarrow = 2 * image.Width() < std::max(image.xHeight, image.Height());
        // A narrow cell that is read badly, or as a point or a stick, may be a mere fragment of a
        // letter, so the gap after it must not end the search.
        if (isNarrow && (cell.TopQuality() < 40 || SmallPunctuationGrids().Has(top) || StickGrids().Has(top)))
            LookBeyond(cell.EndCut());
    }
    CProportionalSplitter::OnArcAdded(cell);
}

void CTextSplitter::Absorb(CImageSplitter& other, AbsorbMode mode)
{
    // The other cut is looked at before the base class merges it. Its gap can then extend the
    // limit just as the end of a narrow cell does.
    if (!Allows(CutFreedom::PastGaps))
        LookBeyond(other);
    CProportionalSplitter::Absorb(other, mode);
}

void CTextSplitter::OnIncomingArc(CImageRecognizer& cell)
{
    CProportionalSplitter::OnIncomingArc(cell);
    // A failed attempt leaves the flag unset, so another incoming cell with a descending tail may
    // try again; after a success the merge is not repeated.
    if (!hasAbsorbedTail_ && cell.TopQuality() >= CellQuality::Good && DescenderTailGrids().Has(cell.TopGrapheme()))
        AbsorbTail();
}

// The cut goes through a tail that lies under the next letter; that letter is better read from where the tail ends.
void CTextSplitter::AbsorbTail()
{
    const int h = XHeight();
    const int x = Cut().Right();
    const std::vector<int>& bottom = Line().CutFinder().Profiles().lower;
    // The cut must be vertical, go through ink and lie inside the image, or the profile could not
    // be indexed. The ink there must also reach a tenth of the x-height below the base line: 3
    // rows for 30.
    if (!CrossesInk() || Cut().Width() != 0 || x <= 0 || x >= Line().Image().Width()
        || bottom[x] - BaseLine().row < h / 10)
        return;
    const CRLEBound& end = Fragment().EndBound();
    // Looks ahead by at most a quarter of the x-height and stops before the next gap and before
    // both sides of the piece's end. For an x-height of 30 the columns are x + 1 to x + 7.
    const int limit = std::min({ end.Left(), end.Right(), x + h / 4 + 1, NextGap() ? NextGap()->start : INT_MAX });
    for (int tailEnd = x + 1; tailEnd < limit; ++tailEnd) {
        // A rise of the lower edge by a sixth of the x-height marks the end of the tail: 5 rows
        // for 30, and at least one row in very small print.
        if (bottom[x] - bottom[tailEnd] >= std::max(1, h / 6)) {
            // The vertex at that column is created if the graph has none, and merging it lets the
            // next letter start there as well.
            Absorb(GetVertexAtCut(CutAtColumn(tailEnd)), AbsorbMode::ForceMerge);
            hasAbsorbedTail_ = true;
            return;
        }
    }
}

// The hairlines that join italic letters look like small slashes, dashes and quotes.
bool CTextSplitter::IsHairline(const CImageRecognizer& cell) const
{
    const GridId top = cell.TopGrapheme();
    const CMetricImage& image = cell.Image();
    const int h = XHeight();
    if (!CrossesInk() || !cell.EndCut().CrossesInk() || !DashQuoteSlashGrids().Has(top))
        return false;
    // The limit depends on the sign. With an x-height of 20 a slash is a hairline below 20 rows, a
    // dash up to 6 columns wide, and the other signs up to 16 rows high.
    return SlashGrids().Has(top) ? image.Height() < h
           : top == "-"_grid     ? 3 * image.Width() <= h
                                 : 5 * image.Height() <= 4 * h;
}

bool CTextSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    const GridId top = cell.TopGrapheme();
    const bool endsInInk = cell.EndCut().CrossesInk();
    const auto isMoreThanACorner = [](CutLocation cut) { return cut != CutLocation::Diagonal; };
    const auto eitherCutIs = [&](auto test) { return test(cell.GetStartCutClass()) || test(cell.GetEndCutClass()); };
    // A dot or comma that ends at a white gap passes. One that ends in ink must be allowed by the
    // rules, and then by how much of its sides is cut: a mere corner is tolerated, while more than
    // that speaks for a slice of a letter.
    if (endsInInk && DotCommaGrids().Has(top)
        && (!Allows(CutFreedom::DotsInInk) || (CrossesInk() && eitherCutIs(isMoreThanACorner))
            || (!Allows(CutFreedom::Slivers) && isMoreThanACorner(cell.GetEndCutClass()))))
        return true;
    // With slivers allowed, the sign must be cut out of ink on both sides to be refused; otherwise
    // one such side is enough.
    if (LowDoubleQuoteGrids().Has(top) && (Allows(CutFreedom::Slivers) ? CrossesInk() && endsInInk : cell.HasInkCut()))
        return true;
    if (!Allows(CutFreedom::Slivers) && IsHairline(cell))
        return true;
    if (cell.HasInkCut()) {
        // A slice of a stem looks like a stick, and what is left of an underline like a mark.
        if ((StickLikeGrids().Has(top) && eitherCutIs([](CutLocation cut) { return cut == CutLocation::Full; }))
            || (Line().Params().textType.Has(TextType::NoSpacingRules) && NarrowOrBracketGrids().Has(top)))
            return true;
    }
    // Refuses a cell whose ink ends before the left side of the cut, because nothing of it belongs
    // to a letter that starts here.
    return cell.Image().rect.right < Cut().Left();
}

void CTextSplitter::NarrowByConfirmedArc(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    const bool mayBeTwo = HMDGrids().Has(cached);
    if (Shapes::CachedWhole().Has(cached)) {
        if (end.isInk) {
            // The cached "d" is exempt from the hard limit when it ends in ink. For others an end
            // at 100 with a slack of 4 puts the hard low limit at 96 and the soft high one at 104.
            if (cached != "d"_grid)
                windows.RaiseHardLow(end.x - end.slack);
            windows.LowerSoftHigh(end.x + end.slack);
        } else {
            // Inner gaps weaken the evidence: the flag is false when the cell spans a gap and is
            // the single arc so far.
            windows.RaiseLow(end.leftmostX, cell.GetInnerGapCount() < 1 || ArcCount() != 1);
            windows.LowerHigh(end.x + end.slack, !HasWiderGapAhead(cell));
        }
    }
    if (!end.isInk && Shapes::CachedOpen().Has(cached)) {
        windows.RaiseLow(end.leftmostX, cell.GetInnerGapCount() < 1);
        // The shapes in CVGrids get no limit here, though NarrowReadilyByCache sets one for them
        // too.
        if (!CVGrids().Has(cached))
            windows.LowerHardHigh(end.x + XHeight() / 3);
    }
    // A wide shape limits the high side alone. It says nothing against an earlier cut, since it
    // may consist of two letters.
    if (Shapes::CachedWide().Has(cached))
        windows.LowerHardHigh(end.x + end.slack);
    else if (!end.isInk && !mayBeTwo)
        windows.RaiseSoftLow(end.leftmostX);
    if (Shapes::CachedTwoStems().Has(cached)) {
        if (!end.isInk && !mayBeTwo)
            windows.RaiseSoftLow(end.x);
        // A second letter of the same width still fits: a cell 24 columns wide that ends at 100
        // gives a limit of 124.
        windows.LowerHardHigh(end.x + cell.Image().Width());
    }
    // Both levels are asked in turn, so a set of rules that permits both applies both on top of
    // the common steps.
    if (MayNarrow(CutTrust::Willing))
        NarrowWillinglyByCache(cell);
    if (MayNarrow(CutTrust::Ready))
        NarrowReadilyByCache(cell);
}

void CTextSplitter::NarrowWillinglyByCache(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    // A shape that stands for several characters may have a true cut inside it, so the low limit
    // is not raised for it.
    if (!end.isInk && GetGlobalTranslationTable().GetTextLength(cached) <= 1)
        windows.RaiseSoftLow(end.leftmostX);
    else if (end.isInk && Shapes::CachedTwoStems().Has(cached) && !HMDGrids().Has(cached))
        windows.RaiseSoftLow(end.x - end.slack);
}

void CTextSplitter::NarrowReadilyByCache(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    if (!end.isInk && Shapes::CachedOpen().Has(cached))
        windows.LowerHardHigh(end.x + XHeight() / 3);
    if (!Fragment().Flags().Has(FragmentFlag::StrictCuts))
        return;
    // A stick may be the first stem of a broader letter. It forbids earlier ends but returns
    // before the high side is limited.
    if (StickLikeGrids().Has(cached)) {
        windows.RaiseHardLow(end.x);
        return;
    }
    if (!end.isInk)
        windows.LowerSoftHigh(end.x);
    // Three quarters of the cell's width are left beyond its end: with 24 columns and an end at
    // 100 the limit is 118. A wide shape gets no extra room.
    windows.LowerHardHigh(end.x + (Shapes::CachedWide().Has(cached) ? 0 : 3 * cell.Image().Width() / 4));
}

void CTextSplitter::NarrowByArc(const CImageRecognizer& cell)
{
    if (cell.TopQuality() >= CellQuality::Good) {
        // The wary step asks for clean cuts on both sides, while the willing one accepts ink and
        // makes up for it with slack.
        if (!cell.HasInkCut())
            NarrowWarily(cell);
        if (MayNarrow(CutTrust::Willing))
            NarrowWillingly(cell);
    }
    // Stands outside the quality test because NarrowReadily has its own, which also accepts weaker
    // cells in poor print.
    if (MayNarrow(CutTrust::Ready))
        NarrowReadily(cell);
}

void CTextSplitter::NarrowWarily(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const CCellEnd end(cell);
    if (Shapes::ReadWhole().Has(top)) {
        windows.RaiseSoftLow(end.x);
        windows.LowerHigh(end.x + end.slack, !HasWiderGapAhead(cell));
    } else if (Shapes::ReadOpen().Has(top) && !IsPossiblyMergedLetter(cell, MergeDoubt::Any)) {
        // An open shape raises the low limit only if no sign of a merged letter is found; a whole
        // one above needs no such test.
        windows.RaiseSoftLow(end.x);
    }
    if (Shapes::ReadWide().Has(top))
        windows.LowerHardHigh(end.x + end.slack);
}

void CTextSplitter::NarrowWillingly(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const CCellEnd end(cell);
    const bool isOneLetter = !IsPossiblyMergedLetter(cell, MergeDoubt::Any);
    if (Shapes::ReadWide().Has(top))
        windows.LowerHigh(end.x + end.slack, !end.isInk);
    else if (!end.isInk && isOneLetter && !StemPairGrids().Has(top))
        windows.RaiseSoftLow(end.x);
    if (Shapes::ReadWhole().Has(top)) {
        // After an ink cut the limit stays short of the column by the slack, because the true end
        // may lie a little further left.
        if (isOneLetter)
            windows.RaiseSoftLow(end.isInk ? end.x - end.slack : end.x);
        windows.LowerHigh(end.x + end.slack, !end.isInk && !HasWiderGapAhead(cell));
    }
    if (!end.isInk && Shapes::ReadOpen().Has(top)) {
        if (isOneLetter)
            windows.RaiseSoftLow(end.x);
        windows.LowerHardHigh(end.x + XHeight() / 3);
    }
    if (Shapes::ReadTwoStems().Has(top))
        windows.LowerHigh(end.x + cell.Image().Width(), !end.isInk);
}

void CTextSplitter::NarrowReadily(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const int quality = cell.TopQuality();
    const CCellEnd end(cell);
    // In poor print, a letter need only be nearly as good as the others.
    constexpr int MaxLag = 15;
    // With an expected quality of 60, a cell of 46 lags by 14 and passes, while one of 45 lags by
    // 15 and fails.
    const bool isGoodEnough = quality >= CellQuality::Good || Fragment().ExpectedQuality() - quality < MaxLag;
    if (!isGoodEnough || end.isInk || GetGlobalTranslationTable().GetTextLength(top) > 1
        || LetterLigatureGrids().Has(top))
        return;
    const bool isWide = Shapes::ReadWide().Has(top);
    const bool isWhole = Shapes::ReadWhole().Has(top);
    // A wide shape has to be read surely, as it could be two letters. Whole and open shapes that
    // start at a clean cut convince even below good quality, provided they passed the test above.
    const bool isConvincing = quality >= (isWide ? CellQuality::Sure : CellQuality::Good)
                              || (!CrossesInk() && (isWhole || Shapes::ReadOpen().Has(top)));
    if (isConvincing && !IsPossiblyMergedLetter(cell, MergeDoubt::Any))
        windows.RaiseSoftLow(end.leftmostX);
    // The high side does not depend on the cell being convincing or free of merging doubt; a clean
    // start and a suitable shape suffice.
    if (!CrossesInk() && (isWide || isWhole))
        windows.LowerHigh(end.x + end.slack, isWide || !HasWiderGapAhead(cell));
}

void CTextSplitter::NarrowByDevelopedArc(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    const bool standsFree = end.Width() > 0 && (Shapes::ReadWhole().Has(top) || Shapes::ReadOpen().Has(top));
    const bool isSure = IsCachedWhole(cell);
    // A shape that leaves its end in doubt is dropped first. The rest need either white columns
    // after them or a reliable cached whole letter.
    if (SaysNothingOfItsEnd(cell) || (!standsFree && !isSure))
        return;
    if (!IsPossiblyMergedLetter(cell, MergeDoubt::Strong))
        windows.RaiseLow(end.Left(), isSure);
    // Merging doubt concerns cuts inside the cell, so it blocks the low limit above but not this
    // one.
    windows.LowerHigh(end.Left(), !HasWiderGapAhead(cell));
}

void CTextSplitter::ForbidCutsInsideCachedLetter(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const int x = cell.EndCut().Cut().Left();
    // Ends before this column become impossible for a cached whole letter. The second test is
    // independent and discourages them for other reliable shapes too, except wide ones and those
    // in HMDGrids.
    if (IsCachedWhole(cell))
        windows.RaiseHardLow(x);
    if (cell.HasReliableCacheVariant() && !Shapes::CachedWide().Has(cached) && !HMDGrids().Has(cached))
        windows.RaiseSoftLow(x);
}

void CTextSplitter::NarrowByFinalArc(const CImageRecognizer& cell)
{
    if (!MayHoldTwoLetters(cell.TopGrapheme()) && !IsPossiblyMergedLetter(cell, MergeDoubt::Strong))
        windows.RaiseSoftLow(cell.EndCut().Cut().Left());
    // Runs even if the reading itself was too doubtful above, because the cached answer is judged
    // on its own.
    ForbidCutsInsideCachedLetter(cell);
}

void CTextSplitter::NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next)
{
    if (SaysNothingOfItsEnd(cell))
        return;
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    // After an ink cut the next cell's reading is not enough, as its first stroke may belong to
    // this letter; a reliable cached shape is accepted there.
    if ((!end.CrossesInk() && SolidShapeGrids().Has(next.TopGrapheme()))
        || (next.HasReliableCacheVariant() && SolidShapeGrids().Has(next.cacheVariant.grid)))
        NarrowBySolidNext(cell);
    if (MayNarrow(CutTrust::Ready))
        NarrowReadilyByPair(cell, next);
}

void CTextSplitter::NarrowBySolidNext(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    if (!IsPossiblyMergedLetter(cell, MergeDoubt::Strong)) {
        if (!MayHoldTwoLetters(top))
            windows.RaiseSoftLow(end.Left());
        ForbidCutsInsideCachedLetter(cell);
    }
    // A narrow stem followed by a solid shape may still be part of a broader letter, so its high
    // side is kept open.
    if (!NarrowStemGrids().Has(top))
        windows.LowerHigh(end.Left(), !(end.CrossesInk() && end.Width() < 0));
    // Without a cached answer the soft limit is lowered for narrow stems as well.
    if (cell.cacheVariant.grid == NoGrid)
        windows.LowerSoftHigh(end.Left());
}

void CTextSplitter::NarrowReadilyByPair(const CImageRecognizer& cell, const CImageRecognizer& next)
{
    const CCellEnd end(cell);
    const bool isOneLetter = !IsPossiblyMergedLetter(cell, MergeDoubt::Strong);
    const bool isNextSolid = SolidShapeGrids().Has(next.TopGrapheme());
    // Two well read neighbours confirm the cut between them from both sides, even when the second
    // is not a solid shape.
    if (IsWellReadLetter(cell) && IsWellReadLetter(next)) {
        if (isOneLetter)
            windows.RaiseSoftLow(end.x);
        windows.LowerHigh(end.x, isNextSolid);
    }
    if (!isNextSolid)
        return;
    if (isOneLetter && !Shapes::ReadWide().Has(cell.TopGrapheme()))
        windows.RaiseSoftLow(end.x);
    if (cell.HasReliableCacheVariant() && !Shapes::CachedWide().Has(cell.cacheVariant.grid))
        windows.RaiseLow(end.x, Shapes::CachedWhole().Has(cell.cacheVariant.grid));
    // With a solid letter next, ends beyond this cut are ruled out. A narrow stem that ends in ink
    // is the exception, since the cut may run through the letter it belongs to.
    if (!(end.isInk && NarrowStemGrids().Has(cell.TopGrapheme())))
        windows.LowerHardHigh(end.x);
}

} // namespace Kestrel
