#include "Training/CandidateRules.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Shapes/CompoundGraphemes.h"
#include "Lines/Graph/LineFragment.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {
namespace {

// A reading as poor as this is none.
constexpr int WorthlessQuality = 10;
// A whole letter beats its own first part unless their qualities differ by more.
constexpr int MaxCompoundLag = 10;
// A reading is in doubt unless it leads the next by this.
constexpr int SafeLead = 5;

bool IsTrained(const CImageRecognizer& cell)
{
    return !cell.result.empty() && cell.result[0].Has(VariantFlag::Trained);
}

// Empty when the user patterns have not read the cell.
std::optional<bool> IsLabelledItalic(const CImageRecognizer& cell)
{
    if (cell.result.empty() || !cell.result[0].flags.HasAny({ VariantFlag::Cache, VariantFlag::Trained }))
        return {};
    return cell.result[0].style.Has(LabelStyle::Italic);
}

// As a double quote is to an apostrophe.
bool IsWholeOf(const CImageRecognizer& whole, const CImageRecognizer& part)
{
    if (whole.TopGrapheme() == NoGrid || std::abs(whole.TopQuality() - part.TopQuality()) > MaxCompoundLag
        || part.EndCut().Cut().Compare(whole.EndCut().Cut()) != BoundOrder::Before)
        return false;
    const auto compounds = FindCompoundGraphemes(whole.TopGrapheme());
    return std::ranges::find(compounds, part.TopGrapheme(), &CCompoundGrapheme::left) != compounds.end();
}

enum class LanguageRank { Foreign, Possible, Known };

LanguageRank RankInLanguage(const CImageRecognizer& cell)
{
    if (cell.TopQuality() <= WorthlessQuality || !CurrentParams().alphabet.Has(cell.TopGrapheme()))
        return LanguageRank::Foreign;
    return cell.HasReliableCacheVariant() ? LanguageRank::Known : LanguageRank::Possible;
}

bool Beats(const CImageRecognizer& challenger, const CImageRecognizer& best)
{
    const auto merits = [](const CImageRecognizer& cell, const CImageRecognizer& rival) {
        return std::tuple(IsTrained(cell), !cell.state.isReshaped, IsWholeOf(cell, rival), RankInLanguage(cell));
    };
    const auto order = merits(challenger, best) <=> merits(best, challenger);
    return order != 0 ? order > 0 : !challenger.IsWorseThan(best);
}

// A word is seldom italic in part, so one of its letters is probably read by a wrong pattern.
bool DiffersInSlantFromItsWord(const CImageRecognizer& cell)
{
    const bool isItalic = IsLabelledItalic(cell).value_or(false);
    for (const CImageSplitter* cut = cell.Fragment().FirstCut(); cut != cell.Source();) {
        const CImageRecognizer* const chosen = cut->Cells().Find([](const CGLDArc& arc) { return arc.IsOpen(); });
        if (!chosen)
            return false;
        if (IsLabelledItalic(*chosen).value_or(isItalic) != isItalic)
            return true;
        cut = &chosen->EndCut();
    }
    return false;
}

} // namespace

const CImageRecognizer& ChooseBestCandidate(CCandidates candidates)
{
    const CImageRecognizer* best = candidates.front();
    for (const CImageRecognizer* const challenger : candidates.subspan(1))
        if (Beats(*challenger, *best))
            best = challenger;
    return *best;
}

bool IsTrainingNeeded(CCandidates candidates)
{
    if (candidates.size() != 1)
        return !candidates.empty();
    const CImageRecognizer& cell = *candidates.front();
    const bool hasRival = cell.result.GetCount() > 1 && cell.TopQuality() - cell.result[1].quality < SafeLead;
    return cell.TopQuality() < CellQuality::Good || hasRival || IsTrained(cell) || DiffersInSlantFromItsWord(cell);
}

} // namespace Kestrel
