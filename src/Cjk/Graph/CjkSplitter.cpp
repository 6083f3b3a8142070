/*
 * Proposes and limits the cuts of a CJK line, going from each cut to the possible ends of the
 * character that starts there. Prepare narrows the window of ends by the cells that were read
 * ahead and by the sizes usual in the line, and ProposeGapCuts then offers gaps inside it. As
 * cells are read, the NarrowBy methods pin the window to the end of a convincing square character,
 * or leave it to the European rules of the base class. SortArcs finally rejects cells that are
 * mere beginnings of others. Most steps draw on the fragment's admixture, which may be absent.
 */
#include "Cjk/Graph/CjkSplitter.h"

#include "Cjk/Geometry/GeometryGroups.h"
#include "Cjk/Graph/CjkImageRecognizer.h"
#include "Cjk/Graph/CjkPrefixDetector.h"
#include "Cjk/Lines/CjkLine.h"
#include "Graphemes/Cjk/KoreanMergeTable.h"
#include "Graphemes/Cjk/KoreanSyllables.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"

namespace Kestrel {

namespace {

// Fewer cells that were read ahead say too little about the line.
constexpr int MinGuidingCells = 6;
constexpr int TypicalQuality = 53;

// A CJK grapheme that only the omnifont or contour recognizers found is not plain, so European
// rules may still apply to it.
bool IsPlainCjk(const CImageRecognizer& cell)
{
    return IsCjkNonPunctuationGrapheme(cell.TopGrapheme())
           && !cell.result[0].flags.HasAny({ VariantFlag::Omnifont, VariantFlag::Contour });
}

// The CJK patterns have seen worse samples of the grapheme.
bool IsWithinSamples(const CCompactRecResult& result)
{
    return !result.empty() && result[0].flags.HasAny(PercentCarryingFlags) && result[0].percent < 100;
}

bool IsNear(int length, int reference, int tolerancePercent)
{
    // The limit itself is out: at a tolerance of 20, a length of 48 against 40 makes 120 and
    // fails, while 47 passes.
    return std::abs(Vsk::RoundDivide(100 * length, std::max(1, reference)) - 100) < tolerancePercent;
}

bool IsSquareCharacter(const CImageRecognizer& cell)
{
    const CMetricImage& image = cell.Image();
    return IsCjkRegularGrapheme(cell.TopGrapheme()) && IsNear(image.Width(), cell.Line().XHeight(), 20)
           && IsNear(image.Width(), image.Height(), 20);
}

} // namespace

// The pitch is computed from admixture_, so that member has to be declared before pitch_. Without
// an admixture the pitch follows from the line's height alone.
CCJKLineFragment::CCJKLineFragment(CFragmentRequest request)
    : CRasterLineFragment(std::move(request)),
      admixture_(FindAdmixture(*Info().line)),
      pitch_(admixture_ != nullptr ? admixture_->GetPitchOf(Piece()) : GetDefaultPitch(Line().XHeight()))
{
    VSK_ASSERT(Line().IsCjkLine());
}

std::unique_ptr<CImageSplitter> CCJKLineFragment::CreateSplitter(CLineBoundsIterator cut)
{
    return std::make_unique<CCJKSplitter>(std::move(cut), Position().baseRow, *this);
}

// In a line of height 40, a trivial piece wider than 100 goes to the plain raster fragment. The
// request is moved from only in the return statements, after the piece has been examined.
std::unique_ptr<CLineFragment> CreateCjkFragment(CFragmentRequest request)
{
    // A shorter leader may be a character or two.
    if (const CLinePiece& piece = request.piece.Piece();
        piece.isTrivial && piece.Width() > 5 * request.piece.line->XHeight() / 2)
        return CreateRasterFragment(std::move(request));
    return std::make_unique<CCJKLineFragment>(std::move(request));
}

CCJKSplitter::CCJKSplitter(CLineBoundsIterator cut, int baseRow, CCJKLineFragment& fragment)
    : CTextSplitter(std::move(cut), baseRow, fragment, UprightCuts)
{
}

std::unique_ptr<CRasterImageSplitter> CCJKSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CCJKSplitter>(std::move(cut), BaseLine().row, CjkFragment());
}

// In small print a dot is no larger than dirt.
std::unique_ptr<CImageRecognizer> CCJKSplitter::CreateArc(const CImageSplitter& target, CellCheck check)
{
    constexpr int MaxSmallHeight = 30;
    return CTextSplitter::CreateArc(target, XHeight() > MaxSmallHeight ? check : CellCheck::None);
}

std::unique_ptr<CImageRecognizer> CCJKSplitter::CreateArcWithImage(CMetricImage image)
{
    // The image must be described before it is moved into the recognizer, which later reads the
    // line's geometry from it.
    if (Admixture() != nullptr && !image.IsEmpty())
        Admixture()->Describe(image);
    return std::make_unique<CCJKImageRecognizer>(std::move(image), Fragment(), Cut());
}

void CCJKSplitter::SortArcs()
{
    // The base class sorts first. The rejected cells are then chosen by DetectPrefixes from the
    // complete set.
    CTextSplitter::SortArcs();
    for (CImageRecognizer* prefix : DetectPrefixes(*this))
        prefix->Reject();
}

const CCjkPrerecognizedCell* CCJKSplitter::FindOwnCell() const
{
    // The admixture must exist unless this cut crosses ink. LimitByGeometry and
    // ProposePrerecognizedCut rely on their callers for that.
    const CCjkPrerecognizedCell* cell =
        CrossesInk() ? nullptr : Admixture()->Prerecognized().FindCell(Cut().GapIndex());
    // A cell that was read ahead may run past the end of this piece, and no cut of this fragment
    // could then reach its end.
    const bool isInPiece = cell != nullptr && GapAt(cell->end).start <= Fragment().EndBound().Left();
    return isInPiece ? cell : nullptr;
}

void CCJKSplitter::Prepare()
{
    CTextSplitter::Prepare();
    if (Admixture() == nullptr)
        return;
    const CCjkPrerecognizedCell* cell = FindOwnCell();
    if (cell == nullptr) {
        LimitByGeometry();
        return;
    }
    const CCjkCellReading& reading = cell->reading;
    const CIntervalSet& runs = Admixture()->CjkRuns();
    const bool isCjk = reading.script == EuropeanOrCjk::Cjk;
    const bool isLikelyCjk =
        isCjk
        || (reading.script == EuropeanOrCjk::Both && Admixture()->Composition().verdict == CjkLineVerdict::CleanCjk);
    // Both ends of the cell must lie in stretches already known as CJK before cuts through ink are
    // given up.
    if (isLikelyCjk && IsWithinSamples(reading.result) && runs.Contains(GapAt(cell->start).end)
        && runs.Contains(GapAt(cell->end).end))
        ForbidInkCuts();
    // The strongest case: the window shrinks to the end of the stored cell, so no other gap is
    // left to propose. It takes a CJK script, a plausible size, and either typical quality or a
    // regular character within its samples.
    if (isCjk && CellFits(*cell)
        && (reading.result[0].quality >= TypicalQuality || (cell->IsRegularCjk() && IsWithinSamples(reading.result))))
        Pin(GapAt(cell->end).start, 0);
    else
        LimitByGeometry();
}

// It is square, or else a stroke with room around it.
bool CCJKSplitter::CellFits(const CCjkPrerecognizedCell& cell) const
{
    const CCjkSizeRange width = Admixture()->Record(CjkRecord::Width);
    const CCjkSizeRange height = Admixture()->Record(CjkRecord::Height);
    const int before = GapAt(cell.start).Width();
    const int after = GapAt(cell.end).Width();
    // The cell together with the gaps around it must fill at least one typical character, or it is
    // probably a fragment.
    if (!width.IsMeasured() || !height.IsMeasured() || cell.rect.Width() > width.high
        || before + cell.rect.Width() + after < width.typical)
        return false;
    // With a typical width of 30, a cell of 20 or more passes, and one of up to 10 needs gaps of
    // at least 3 on both sides. Widths of 11 to 19 fail, being too wide for a stroke and too
    // narrow for a character.
    const bool fitsAlong = cell.rect.Width() <= width.typical / 3 ? std::min(before, after) >= width.typical / 10
                                                                  : cell.rect.Width() >= 2 * width.typical / 3;
    return fitsAlong && (cell.rect.Height() <= height.typical / 3 || cell.rect.Height() >= 2 * height.typical / 3);
}

// No cell is much wider than the characters of the line.
void CCJKSplitter::LimitByGeometry()
{
    const CCjkLineComposition& line = Admixture()->Composition();
    const int x = Cut().Right();
    // Without evidence, or at the last gap, the window stays as it is.
    if (line.verdict == CjkLineVerdict::NoEvidence || NextGap() == nullptr)
        return;
    if (line.verdict == CjkLineVerdict::CleanCjk && Admixture()->CjkRuns().Contains(x + 1))
        ForbidInkCuts();

    int next = Cut().GapIndex() + 1;
    // The end of the next gap is included whatever the sizes say, so that at least one gap remains
    // within reach.
    int reach = std::max({ GapAt(next).end - x, Admixture()->Record(CjkRecord::Width).high, line.maxCjkCellWidth + 1 });
    // A gap of negative width is an overlap and may be no real end, so the one after it has to
    // stay reachable too.
    if (GapAt(next).Width() < 0 && next < LastGap())
        reach = std::max(reach, GapAt(next + 1).end - x);
    if (const CCjkPrerecognizedCell* cell = FindOwnCell())
        reach = std::max(reach, GapAt(cell->end).end - x);
    // The reach grows while the loop runs. From x = 100 with a reach of 40, a gap from 138 to 145
    // raises it to 45, and a gap that starts at 145 is then included as well.
    for (; next <= LastGap() && GapAt(next).start <= x + reach; ++next)
        reach = std::max(reach, GapAt(next).end - x);
    // In a mixed line the CJK sizes alone might be too strict, so the height of the line and the
    // pitch may widen the limit.
    if (line.verdict != CjkLineVerdict::CleanCjk)
        reach = std::max({ reach, XHeight(), line.maxCjkCellHeight + 1, CjkFragment().Pitch().high });
    windows.LowerHardHigh(x + reach);
}

void CCJKSplitter::ProposeGapCuts()
{
    if (Admixture() != nullptr && Admixture()->Prerecognized().Count() >= MinGuidingCells)
        ProposePrerecognizedCut();
    else
        ProposeGapsNearPitch();
}

// To the end of the cell that starts here, or else to the start of the next one.
void CCJKSplitter::ProposePrerecognizedCut()
{
    const CCjkPrerecognizedCell* cell = FindOwnCell();
    int target = cell != nullptr ? cell->end : Cut().GapIndex();
    // Without a cell of its own, this walks from gap to gap until a stored cell starts there or
    // the window ends. The target is then the start of that cell.
    while (cell == nullptr && target < LastGap() && GapAt(target + 1).start <= windows.hardHigh)
        cell = Admixture()->Prerecognized().FindCell(++target);
    if (cell != nullptr)
        ProposeCut(CutAtGap(target));
    // This is evaluated after ProposeCut on purpose: the proposed cell is read at once, and that
    // reading may set startsCjk. Unless the matter is settled, the usual gaps are offered too.
    const bool isSettled =
        startsCjk && cell != nullptr
        && (cell->reading.script == EuropeanOrCjk::Cjk || cell->reading.script == EuropeanOrCjk::Both);
    if (!isSettled)
        CTextSplitter::ProposeGapCuts();
}

void CCJKSplitter::ProposeGapsNearPitch()
{
    std::vector<int> candidates;
    for (int index = Cut().GapIndex() + 1; index <= LastGap() && GapAt(index).start <= windows.hardHigh; ++index)
        if (GapAt(index).start >= windows.hardLow)
            candidates.push_back(index);
    const int expected = Cut().Right() + CjkFragment().Pitch().typical;
    const auto distance = [&](int index) {
        // The nearer edge of the gap counts. With 140 expected, a gap from 138 to 150 is 2 away
        // and comes before one from 130 to 134, which is 6 away.
        return std::min(std::abs(expected - GapAt(index).start), std::abs(expected - GapAt(index).end));
    };
    std::ranges::stable_sort(candidates, {}, distance);
    // Each proposal is read at once, so the first that proves to be a free-standing CJK cell sets
    // startsCjk and ends the search.
    for (auto index = candidates.begin(); index != candidates.end() && !startsCjk; ++index)
        ProposeCut(CutAtGap(*index));
}

bool CCJKSplitter::FollowsEuropeanRules(const CImageRecognizer& cell) const
{
    // The base class narrows by the habits of European letters, which do not hold for columns or
    // for plain CJK characters.
    return !IsColumn() && !IsPlainCjk(cell);
}

bool CCJKSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    return FollowsEuropeanRules(cell) && CTextSplitter::IsImplausibleArc(cell);
}

void CCJKSplitter::NarrowByConfirmedArc(const CImageRecognizer& cell)
{
    if (FollowsEuropeanRules(cell))
        CTextSplitter::NarrowByConfirmedArc(cell);
}

void CCJKSplitter::NarrowByDevelopedArc(const CImageRecognizer& cell)
{
    if (FollowsEuropeanRules(cell) && !CurrentParams().languages.korean)
        CTextSplitter::NarrowByDevelopedArc(cell);
}

void CCJKSplitter::NarrowByFinalArc(const CImageRecognizer& cell)
{
    if (FollowsEuropeanRules(cell))
        CTextSplitter::NarrowByFinalArc(cell);
}

void CCJKSplitter::NarrowByArc(const CImageRecognizer& cell)
{
    // Korean text, and a cut at which a CJK cell has already ended, skip the European rule and go
    // on to the tests below.
    if (FollowsEuropeanRules(cell) && !CurrentParams().languages.korean && !endsCjk) {
        CTextSplitter::NarrowByArc(cell);
        return;
    }
    // From here on, only a regular CJK character between two gaps may narrow the window.
    if (cell.HasInkCut() || !IsCjkRegularGrapheme(cell.TopGrapheme()))
        return;
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    const int width = cell.Image().Width();
    const int size = std::max(width, cell.Image().Height());
    const int quality = cell.TopQuality();
    const CCjkSizeRange usual = SelectRecord(cell.Image().lineGeometry, CjkRecord::Width);
    constexpr int FairQuality = 40;
    // The size is known best here, so the end may move by 1 only. With a usual width of 40, the
    // cell must be less than 5 off, lie within the recorded range and have white on both sides.
    if (usual.weight > ReliableCjkWeight && std::abs(width - usual.typical) < usual.typical / 8 && usual.Contains(width)
        && quality > FairQuality && cell.script == EuropeanOrCjk::Cjk && Cut().Width() > 0 && end.Width() > 0)
        Pin(end.Left(), 1);
    // Without a firm record, the line's height has to serve as the measure, and the tolerance is
    // wider. A sure cell 40 wide and 44 high leaves 22 on either side of its end.
    if (quality > CellQuality::Sure && IsNear(width, XHeight(), 20))
        Pin(end.Left(), size / 2);
    // A stricter width and a grapheme of the Hieroglyph group earn a tighter window: 14 instead of
    // 22 for the same cell.
    if (quality >= CellQuality::Sure && IsNear(width, XHeight(), 10)
        && GeometryGroups::GetSingleGroupMembers(GeometryGroup::Hieroglyph).Has(cell.TopGrapheme()))
        Pin(end.Left(), size / 3);
}

void CCJKSplitter::NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next)
{
    if (!IsPlainCjk(cell) && !IsPlainCjk(next))
        CTextSplitter::NarrowByArcPair(cell, next);
    if (!IsSquareCharacter(cell))
        return;
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    // 구 may yet become 귀.
    const bool isWhole = !CurrentParams().languages.korean
                         || IsSimpleKoreanGrapheme(KoreanMergeTable::Lookup(cell.TopGrapheme()).grid, IsColumn());
    // In a line of height 40, the gap must be wider than 4.
    const bool standsFree = end.Width() > XHeight() / 10 && cell.TopQuality() > CellQuality::Sure;
    // A square character that follows confirms the end by itself, even for a syllable that could
    // still grow.
    if ((standsFree && isWhole) || IsSquareCharacter(next))
        Pin(end.Left(), 0);
}

void CCJKSplitter::Pin(int x, int tolerance)
{
    // The window keeps only x - tolerance to x + tolerance, and a tolerance of 0 leaves a single
    // place.
    windows.RaiseHardLow(x - tolerance);
    windows.LowerHardHigh(x + tolerance);
}

} // namespace Kestrel
