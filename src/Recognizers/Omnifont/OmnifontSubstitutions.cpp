// The stages of the omnifont recognizer that widen a result with what its graphemes are known to be mistaken for.
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Patterns/Cache/Cache.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"
#include "Recognizers/Omnifont/Qualities.h"
#include "Recognizers/Substitutions/StandardSubstitutions.h"

namespace Kestrel {

namespace {

// A variant with neither flag, such as one that is merely a substitute, gives rise to no raster
// substitutions.
constexpr VariantFlags RasterAnswerFlags{ VariantFlag::Cache, VariantFlag::Raster };

// The tables name all bullets by this one.
GridId GetTableGrapheme(GridId grid)
{
    return GeometricSymbolGrids().Has(grid) ? "blt"_grid : grid;
}

// Flat, and clear of both the base line and the top of the small letters.
bool IsDashLike(const CMetricImage& cell)
{
    // With an xHeight of 20, a cell 6 high and 5 wide whose top is 12 above the base line passes.
    // At 7 high it fails, since 21 is not below 20.
    return cell.Height() < cell.baseLineOffset && cell.baseLineOffset < cell.xHeight
           && 3 * cell.Height() <= 4 * cell.Width() && 3 * cell.Height() < cell.xHeight;
}

ScriptPosition GetPosition(const CSubstitution& entry, std::uint32_t superscript, std::uint32_t subscript)
{
    // An entry that carries both bits counts as a superscript. The masks let one function read
    // both the source and the target position.
    if ((entry.conditions & superscript) != 0)
        return ScriptPosition::Superscript;
    return (entry.conditions & subscript) != 0 ? ScriptPosition::Subscript : ScriptPosition::Normal;
}

} // namespace

std::uint32_t COmnifontCharRecognizer::GetUnmetConditions() const
{
    using Condition = SubstitutionCondition;
    const TextTypes type = request_.textType;
    const CellContexts context = request_.context;
    // An entry applies when none of its condition bits is in the returned mask. The bits for
    // source and target positions are not listed, so they never block an entry here, and
    // AddPenaltySubstitutions has to test them itself. A condition on a cut and its clean
    // counterpart exclude each other, so one of the two is unmet for every cell.
    const std::pair<std::uint32_t, bool> conditions[] = {
        { Condition::Italic, type.Has(TextType::Italic) },
        { Condition::Bold, type.Has(TextType::Bold) },
        { Condition::Underline, type.Has(TextType::Underline) },
        { Condition::SecondUnderline, type.Has(TextType::SecondUnderline) },
        { Condition::StartCutCrossesInk, context.Has(CellContext::StartCutCrossesInk) },
        { Condition::EndCutCrossesInk, context.Has(CellContext::EndCutCrossesInk) },
        { Condition::CleanStartCut, !context.Has(CellContext::StartCutCrossesInk) },
        { Condition::CleanEndCut, !context.Has(CellContext::EndCutCrossesInk) },
        { Condition::WideGapBefore, context.Has(CellContext::WideGapBefore) },
        { Condition::WideGapAfter, context.Has(CellContext::WideGapAfter) },
    };
    std::uint32_t unmet = 0;
    for (const auto& [condition, holds] : conditions)
        unmet |= holds ? 0 : condition;
    return unmet;
}

COmnifontCharRecognizer::CCandidates COmnifontCharRecognizer::CollectSubstitutionCandidates() const
{
    // Testing the quality first keeps an empty result from being asked for its front.
    if (BestQuality() < GoodConfidence || !result_.front().flags.HasAny(RasterAnswerFlags))
        return {};
    const GridId leader = result_.front().grid;
    // No list of look-alikes can be trusted for this leader, so RecognizeOmnifont is told to
    // compare with all patterns.
    if (!GraphemesWithKnownConfusions().Has(leader))
        return { {}, true };

    CCandidates candidates;
    const std::uint32_t unmet = GetUnmetConditions();
    for (const CSubstitution& entry : GetStandardSubstitutions(leader)) {
        if ((entry.conditions & unmet) != 0)
            continue;
        // One bullet entry stands for the whole set of geometric symbols, cut down to the
        // alphabet.
        if (entry.to == "blt"_grid)
            candidates.graphemes |= GeometricSymbolGrids() & *request_.alphabet;
        else if (request_.alphabet->Has(entry.to))
            candidates.graphemes.Add(entry.to);
    }
    return candidates;
}

void COmnifontCharRecognizer::CheckCandidatesInCache(const CGridSet& candidates)
{
    if (!Has(RecognizerMode::Cache) || candidates.IsEmpty())
        return;
    // Learning stays off, so the matches kept with the image can serve again and this side
    // question teaches the cache nothing.
    const CRecVariant* const match = MatchCache(candidates, CacheLearning::Off);
    // A tie leaves the reference alone, unlike in CompleteResult.
    if (match && match->quality > reference_.quality)
        reference_ = *match;
}

void COmnifontCharRecognizer::AddRasterSubstitutions()
{
    const std::uint32_t unmet = GetUnmetConditions();
    CGridSet added;
    // The count is fixed beforehand, so the substitutes appended below are not widened in their
    // turn.
    for (int index = 0, count = result_.GetCount(); index < count; ++index) {
        // Copied, because appending may move the variants.
        const int quality = result_[index].quality;
        if (quality < MinVariantConfidence || !result_[index].flags.HasAny(RasterAnswerFlags))
            continue;
        for (const CSubstitution& entry : NewVariantSubstitutions().GetEntries(result_[index].grid)) {
            if ((entry.conditions & unmet) == 0 && request_.alphabet->Has(entry.to)) {
                added.Add(entry.to);
                // The weight is added with its sign: -10 would turn a quality of 60 into 50.
                result_.emplace_back(entry.to, quality + entry.weight, VariantFlag::Substituted);
            }
        }
    }
    // Asked once for all substitutes and after the loop, as the cache appends variants too.
    CheckCandidatesInCache(added);
}

void COmnifontCharRecognizer::AddPenaltySubstitutions()
{
    if (!Has(RecognizerMode::PenaltySubstitutions))
        return;
    using Condition = SubstitutionCondition;
    const std::uint32_t unmet = GetUnmetConditions();
    for (int index = 0, count = result_.GetCount(); index < count; ++index) {
        // A variant at exactly MinVariantConfidence is passed over here, while the raster
        // substitutions still accept it.
        if (result_[index].quality <= MinVariantConfidence)
            continue;
        for (const CSubstitution& entry : PenaltySubstitutions().GetEntries(GetTableGrapheme(result_[index].grid))) {
            // Taken anew for each entry, because the append at the end of the last round may have
            // moved the variants.
            const CRecVariant& source = result_[index];
            const ScriptPosition position = GetPosition(entry, Condition::ToSuperscript, Condition::ToSubscript);
            // The entry must start from the position in which the source was read. A dash on the
            // normal line must also look like one, whereas a shifted dash is not tested.
            if ((entry.conditions & unmet) != 0 || !request_.alphabet->Has(entry.to)
                || GetPosition(entry, Condition::FromSuperscript, Condition::FromSubscript)
                       != source.GetScriptPosition()
                || (entry.to == "-"_grid && position == ScriptPosition::Normal && !IsDashLike(Cell())))
                continue;
            CRecVariant substitute(entry.to, source.quality + entry.weight, VariantFlag::Substituted);
            substitute.SetScriptPosition(position);
            substitute.attribute = source.attribute;
            result_.push_back(substitute);
        }
    }
    // Brings the substitutes into the order by quality and joins those whose grapheme was there
    // before.
    result_.MergeAndPrune(MinVariantConfidence);
}

} // namespace Kestrel
