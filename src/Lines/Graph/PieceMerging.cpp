/*
 * Joins neighbouring cells whose readings are pieces of one grapheme into a spanning cell that
 * carries the merged reading. The cuts are walked from the last to the first: the cells that start
 * at a cut are first tried as left pieces, then stored as possible right pieces for the cuts
 * before it. A rule from the general table or the Korean one must fit the geometry and flags of
 * both pieces, the alphabet and sometimes a cached result before its merge gets a quality. A
 * merged reading is extended at once with a further piece, so letters of three pieces come about
 * by recursion.
 */
#include "Graphemes/Cjk/KoreanMergeTable.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/CompoundGraphemes.h"
#include "Lines/Graph/GraphPasses.h"
#include "Lines/Graph/GraphemeMergeTable.h"
#include "Lines/Graph/KoreanMerging.h"
#include "Lines/Graph/LineFragment.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

namespace {

using enum MergeCondition;

const Vsk::CCacheSetup<bool> UseStructMergeEstimations("Kestrel\\Structural", "UseStructMergeEstimations2", false);

// How far behind a cell's best variant one may be and still take part.
constexpr int MaxQualityLag = 15;
// Extend starts with a count of 1 and Apply passes on one more, so a chain takes at most two right
// pieces after its first piece.
constexpr int MaxJunctions = 2;
// With a structural estimate below this, the pieces are not the letter.
constexpr int LeastApprovingEstimate = -15;

// One reading of a cell, as a piece of a letter.
struct CPiece {
    // Not owned; the cell belongs to the graph.
    CImageRecognizer* cell = nullptr;
    // What the merge table is searched by; it may differ from the variant's own grapheme.
    GridId representative = NoGrid;
    int quality = 0;
    VariantFlags flags;
};

// The conditions that a rule must have and must not have to hold for two pieces.
struct CSituation {
    MergeConditions needed;
    MergeConditions forbidden;

    // Makes the match exact in both directions: with a superscript on the left a rule must have
    // LeftRaised, and without one it must not.
    void Require(MergeCondition condition, bool isTrue) { (isTrue ? needed : forbidden).Set(condition); }
    bool Allows(MergeConditions rule) const { return rule.HasAll(needed) && !rule.HasAny(forbidden); }
};

// The "Only" conditions are limits that a rule sets itself, so they are forbidden where the
// situation breaks them. The "May" conditions are permissions, so they are needed where the
// situation calls for them and do no harm elsewhere. At an x-height of 20 a gap of 6 exceeds 5 and
// rules out the rules with OnlyNarrowGap, but no others.
CSituation DescribeSituation(const CPiece& left, const CPiece& right)
{
    const CImageSplitter& junction = left.cell->EndCut();
    CSituation situation;
    situation.forbidden.Set(OnlyNarrowGap, junction.GetGapWidth() > junction.Line().XHeight() / 4)
        .Set(OnlyItalic, !left.cell->GetTextType().Has(TextType::Italic))
        .Set(OnlyThroughInk, !junction.CrossesInk())
        .Set(OnlyCleanStart, left.cell->StartCut().CrossesInk())
        .Set(OnlyCleanEnd, right.cell->EndCut().CrossesInk());

    const CVerticalMismatch mismatch = left.cell->CompareVerticalExtent(*right.cell);
    situation.needed.Set(TopsMayDiffer, mismatch.topsDiffer)
        .Set(BottomsMayDiffer, mismatch.bottomsDiffer)
        .Set(RightMayBeMerged, right.flags.Has(VariantFlag::Merged));

    situation.Require(LeftRaised, left.flags.Has(VariantFlag::Superscript));
    situation.Require(LeftLowered, left.flags.Has(VariantFlag::Subscript));
    situation.Require(RightRaised, right.flags.Has(VariantFlag::Superscript));
    situation.Require(RightLowered, right.flags.Has(VariantFlag::Subscript));
    return situation;
}

bool IsTrained(const CImageRecognizer& cell)
{
    // Only the first variant is looked at, and a cell without results counts as untrained.
    return !cell.result.empty() && cell.result[0].Has(VariantFlag::Trained);
}

bool IsApplicable(const CGraphemeMergeEntry& rule, const CImageRecognizer& left, const CImageRecognizer& right)
{
    // What a person has labelled is merged only into graphemes that really consist of two.
    const auto isThisRule = [&](const CCompoundGrapheme& compound) {
        return compound.left == rule.first && compound.right == rule.second;
    };
    if ((IsTrained(left) || IsTrained(right)) && std::ranges::none_of(FindCompoundGraphemes(rule.merged), isThisRule))
        return false;
    // The cached reading must come from a cell that spans exactly the two pieces: it starts at the
    // left piece's start cut and ends at the right piece's end cut.
    const auto isCachedWhole = [&](const CImageRecognizer& cell) {
        return cell.Target() == right.Target() && cell.cacheVariant.grid == rule.merged
               && cell.cacheVariant.quality >= CellQuality::Poor;
    };
    return CurrentParams().alphabet.Has(rule.merged)
           && (!rule.conditions.Has(OnlyCached) || left.StartCut().Cells().Find(isCachedWhole) != nullptr);
}

// What a script adds to the quality of the merged reading; 0 when there is none for the rule.
int GetStructuralEstimate(const CGraphemeMergeEntry& rule, const CImageRecognizer& left, const CImageRecognizer& right)
{
    // The setting is off by default, and then the rule's bonus decides without any script.
    if (!rule.conditions.Has(Structural) || !UseStructMergeEstimations.Get())
        return 0;
    const std::u16string module = u"estimate_substitution_" + GetGridName(rule.first) + u'_' + GetGridName(rule.second)
                                  + u"_for_" + GetGridName(rule.merged);
    const CImageSplitter& start = left.StartCut();
    // The script sees the whole letter, cut out from the start of the left piece to the end of the
    // right one, beside the two pieces themselves.
    const CRecognizerImage whole(
        ComputeGraphBounds(start.Cut(), right.EndCut().Cut(), start.BaseLine().row, CellCheck::None));
    const CRecognizerStores stores = CRecognizerStores::ForTextType(left.GetTextType());
    const std::optional<CFixedNumber> estimate = stores.structural->CallFunctionOfPieces(
        { module, u"оценить_подстановку" }, stores.Subject(whole), left.RecognizerImage(), right.RecognizerImage());
    // A call that yields nothing counts as 0, which neither changes the quality nor falls below
    // LeastApprovingEstimate.
    return estimate ? estimate->Round() : 0;
}

// Cells between the same two cuts can cover different rows, so top and bottom are compared as
// well. Returns null when there is no such cell.
CImageRecognizer* FindCell(const CImageSplitter& start, const CImageSplitter& end, const CRect& rows)
{
    return start.Cells().Find([&](const CImageRecognizer& cell) {
        return cell.Target() == &end && cell.Image().rect.top == rows.top && cell.Image().rect.bottom == rows.bottom;
    });
}

class CPieceMerger {
public:
    // The list is indexed by cut number, and the last cut's own number must be a valid index too.
    explicit CPieceMerger(CLineFragment& fragment) : fragment_(fragment), secondPieces_(fragment.LastCut()->number + 1)
    {
    }

    // From the end backwards, so that the second piece of a merge may itself be merged.
    void Run()
    {
        for (CImageSplitter* cut = fragment_.LastCut(); cut != nullptr; cut = cut->PreviousCut()) {
            if (cut->State() == DevelopmentState::Developed) {
                // Merging comes before collecting, so that the merged cells that start here are
                // among the right pieces offered to earlier cuts.
                MergeFromCut(*cut);
                CollectSecondPieces(*cut);
            }
        }
    }

private:
    // Visits the readings close enough to the best one: with a top quality of 90 a variant of 75
    // takes part and one of 74 does not. Closed and reshaped cells give no pieces at all.
    template <class TVisitor>
    void ForEachPiece(CImageRecognizer& cell, TVisitor visit) const
    {
        if (!cell.IsOpen() || cell.state.isReshaped)
            return;
        for (const CRecVariant& variant : cell.result)
            if (cell.TopQuality() - variant.quality <= MaxQualityLag)
                visit(CPiece{ &cell, table_.Representative(variant.grid), variant.quality, variant.flags });
    }

    void CollectSecondPieces(const CImageSplitter& cut)
    {
        // The list of a sure cut stays empty, so Extend finds nothing there and no merge reaches
        // across it.
        if (cut.GetCutKind() == CutKind::Sure)
            return;
        for (CImageRecognizer& cell : cut.Cells()) {
            ForEachPiece(
                cell,
                [&](const CPiece& piece) {
                    if (table_.IsSecondPiece(piece.representative)
                        || (isKorean_ && KoreanMerging::CanEnd(piece.representative)))
                        secondPieces_[cut.number].push_back(piece);
                });
        }
    }

    // Recognition of the new cells continues only after all rules have been tried from this cut.
    // Some of them may have been rejected by then, hence the check for open ones. The arcs are
    // sorted last, when the cells have their final results.
    void MergeFromCut(CImageSplitter& cut)
    {
        mergedCells_.clear();
        for (CImageRecognizer& cell : cut.Cells())
            TryMergeRules(cell);
        for (auto cell = mergedCells_.rbegin(); cell != mergedCells_.rend(); ++cell)
            if ((*cell)->IsOpen())
                (*cell)->ContinueRecognition();
        cut.SortArcs();
    }

    void TryMergeRules(CImageRecognizer& cell)
    {
        ForEachPiece(
            cell,
            [&](const CPiece& piece) {
                // Merged readings are skipped here because Apply extends them itself with the
                // junction count carried on; starting them again at 1 would get round
                // MaxJunctions.
                if (!piece.flags.Has(VariantFlag::Merged))
                    Extend(piece, 1);
            });
    }

    // Pairs one left piece with all the right pieces stored at its end cut, and calls itself again
    // through Apply. The gap may be at most two thirds of the x-height: at 30 a gap of 20 passes
    // and 21 does not.
    void Extend(const CPiece& left, int junctionCount)
    {
        const CImageSplitter& junction = left.cell->EndCut();
        const bool canStart = table_.IsFirstPiece(left.representative)
                              || (isKorean_ && KoreanMerging::CanStart(left.representative, isColumn_));
        if (!canStart || junctionCount > MaxJunctions || fragment_.IsMemoryExhausted()
            || junction.GetGapWidth() > 2 * fragment_.Line().XHeight() / 3)
            return;
        // The junction lies behind the cut being merged, so its list is already complete, and
        // nothing is appended to it during this loop.
        for (const CPiece& right : secondPieces_[junction.number]) {
            const GridId second = isKorean_ ? GetKoreanReading(right) : right.representative;
            // A pair that counts as Hangul is left to KoreanMerging alone; without a rule there it
            // is not tried against the general table.
            if (isKorean_ && KoreanMerging::IsHangul(left.representative, second)) {
                if (const auto rule = KoreanMerging::FindRule(left.representative, second, isColumn_))
                    Apply(*rule, left, right, junctionCount);
                continue;
            }
            for (const CGraphemeMergeEntry& rule : table_.FindPairEntries(left.representative, second))
                Apply(rule, left, right, junctionCount);
        }
    }

    // A European shape that ends a CJK character is taken for the letter of Hangul that it resembles.
    GridId GetKoreanReading(const CPiece& piece) const
    {
        // The end must be free of ink and followed by at least one CJK cell, otherwise the shape
        // keeps its own reading. A piece with no cell behind it is therefore never converted.
        const CImageSplitter& end = piece.cell->EndCut();
        const bool endsCharacter = !end.CrossesInk() && end.Cells().Find([](const CImageRecognizer& next) {
            return next.script == EuropeanOrCjk::Cjk;
        });
        return endsCharacter ? KoreanMergeTable::Lookup(piece.representative).grid : piece.representative;
    }

    // The cheap checks on flags and geometry run before the search for compounds and cached cells,
    // and the script runs last.
    void Apply(const CGraphemeMergeEntry& rule, const CPiece& left, const CPiece& right, int junctionCount)
    {
        if (right.cell->state.isTransferred || !DescribeSituation(left, right).Allows(rule.conditions)
            || !IsApplicable(rule, *left.cell, *right.cell))
            return;
        const int bonus = (left.cell->EndCut().CrossesInk() ? rule.inkBonus : rule.cleanBonus)
                          + (isCjk_ ? KoreanMerging::GetAdjustment(*left.cell, *right.cell) : 0);
        const int estimate = GetStructuralEstimate(rule, *left.cell, *right.cell);
        // The spanning cell is still made, so that it can be recognized on its own, but it gets no
        // merged reading and is not extended.
        if (estimate < LeastApprovingEstimate) {
            AddMergedReading(*left.cell, *right.cell, rule.merged, std::nullopt);
            return;
        }
        // A good estimate makes up for the rule's penalty, and for no more.
        const int adjustment = bonus + std::min(estimate, std::max(-bonus, 0));
        // Two perfect pieces without an adjustment give a perfect whole, and what each lacks adds
        // up. With a bonus of -10 an estimate of 25 counts as 10 and the adjustment is 0; with a
        // bonus of 5 it counts as 0, while an estimate of -8 leaves -3.
        const int quality = std::max(0, left.quality + right.quality + adjustment - CellQuality::Perfect);
        CImageRecognizer& merged = AddMergedReading(*left.cell, *right.cell, rule.merged, quality);
        if (isKorean_ && merged.IsOpen() && KoreanMerging::IsOnlyBeginning(*left.cell, rule.merged, quality))
            left.cell->Reject();
        // Extension goes on even if the merged cell was rejected, since a poor intermediate shape
        // may still lead to a good letter of three pieces. The empty flags make it count as
        // neither raised nor lowered.
        Extend({ &merged, table_.Representative(rule.merged), quality, {} }, junctionCount + 1);
    }

    // Without a quality the cell is made, but not read as the grapheme.
    CImageRecognizer& AddMergedReading(const CImageRecognizer& left, const CImageRecognizer& right, GridId grapheme,
                                       std::optional<int> quality)
    {
        // The cell may have existed before and been closed, so it is reopened before the reading
        // is added. A reading that AddScaledVariant accepts can make the cell a first piece, so
        // the rules are tried on it at once.
        CImageRecognizer& cell = GetSpanningCell(left, right);
        if (quality) {
            cell.Reopen();
            if (cell.AddScaledVariant(grapheme, *quality, left.EndCut()))
                TryMergeRules(cell);
        }
        // Several rules can lead to the same cell, and it must be listed once or its recognition
        // would be continued twice.
        if (std::ranges::find(mergedCells_, &cell) == mergedCells_.end())
            mergedCells_.push_back(&cell);
        // Closes the cell again when it has no reading or its readings are too poor for the start
        // cut.
        if (cell.result.empty() || !cell.StartCut().PassesQualityTest(cell))
            cell.Reject();
        return cell;
    }

    static CImageRecognizer& GetSpanningCell(const CImageRecognizer& left, const CImageRecognizer& right)
    {
        CImageSplitter& start = left.StartCut();
        CImageSplitter& end = right.EndCut();
        // Looks first with the union of the two boxes, which saves making an arc. The arc made may
        // turn out to cover other rows, so the search is repeated with its real box; if that finds
        // a cell, the new arc is discarded.
        if (CImageRecognizer* existing = FindCell(start, end, left.Image().rect | right.Image().rect))
            return *existing;
        std::unique_ptr<CImageRecognizer> spanning = start.CreateSpanningArc(left, right);
        if (CImageRecognizer* existing = FindCell(start, end, spanning->Image().rect))
            return *existing;
        CImageRecognizer& added = start.AddArc(std::move(spanning), end);
        added.RecognizeWithUserPatterns();
        return added;
    }

    // The order of these members matters: the constants below are initialised from fragment_, and
    // isKorean_ from isCjk_.
    CLineFragment& fragment_;
    const CGraphemeMergeTable& table_ = CGraphemeMergeTable::Get();
    const bool isCjk_ = fragment_.Line().IsCjkLine();
    const bool isKorean_ = isCjk_ && CurrentParams().languages.korean;
    const bool isColumn_ = fragment_.Line().Params().flags.Has(LineFlag::VerticalCjk);
    // By the number of the cut at which they start.
    std::vector<std::vector<CPiece>> secondPieces_;
    // Holds only the cells of the cut in hand; MergeFromCut empties it each time.
    std::vector<CImageRecognizer*> mergedCells_;
};

} // namespace

// The fragment must have a last cut, because the merger sizes its lists by that cut's number.
void MergePieces(CLineFragment& fragment)
{
    CPieceMerger(fragment).Run();
}

} // namespace Kestrel
