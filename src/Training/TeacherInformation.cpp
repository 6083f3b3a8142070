/*
 * Keeps the choice made in one training step: which ink of a line is one character, and what
 * grapheme, name and styles it gets. The constructor orders the candidate cells and selects the
 * proposed one; stepping or drawing a rectangle later replaces the selection and proposes a name
 * afresh, so a name that was set lasts only until the selection changes. SetName looks for a
 * grapheme for the given text, and GetLabel joins the outcome into a pattern label. Rectangles
 * exchanged with the dialog are relative to the window, the black bounds of the line, while those
 * of cells are relative to the line itself.
 */
#include "Training/TeacherInformation.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Patterns/Cache/Cache.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Training/Bitmaps.h"
#include "Training/TrainingTools.h"

#include <algorithm>

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<int> NotTrainedImageColor("Kestrel\\Training", "NotTrainedImageColor", 0xC0C0C0);
// Names are those of graphemes, such as "a1", and not text.
const Vsk::CCacheSetup<bool> GraphemesTrainingMode("Kestrel\\Training", "GraphemesTrainingMode", false);

// A reading that is farther behind the best one is not proposed as the name.
constexpr int MaxProposalLag = 15;

// The place of a cell in the order of the candidates.
struct CPlace {
    // Compared from first to last, so the right edge decides before the height: a cell that ends
    // at column 40 comes before one that ends at 52, however tall it is.
    std::array<int, 4> sides;
    // Tells apart cells with equal rectangles whose end cuts run differently. It stays empty for a
    // bare rectangle, which therefore sorts before a cell with the same sides and a cut that has
    // crossings.
    std::vector<int> endColumns;

    explicit CPlace(const CRect& rect) : sides{ rect.right, rect.Height(), rect.bottom, rect.left } {}
    explicit CPlace(const CSelectedCell& cell) : CPlace(cell.image.rect)
    {
        for (const CRLEBound::CCrossing& crossing : cell.end->Cut().Bound().Crossings())
            endColumns.push_back(crossing.x);
    }
    auto operator<=>(const CPlace&) const = default;
};

CPlace PlaceOf(const CImageRecognizer* cell)
{
    return CPlace(CSelectedCell::Of(*cell));
}

// The label by which the user patterns read the variant, or else one made up from it. Only a person gives styles.
CCachePatternLabel GetLabelOf(const CRecVariant& variant)
{
    if (variant.Has(VariantFlag::Cache)) {
        // A pattern may carry several labels, so the one for the variant's own grapheme is looked
        // up. When there is none, the label is made up below as for other variants.
        const CCachePatternLabels& labels = Vsk::Current<CCache>().GetLabels(variant.cache.patternId);
        if (const auto label = std::ranges::find(labels, variant.grid, &CCachePatternLabel::grid);
            label != labels.end())
            return *label;
    }
    return { .grid = variant.grid,
             .position = variant.Has(VariantFlag::Trained) ? variant.GetScriptPosition() : ScriptPosition::Normal,
             .style = variant.style,
             .letterCase = variant.letterCase };
}

// An unknown name, a grapheme outside the current alphabet and an excluded one all end as NoGrid.
GridId FindGraphemeByItsName(std::u16string_view name)
{
    const GridId grapheme = FindGridByUnicodeName(name).value_or(NoGrid);
    return CurrentParams().alphabet.Has(grapheme) && !ExcludedGraphemes().Has(grapheme) ? grapheme : NoGrid;
}

} // namespace

CTeacherInformation::CTeacherInformation(CTeachImageSplitter& cut, CCandidates candidates,
                                         const CImageRecognizer& proposed, CPatternStyles styles,
                                         ITrainingMessages* messages)
    : cut_(cut),
      messages_(messages),
      candidates_(candidates.begin(), candidates.end()),
      window_(cut.Line().Image().GetBlackBounds()),
      styles_(styles)
{
    // The repeats must be neighbours for the removal below. As the sort is stable, the first given
    // of several equal cells is the one that stays.
    std::ranges::stable_sort(candidates_, {}, PlaceOf);
    const auto isRepeat = [](const auto* first, const auto* second) { return PlaceOf(first) == PlaceOf(second); };
    candidates_.erase(std::unique(candidates_.begin(), candidates_.end(), isRepeat), candidates_.end());
    // The proposed cell may itself have been dropped as a repeat. That does no harm, because the
    // neighbours are found by place and not by pointer.
    Select(&proposed);
}

CBitmap CTeacherInformation::CreateImageBitmap() const
{
    const CRLEImage& line = cut_.Line().Image();
    CBitmap bitmap = CreateWhiteBitmap(window_.Width(), window_.Height());
    // The whole line goes first in the muted colour, and the selection is then painted over it.
    // With a window that starts at (10, 4), a line rectangle at (0, 0) is painted from (-10, -4).
    PaintInk(bitmap, line, ToWindow(line.Rect()).TopLeft(), NotTrainedImageColor.Get());
    PaintInk(bitmap, selection_.image.image, GetSelectionRect().TopLeft(), BlackColor);
    return bitmap;
}

CRect CTeacherInformation::GetAllowedRect() const
{
    const CRLEImage& line = cut_.Line().Image();
    // The selection may grow to the right only as far as the fragment reaches. Its left edge is
    // kept, and the full height of the line is open to it.
    const int right = std::min(line.Width(), cut_.Fragment().EndBound().Left());
    return ToWindow({ selection_.image.rect.left, 0, right, line.Height() });
}

const CImageRecognizer* CTeacherInformation::FindPrevious() const
{
    // A drawn selection need not be among the candidates, so the search is by order. With right
    // edges 20, 30 and 40 and a selection that ends at 35, the previous one is 30 and the next is
    // 40.
    const auto notBefore = std::ranges::lower_bound(candidates_, CPlace(selection_), {}, PlaceOf);
    return notBefore == candidates_.begin() ? nullptr : notBefore[-1];
}

const CImageRecognizer* CTeacherInformation::FindNext() const
{
    // The upper bound steps over a candidate equal to the selection, which would otherwise be its
    // own successor.
    const auto after = std::ranges::upper_bound(candidates_, CPlace(selection_), {}, PlaceOf);
    return after == candidates_.end() ? nullptr : *after;
}

void CTeacherInformation::Select(const CImageRecognizer* candidate)
{
    // Null arrives here when a step is asked for at either end of the list, so HasPrevious or
    // HasNext has to be asked first.
    VSK_ASSERT(candidate);
    selection_ = CSelectedCell::Of(*candidate);
    ProposeName(candidate->result);
}

void CTeacherInformation::SetSelectionRect(const CRect& rect)
{
    // Undoes ToWindow, since the cut works in the coordinates of the line.
    const CRect inLine = rect.Shifted(window_.left, window_.top);
    if (std::optional<CSelectedCell> drawn = cut_.Select(inLine)) {
        selection_ = std::move(*drawn);
        const std::unique_ptr<CImageRecognizer> cell = cut_.Read(selection_);
        ProposeName(cell->result, cell->cacheVariant);
    } else {
        // Without ink in the rectangle, the first candidate that is not before it is taken, or the
        // last one if all are before it. This needs at least one candidate.
        const auto nearest = std::ranges::lower_bound(candidates_, CPlace(inLine), {}, PlaceOf);
        Select(nearest == candidates_.end() ? candidates_.back() : *nearest);
    }
}

void CTeacherInformation::ProposeName(const CCompactRecResult& result, const CRecVariant& reference)
{
    name_.clear();
    grapheme_ = NoGrid;
    // The reference is preferred only if it agrees with the best reading on the grapheme. If it
    // yields no name, the readings are tried in turn.
    if (!result.empty() && result[0].grid == reference.grid && ProposeVariant(reference))
        return;
    // The first reading that can be named wins. With qualities 90, 80 and 74, the third lags by 16
    // and ends the search, which leaves the name empty and the grapheme NoGrid.
    for (const CRecVariant& variant : result)
        if (result[0].quality - variant.quality > MaxProposalLag || ProposeVariant(variant))
            return;
}

bool CTeacherInformation::ProposeVariant(const CRecVariant& variant)
{
    const CCachePatternLabel label = GetLabelOf(variant);
    name_ = GraphemesTrainingMode.Get() ? GetGridName(variant.grid) : GetLabelName(label, GetAllowedCharacters());
    if (name_.empty())
        return false;
    grapheme_ = variant.grid;
    // Other variants leave the styles as they were, so those the step began with, or those set
    // since, stay in force.
    if (GraphemesTrainingMode.Get() || variant.Has(VariantFlag::Trained))
        styles_ = GetLabelStyles(label);
    return true;
}

Vsk::CUnicodeSet CTeacherInformation::GetAllowedCharacters() const
{
    return Vsk::Current<CContextAnalyzer>().Alphabets().allCharacters - SpecialCharacters();
}

bool CTeacherInformation::SetName(std::u16string_view name)
{
    if (name.empty())
        return false;
    const GridId grapheme = GraphemesTrainingMode.Get() ? FindGraphemeByItsName(name) : FindGraphemeForText(name);
    if (grapheme == NoGrid)
        return false;
    // Reached only with a grapheme found, so a refused name leaves the former name and grapheme as
    // they were.
    name_ = name;
    grapheme_ = grapheme;
    return true;
}

GridId CTeacherInformation::FindGraphemeForText(std::u16string_view text) const
{
    if (!GetAllowedCharacters().HasAllOf(text)) {
        messages_->Tell(TrainingMessage::CharacterIsNotInLanguage);
        return NoGrid;
    }
    // Italic narrows the search to user graphemes, and if none fits, a new one may be added. The
    // styles count as they are at this moment.
    const bool isUserOnly = CurrentParams().Has(ParamsFlag::UserPatternsOnly) || styles_.Has(PatternStyle::Italic);
    const CGridSet graphemes = GraphemesForText(text, isUserOnly);
    return graphemes.IsEmpty() ? AddUserGraphemeWithConfirmation(text, messages_) : PickByShape(graphemes);
}

// A text may have several shapes, as "a" has one with a roof and one without.
GridId CTeacherInformation::PickByShape(const CGridSet& graphemes) const
{
    // Stands as the answer when the omnifont patterns know none of the graphemes.
    GridId best = *graphemes.begin();
    if (graphemes.GetCount() == 1)
        return best;
    const COmnifontPatterns& patterns = GetPatterns<COmnifontPatterns>(cut_.Fragment().GetTextType());
    const CRecognizerImage cell(selection_.image);
    int bestDistance = INT_MAX;
    for (const GridId grapheme : graphemes& patterns.GetGraphemes()) {
        // Only a smaller distance replaces the best, so among equals the earlier grapheme stays:
        // of 40, 25 and 25 the second is chosen.
        if (const int distance = patterns.FindBestPatternOfGrapheme(grapheme, cell, false).distance;
            distance < bestDistance) {
            best = grapheme;
            bestDistance = distance;
        }
    }
    return best;
}

std::string CTeacherInformation::GetPatternSetName() const
{
    return CurrentParams().params.userPatternsFile;
}

CCachePatternLabel CTeacherInformation::GetLabel() const
{
    // The name of a grapheme is not what it is read as.
    return MakeUserLabel(grapheme_, GraphemesTrainingMode.Get() ? u"" : name_, styles_);
}

} // namespace Kestrel
