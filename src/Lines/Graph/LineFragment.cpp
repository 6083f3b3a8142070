/*
 * Runs a piece of a line from its measurements to a finished path. The constructor takes over the
 * position from the owner, then settles text type, stroke width, base line and letter widths,
 * which the graph relies on. Split builds the graph, merges pieces in it, prunes it, and picks the
 * path and its spaces. While the graph grows, cuts and cells are charged against a memory budget,
 * and a graph closed early is cut back to its furthest reachable vertex. Afterwards the fragment
 * can be tested for a hyphen at its end, linked to the next line and given forced cuts.
 */
#include "Lines/Graph/LineFragment.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/WritingSystem.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/Graph/GraphPasses.h"
#include "Lines/Measures/BoldDetector.h"

namespace Kestrel {

namespace {

// In bytes.
constexpr int MemoryLimit = 576 * 1024;
constexpr int StackedMarksMemoryLimit = 1024 * 1024;
constexpr int Cmc7MemoryLimit = 2 * 1024 * 1024;
constexpr int CjkMemoryLimit = 16 * 1024 * 1024;
// The row charge is multiplied by the height of the whole line image, the run charge by the
// capacity of the cell's own image.
constexpr int CutCharge = 256;
constexpr int CutRowCharge = 8;
constexpr int CellCharge = 1536;
constexpr int CellRunCharge = 4;

// Cyrillic without the few languages that have "i" or "j". The letters of all languages count that may stand on the
// line, but not the graphemes: a Russian figure, too, may be read as "I".
bool HasOnlyWideLetters(LanguageId language)
{
    const auto hasNarrowLetters = [](const CRecognitionLanguage& other) {
        return other.letters.find_first_of(u"IJijltІЈЇіјїΙι") != std::u16string::npos;
    };
    return language != 0 && GetLanguageWritingSystem(language) == WritingSystem::Cyrillic
           && std::ranges::none_of(CurrentParams().params.textLanguage.languages, hasNarrowLetters);
}

bool IsAtLineEnd(const CImageSplitter& cut)
{
    // Once the fragment is linked to the next line, its last cuts are no longer final but carry a
    // line break arc, so both forms have to be recognized.
    const auto isLineBreak = [](const CImageRecognizer& cell) { return cell.TopGrapheme() == "NewLine"_grid; };
    return cut.IsFinal() || cut.Cells().Find(isLineBreak) != nullptr;
}

void TestHyphen(const CImageRecognizer& cell, GridId hyphen, CLineEndTest& test)
{
    // The flags add up over all the cells tested, so one candidate can make the hyphen sure while
    // another makes it a possible dash.
    test.mayBeHyphen |= cell.HasReliableHyphen();
    // A hyphen merged from pieces counts as sure only if no gap is left inside it.
    test.isSureHyphen |= cell.TopGrapheme() == hyphen && cell.TopQuality() >= CellQuality::Good
                         && (!cell.result[0].Has(VariantFlag::Merged) || cell.GetInnerGapCount() < 1);
    test.isDash |= cell.TopGrapheme() == "--"_grid;
}

} // namespace

Vsk::rational GetLanguageWidthNorm(LanguageId language)
{
    // An x-height of 30 gives 24 here, and 20 for Latin or Hebrew below. An unknown language, 0,
    // gets three quarters.
    if (HasOnlyWideLetters(language))
        return { 4, 5 };
    const WritingSystem system = GetLanguageWritingSystem(language);
    const bool isNarrow = language != 0 && (system == WritingSystem::Latin || system == WritingSystem::Hebrew);
    return isNarrow ? Vsk::rational(2, 3) : Vsk::rational(3, 4);
}

CLineFragment::CLineFragment(const CFragmentOwner& owner, CFragmentImageInfo info, FragmentFlags flags,
                             const CLineFragment* reference)
    : info_(std::move(info)),
      flags_(flags),
      reference_(reference),
      position_(owner.position),
      language_(owner.language),
      expectedQuality_(owner.MeanQuality()),
      upperSpaceThreshold_(Line().SpaceThresholds().upper),
      lowerSpaceThreshold_(Line().SpaceThresholds().lower),
      strokeWidth_(Line().StrokeWidth())
{
    // The order matters: entering the piece sets the base row and text type that the stroke
    // measurement reads, and that may add Bold to the type with which the base line is then
    // estimated.
    EnterPiece();
    MeasureStrokes(owner);
    BlendBaseLine();
    EstimateLetterWidths();
}

void CLineFragment::EnterPiece()
{
    const CLineParams& line = Line().Params();
    ++position_.pieceOrdinal;
    // On a new line the base row restarts from the line's own, and the negative column says that
    // no letter has confirmed it yet. On the same line both carry over from the piece before.
    if (position_.lineNumber != line.lineNumber) {
        position_.lineNumber = line.lineNumber;
        position_.pieceOrdinal = 1;
        position_.baseRow = info_.isOnSecondBaseLine ? Line().BaseLines().second : Line().BaseLines().first;
        position_.baseX = -1;
    }
    // Taken afresh from the line, so that the boldness of the previous piece does not stick.
    position_.textType = line.textType;
    if (flags_.Has(FragmentFlag::Fax))
        position_.textType.Set(TextType::Fax);
    if (flags_.Has(FragmentFlag::Gothic))
        position_.textType.Set(TextType::Gothic);
}

void CLineFragment::MeasureStrokes(const CFragmentOwner& owner)
{
    if (GetTextType().HasAny(SpecialTextTypes))
        return;
    const CStrokeVerdict verdict =
        DetectBoldPiece(info_, position_.baseRow, { owner.superThin.wins, owner.superThin.losses });
    // Without a measured width the line's stroke width stays.
    strokeWidth_ = verdict.strokeWidth.value_or(strokeWidth_);
    looksThin_ = verdict.isSuperThin;
    if (verdict.isBold)
        position_.textType.Set(TextType::Bold);
}

// The base line carried from the last letter counts the more the nearer that letter is, a new measurement the more
// the wider its image is.
void CLineFragment::BlendBaseLine()
{
    const CLine& line = Line();
    const int h = line.XHeight();
    int measured = 0;
    int measuredWidth = 0;
    if (info_.isFirstPiece && line.AreBaseLinesMeasured()) {
        measured = info_.isOnSecondBaseLine ? line.BaseLines().second : line.BaseLines().first;
        measuredWidth = line.Image().Width();
    } else if (!Piece().isTrivial && Piece().Width() >= 4 * h) {
        // The estimate works in rows of the piece's image, so the offset is taken off the guess
        // and added back to the result.
        const CBaseLineGuess guess{ position_.baseRow - info_.offset.y, h, GetTextType() };
        measured = EstimateBaseLine(info_.image, guess) + info_.offset.y;
        measuredWidth = info_.image.Width();
    } else {
        // A piece too short to measure keeps the carried row unchanged.
        return;
    }
    // The confirmed column is the page's and is converted to the line image. When no letter has
    // confirmed the row, the end of the first gap takes its place.
    const int lastColumn = position_.baseX >= 0 ? position_.baseX - line.Params().left : line.Gaps().front().end;
    const int distance = std::max(1, Piece().left - lastColumn - h);
    constexpr int MaxWeight = 10;
    const int oldWeight = std::clamp(MaxWeight * h / distance, 1, MaxWeight);
    const int newWeight = std::clamp(measuredWidth / h, 1, MaxWeight);
    // With an x-height of 20 and the last letter 120 columns back, the distance is 100 and the old
    // weight 2. An image 200 wide has weight 10, so rows 40 and 46 blend to (80 + 460) / 12 = 45.
    position_.baseRow = (position_.baseRow * oldWeight + measured * newWeight) / (oldWeight + newWeight);
}

void CLineFragment::EstimateLetterWidths()
{
    const int h = Line().XHeight();
    typicalLetterWidth_ = (GetLanguageWidthNorm(language_) * h).Round();
    // An x-height of 32 gives 8 for wide letters and 4 otherwise, but never less than the gap
    // margin.
    narrowestLetterWidth_ = std::max(Vsk::RoundDivide(h, HasOnlyWideLetters(language_) ? 4 : 8), Line().GapMargin());
}

void CLineFragment::Split()
{
    BuildGraph();
    // The reference graph is valid only while the cells are being read, so the pointer must not
    // outlive the building.
    reference_ = nullptr;
    Finish();
}

void CLineFragment::BuildGraph()
{
    Start(CreateFirstSplitter());
    NumberCuts();
    MergePieces(*this);
}

void CLineFragment::NumberCuts()
{
    int number = 0;
    for (CImageSplitter& cut : Cuts())
        cut.number = number++;
}

void CLineFragment::Finish()
{
    if (isClosedEarly_) {
        // Only the way that got furthest counts, or the best path would gladly stop short.
        CGLDVertex& last = FindLastReachable();
        // Every other end is cleared first, which leaves the furthest vertex as the only one where
        // a path can stop.
        for (CImageSplitter& cut : Cuts())
            cut.ClearFinal();
        last.ClearArcs();
        last.SetFinal();
        // The bound includes absorbed cuts, so a graph that was closed early but still reached the
        // end of the piece does not count as truncated.
        isTruncated_ = static_cast<CImageSplitter&>(last).LastBound().Compare(EndBound()) != BoundOrder::Same;
    }
    Prune();
    // Nothing survived: the path stays empty, and the position keeps the row blended at the start.
    if (IsEmpty())
        return;
    position_.baseRow = LastCut()->BaseLine().row;
    position_.baseX = LastCut()->BaseLine().x;
    // Pruning may have removed cuts, so the numbers are made consecutive again.
    NumberCuts();
    for (CImageSplitter& cut : Cuts()) {
        // Composites and transferred arcs are settled before the recognition of the cells is
        // finished, and the best path is sought only after that. The spaces come last because they
        // lie along the path.
        PromoteComposites(cut);
        AdjustTransferredArcs(cut);
        for (CImageRecognizer& cell : cut.Cells())
            cell.FinishRecognition();
    }
    path_ = FindBestPath(*this);
    MarkSpaces();
}

bool CLineFragment::IsMemoryExhausted() const
{
    // Without spaces, a piece may be a whole line.
    if (GetTextType().Has(TextType::Cjk))
        return usedMemory_ > CjkMemoryLimit;
    // Each character is seven bars, which are all tried as letters of their own.
    if (GetTextType().Has(TextType::Cmc7))
        return usedMemory_ > Cmc7MemoryLimit;
    // The first matching type decides, so CJK text gets its large budget whatever other types are
    // set. Reaching a limit exactly does not yet exhaust it.
    return usedMemory_ > (GetTextType().Has(TextType::StackedMarks) ? StackedMarksMemoryLimit : MemoryLimit);
}

void CLineFragment::ChargeCut()
{
    // A line image of 50 rows makes each cut cost 256 + 400 = 656 bytes.
    usedMemory_ += CutCharge + CutRowCharge * Line().Image().Height();
}

int CLineFragment::ChargeCell(const CMetricImage& image)
{
    usedMemory_ += CellCharge + (image.IsEmpty() ? 0 : CellRunCharge * image.image.Capacity());
    // Serial numbers start at 0; an empty image costs only the fixed charge but still takes a
    // number.
    return cellCount_++;
}

void CLineFragment::CloseExhaustedGraph()
{
    // Finish sees this flag and looks for the furthest reachable vertex, since the one marked here
    // need not be reachable.
    isClosedEarly_ = true;
    LastVertex()->SetFinal();
}

CLineEndTest CLineFragment::FindLineEndHyphen() const
{
    // An empty graph, or ink lower than a third of the x-height, leaves all the flags false.
    CLineEndTest test;
    if (IsEmpty() || info_.image.GetBlackBounds().Height() < Line().XHeight() / 3)
        return test;
    if (CellEnvironment().isRightToLeft) {
        // In right-to-left text the end of the line is at the left, so only cells from the first
        // cut are tested, and not one that fills the whole piece.
        for (const CImageRecognizer& cell : FirstCut()->Cells())
            if (info_.joins.joinsPrevious && !cell.EndCut().IsFinal())
                TestHyphen(cell, "h_-"_grid, test);
        return test;
    }
    const GridId hyphen = Line().Params().textType.Has(TextType::Gothic) ? "g_="_grid : "-"_grid;
    // Starts at the second cut, so a cell that begins the piece is never taken for its closing
    // hyphen.
    for (const CImageSplitter& cut : CVertexRange<CImageSplitter>(FirstVertex()->Next())) {
        for (const CImageRecognizer& cell : cut.Cells())
            if (IsAtLineEnd(cell.EndCut()))
                TestHyphen(cell, hyphen, test);
    }
    return test;
}

void CLineFragment::LinkToNextFragment(CImageSplitter& target)
{
    VSK_ASSERT(!IsEmpty());
    for (CImageSplitter& cut : Cuts()) {
        if (cut.IsFinal()) {
            cut.ClearFinal();
            // The cell has an empty image and its reading is supplied here at full quality, so
            // there is nothing to recognize. Each final cut gets its own arc, which keeps every
            // ending of the piece connected to the next line.
            CImageRecognizer& lineBreak = cut.AddArc(cut.CreateArcWithImage({}), target);
            lineBreak.result.AddVariant(CRecVariant("NewLine"_grid, CellQuality::Perfect, VariantFlag::Substituted));
            lineBreak.FinishRecognition();
            cut.space = {};
        }
    }
    target.space = {};
}

void CLineFragment::AddForcedCut(const CImageSplitter& cut)
{
    const int column = Line().Params().left + cut.Cut().Left();
    // The columns stay sorted and free of duplicates, which the binary search for the next one
    // needs. A line that starts at page column 100 with a cut at 40 stores 140.
    const auto place = std::ranges::lower_bound(forcedCuts_, column);
    if (place == forcedCuts_.end() || *place != column)
        forcedCuts_.insert(place, column);
}

std::optional<int> CLineFragment::FindForcedCutAfter(int column) const
{
    // Strictly to the right: asking with 140 skips a forced cut at 140, so a caller can step on
    // from the one it last got.
    const auto found = std::ranges::upper_bound(forcedCuts_, column);
    return found != forcedCuts_.end() ? std::optional(*found) : std::nullopt;
}

} // namespace Kestrel
