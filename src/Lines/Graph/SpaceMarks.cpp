// The part of CLineFragment that decides which cuts of the best path may be word spaces. The README of Context
// lists the decisions that follow.
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/LineFragment.h"
#include "Lines/Graph/Overhangs.h"

namespace Kestrel {

namespace {

// Negative where the boxes overlap.
int GetBoxGap(const CImageRecognizer& left, const CImageRecognizer& right)
{
    return right.Image().rect.left - left.Image().rect.right;
}

int GetPassage(const CImageSplitter& cut)
{
    // A cut through ink offers no passage, so it counts as 0 when neighbours are compared.
    return cut.CrossesInk() ? 0 : cut.Gap().narrowestPassage;
}

// A cut inside the path, by how much it looks like a space.
struct CSpaceCandidate {
    // The two extremes keep ordinary widths apart from the marks: Sure never wins a search for the
    // minimum unless nothing narrower is there.
    static constexpr int None = INT_MIN;
    static constexpr int Sure = INT_MAX;

    CImageSplitter* cut = nullptr;
    int width = None;
};

// Drops the narrowest possible spaces of each run of spaces that would leave too many one-letter words.
bool DropNarrowestSpaces(std::span<CSpaceCandidate> candidates)
{
    // A run is a stretch of neighbouring cuts that are all spaces, so between two of them stands a
    // single letter. Five letters with spaces of 6, 8, 6 and 9 give 4 - 1 words inside and one at
    // each end, 5 in all. Both spaces of 6 go, and words of two, two and one letters remain.
    const int count = static_cast<int>(candidates.size());
    bool hasDropped = false;
    for (int first = 0, end = 0; first < count; first = end + 1) {
        int narrowest = CSpaceCandidate::Sure;
        for (end = first; end < count && candidates[end].width != CSpaceCandidate::None; ++end)
            narrowest = std::min(narrowest, candidates[end].width);
        const int oneLetterWords = end - first - 1 + (first == 0) + (end == count);
        // Up to two such words are tolerated. A run of sure spaces only is left alone, however
        // long it is.
        if (oneLetterWords < 3 || narrowest == CSpaceCandidate::Sure)
            continue;
        for (CSpaceCandidate& candidate : candidates) {
            if (candidate.width == narrowest) {
                candidate.width = CSpaceCandidate::None;
                candidate.cut->space = {};
            }
        }
        hasDropped = true;
    }
    return hasDropped;
}

} // namespace

void CLineFragment::RecomputeSpaces(int upperThreshold, int lowerThreshold, std::optional<int> markLimit)
{
    VSK_ASSERT(!markLimit || GetTextType().Has(TextType::Gothic));
    upperSpaceThreshold_ = upperThreshold;
    lowerSpaceThreshold_ = lowerThreshold;
    // The marks are cleared on all cuts because MarkWideGaps and MarkNarrowGaps only add to them,
    // and old marks would outlive a change of thresholds.
    for (CImageSplitter& cut : Cuts()) {
        cut.space = {};
        // An empty limit compares as less than 0, so without one no cut is marked.
        if (markLimit > 0 && cut.GetGapWidth() > markLimit)
            cut.Mark();
    }
    MarkSpaces();
}

void CLineFragment::MarkSpaces()
{
    if (path_.empty())
        return;
    const bool dividesAtSpaces = !Line().Params().flags.Has(LineFlag::SinglePiece);
    if (dividesAtSpaces)
        MarkWideGaps();
    // Runs after MarkWideGaps because it reads the possible spaces found there, and before the
    // thinning so that its own marks are thinned too.
    for (const CImageRecognizer* cell : path_)
        MarkPunctuation(*cell);
    if (dividesAtSpaces && Line().GetSlant() == 0)
        MarkNarrowGaps();
    ThinSpaceRuns();
    // Set last, so that neither thinning nor an earlier mark decides about the gap behind a drop
    // capital. The whole mark is replaced, which leaves the space possible but not sure.
    if (path_.front()->dropCapital)
        path_.front()->EndCut().space = { .isPossible = dividesAtSpaces };
}

void CLineFragment::MarkWideGaps()
{
    // The outer cuts have no second box to measure to, so their own gap width is taken.
    for (CImageSplitter* edge : { &path_.front()->StartCut(), &path_.back()->EndCut() })
        if (!edge->CrossesInk())
            edge->gapToNext = edge->GetGapWidth();
    for (std::size_t i = 1; i < path_.size(); ++i) {
        const CImageRecognizer& left = *path_[i - 1];
        const CImageRecognizer& right = *path_[i];
        CImageSplitter& cut = left.EndCut();
        if (cut.CrossesInk())
            continue;
        cut.gapToNext = GetBoxGap(left, right);
        const int gap = cut.gapToNext + GetAllowance(left, left.TopGrapheme(), right, right.TopGrapheme());
        const bool changesScript =
            IsCjkNonPunctuationGrapheme(left.TopGrapheme()) != IsCjkNonPunctuationGrapheme(right.TopGrapheme());
        // A change between CJK and other script allows a space even where the gap is zero or
        // negative.
        cut.space.isPossible |= changesScript || (gap > lowerSpaceThreshold_ && cut.Gap().allowsPossibleSpace);
        cut.space.isSure |= gap > upperSpaceThreshold_ && cut.Gap().allowsSureSpace;
    }
}

// A word may end after a full stop, a comma or a dash, and then hardly ends just before it.
void CLineFragment::MarkPunctuation(const CImageRecognizer& cell)
{
    CImageSplitter& before = cell.StartCut();
    CImageSplitter& after = cell.EndCut();
    const bool isDash = cell.TopGrapheme() == "--"_grid;
    // Nothing follows a final cut, so there is no space to decide. A dot or comma cut out of ink
    // may be part of a letter, while a dash is accepted even then.
    if (after.IsFinal() || !DotCommaDashGrids().Has(cell.TopGrapheme()) || (!isDash && cell.HasInkCut()))
        return;
    const int h = cell.Image().xHeight;
    const int gapBefore = before.Cut().Width();
    const int gapAfter = after.Cut().Width();
    // Both cuts are sure and the room between their gaps is at least a quarter of the x-height.
    const bool fillsGridCell = before.GetCutKind() == CutKind::Sure && after.GetCutKind() == CutKind::Sure
                               && 4 * (after.Cut().Left() - before.Cut().Right()) >= h;
    // The narrower gap must reach a fifth of the x-height, 4 columns at 20, unless a space is
    // already possible on either side.
    const bool standsApart =
        5 * std::min(gapBefore, gapAfter) >= h || before.space.isPossible || after.space.isPossible;
    if (!isDash && !fillsGridCell && !standsApart)
        return;
    // Must come before isPossible is set below: a space is held when it rests on this rule and not
    // on a gap that was wide enough by itself.
    after.space.isHeld |= fillsGridCell || !after.space.isPossible;
    // At an x-height of 20 a gap of 10 behind and 4 before makes the space sure, as 10 reaches
    // both 10 and 4 * 5 / 2. With 5 before, 12 would be needed and the space is only possible.
    if (isDash || (after.space.isPossible && gapAfter >= h / 2 && gapAfter >= gapBefore * 5 / 2))
        after.space.isSure = true;
    else
        after.space.isPossible = true;
    // This cut is also the one behind the previous cell, so a held space from a mark just before,
    // as in a row of dots, survives.
    if (!before.space.isSure && !before.space.isHeld)
        before.space = {};
}

void CLineFragment::MarkNarrowGaps()
{
    for (std::size_t i = 1; i < path_.size(); ++i) {
        const CImageRecognizer& left = *path_[i - 1];
        const CImageRecognizer& right = *path_[i];
        CImageSplitter& cut = left.EndCut();
        if (cut.GetCutKind() == CutKind::Clean && cut.Gap().allowsPossibleSpace) {
            const int gap = cut.GetGapWidth() + GetAllowance(left, left.TopGrapheme(), right, right.TopGrapheme());
            cut.space.isPossible |= StandsOutAsSpace(left, right, gap);
        }
    }
}

// A gap below the threshold may still be a space when it is much wider than the gaps on both sides.
bool CLineFragment::StandsOutAsSpace(const CImageRecognizer& left, const CImageRecognizer& right,
                                     int correctedGap) const
{
    const int h = Line().XHeight();
    const CImageSplitter& before = left.StartCut();
    const CImageSplitter& after = right.EndCut();
    const int passage = left.EndCut().Gap().narrowestPassage;
    // The floor of 1 keeps neighbours with no gap from making any gap at all look wide.
    if (passage >= h || correctedGap < 2 * std::max({ 1, before.GetGapWidth(), after.GetGapWidth() }))
        return false;
    const bool isVisible = correctedGap >= (h + 3) / 6;
    // Without a mean space width the limit is -1, which any passage of 0 or more meets.
    if (2 * passage >= Line().MeanSpaceWidth().value_or(-1)) {
        // A passage three times its neighbours needs only a visible gap; one twice as wide needs a
        // larger gap. At an x-height of 20 these are 3 and 5 columns.
        const int neighbour = std::max({ 1, GetPassage(before), GetPassage(after) });
        if ((passage >= 3 * neighbour && isVisible) || (passage >= 2 * neighbour && correctedGap >= (h + 2) / 4))
            return true;
    }
    return passage > lowerSpaceThreshold_ && isVisible;
}

// Keeps letter-spaced text from falling apart into words of one letter.
void CLineFragment::ThinSpaceRuns()
{
    std::vector<CSpaceCandidate> candidates;
    candidates.reserve(path_.size());
    // There is one candidate for each inner cut in path order, spaces or not, because the count of
    // one-letter words relies on neighbouring entries being one letter apart.
    for (std::size_t i = 1; i < path_.size(); ++i) {
        const CImageRecognizer& left = *path_[i - 1];
        const CImageRecognizer& right = *path_[i];
        CSpaceCandidate& candidate = candidates.emplace_back(CSpaceCandidate{ &left.EndCut() });
        if (candidate.cut->space.isSure) {
            candidate.width = CSpaceCandidate::Sure;
        } else if (candidate.cut->space.isPossible) {
            candidate.width =
                GetBoxGap(left, right) + GetAllowance(left, left.TopGrapheme(), right, right.TopGrapheme());
        }
    }
    // Dropping spaces splits a run and changes the counts, so it is repeated until nothing goes.
    // Each successful pass removes at least one space, so the loop ends.
    while (DropNarrowestSpaces(candidates))
        ;
}

// The graphemes are passed apart from the cells so that a caller can ask about readings other than
// the top ones.
int CLineFragment::GetAllowance(const CImageRecognizer& left, GridId leftGrapheme, const CImageRecognizer& right,
                                GridId rightGrapheme) const
{
    const bool isItalic = GetTextType().Has(TextType::Italic);
    return GetOverhangAllowance({ leftGrapheme, left.Image().Width(), isItalic },
                                { rightGrapheme, right.Image().Width(), isItalic });
}

// Judges a pair of readings afresh and does not look at the marks on the cut, but it does depend
// on the thresholds set last.
bool CLineFragment::IsSpaceBetween(const CImageRecognizer& left, GridId leftGrapheme, const CImageRecognizer& right,
                                   GridId rightGrapheme) const
{
    if (DotCommaDashGrids().Has(leftGrapheme) || left.dropCapital || left.Image().IsEmpty() || right.Image().IsEmpty())
        return true;
    const int gap = GetBoxGap(left, right) + GetAllowance(left, leftGrapheme, right, rightGrapheme);
    return gap > lowerSpaceThreshold_ || StandsOutAsSpace(left, right, gap);
}

} // namespace Kestrel
