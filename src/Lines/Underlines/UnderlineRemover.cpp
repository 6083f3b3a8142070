/*
 * Removes horizontal rules from an image by working on its transpose, where each column is a row
 * of runs that can be dropped or shortened. Found candidates are widened and bridged, given a
 * margin and a limit on run length, and passed as bands to the one routine that erases. From the
 * first band until FinishErasing the current state is in the transposed copy and the upright image
 * is out of date, so whatever reads the image has to come after that call. Each band leaves a
 * record of what it lost, by which success is judged.
 */
#include "Lines/Underlines/UnderlineRemover.h"

#include "Images/Rle/RLEMorphology.h"

#include <algorithm>

namespace Kestrel {

namespace {

// What is left of a vertical run; empty when all of it goes.
CRLERun GetRemainder(CRLERun run, const CRect& band, int maxLength, bool trimsTouching)
{
    const CRLERun nothing(run.start, run.start);
    if (run.start >= band.top && run.end <= band.bottom)
        return run.Length() <= maxLength ? nothing : run;
    if (!trimsTouching || run.end <= band.top || run.start >= band.bottom)
        return run;

    // Take a band of rows 40 to 48 and a limit of 5. A run 30–44 reaches 4 rows in and is cut back
    // to 30–40, while a run 30–60 is taken for a stroke that crosses the rule and stays whole.
    const bool comesFromAbove = run.start < band.top;
    if ((comesFromAbove ? run.end - band.top : band.bottom - run.start) > maxLength)
        return run;
    const CRLERun outside = comesFromAbove ? CRLERun(run.start, band.top) : CRLERun(band.bottom, run.end);
    // A single pixel beyond the band is more likely the ragged edge of the rule than a letter, so
    // it goes as well.
    return outside.Length() < 2 ? nothing : outside;
}

} // namespace

CUnderlineRemover::CUnderlineRemover(CRLEImage image, const CTextRows& text, bool isWholeLineMode)
    : image_(std::move(image)), text_(text), isWholeLineMode_(isWholeLineMode)
{
}

bool CUnderlineRemover::HasErased() const
{
    // A band is recorded even if nothing in it was erased, so a list that is not empty proves
    // nothing.
    return std::ranges::any_of(
        removedBands_, [](const CRemovedUnderline& band) { return !band.segments.empty(); });
}

bool CUnderlineRemover::RemoveFromWholeImage()
{
    CRuleFinder finder(image_, text_);
    candidates_ = finder.FindInWholeImage();
    EraseCandidates(candidates_, finder);
    FinishErasing();
    if (isWholeLineMode_ && HasErased()) {
        MendStrokes();
    } else if (isWholeLineMode_ && image_.Width() > 3 * text_.xHeight) {
        // This runs only when the first attempt erased nothing, so the finder's image still
        // matches the current one.
        if (const std::optional<CRuleBand> rule = finder.FindFullWidthRule())
            EraseRule({ 0, rule->top, image_.Width(), rule->bottom }, rule->bottom - rule->top, Touching::Keep);
        FinishErasing();
    }
    return HasErased();
}

bool CUnderlineRemover::RemoveInShortRegions(std::span<const CRect> regions)
{
    for (const CRect& region : regions)
        if (IsShort(region))
            EraseBand(region, region.Height(), Touching::Keep);
    FinishErasing();
    return HasErased();
}

bool CUnderlineRemover::RemoveInRegions(std::span<const CRect> regions)
{
    RemoveInShortRegions(regions);
    std::vector<CRect> longRegions(regions.begin(), regions.end());
    std::erase_if(longRegions, [this](const CRect& region) { return IsShort(region); });
    if (longRegions.empty())
        return HasErased();

    // The finder is made after the short regions are finished, so it searches an image that no
    // longer has their ink.
    CRuleFinder finder(image_, text_);
    for (const CRuleCandidates& candidates : finder.FindInRegions(longRegions))
        EraseCandidates(candidates, finder);
    FinishErasing();
    return HasErased();
}

void CUnderlineRemover::EraseCandidates(const CRuleCandidates& candidates, CRuleFinder& finder)
{
    CRuleCandidates underlines;
    CRuleCandidates others;
    for (const CRuleCandidate& candidate : candidates)
        (candidate.rect.bottom >= text_.baseLine ? underlines : others).push_back(candidate);

    // An underline is likely to go on, too broken to be found, to both ends of the image and between its pieces.
    for (const CRuleCandidate& underline : underlines) {
        // The ends are recognized by address, which is why the loop must go by reference. A lone
        // underline is both first and last and is followed across the whole image.
        CRect rule = underline.rect;
        rule.left = &underline == &underlines.front() ? 0 : rule.left;
        rule.right = &underline == &underlines.back() ? image_.Width() : rule.right;
        EraseRule(rule, underline.GetThickness(), Touching::Trim);
    }
    for (size_t index = 1; index < underlines.size(); ++index)
        EraseBetween(underlines[index - 1], underlines[index]);
    for (const CRuleCandidate& other : others)
        EraseRule(other.rect, other.GetThickness(), finder.IsInTextZone(other) ? Touching::Keep : Touching::Trim);
}

void CUnderlineRemover::EraseBetween(const CRuleCandidate& one, const CRuleCandidate& next)
{
    if (one.rect.right >= next.rect.left || one.GetVerticalGap(next) > text_.xHeight / 8)
        return;
    // The band lies halfway between the two: rows 50–54 and 53–57 give 52–55. Thin pieces at
    // different heights can give an empty band, as 50–51 and 55–56 give 53–53, and it is the
    // margin added by EraseRule that opens it.
    EraseRule({ one.rect.right, (one.rect.top + next.rect.top + 1) / 2, next.rect.left,
                (one.rect.bottom + next.rect.bottom) / 2 },
              (one.GetThickness() + next.GetThickness() + 1) / 2, Touching::Trim);
}

// Allows for a rule that is a little uneven in place and thickness.
void CUnderlineRemover::EraseRule(const CRect& rule, int thickness, Touching touching)
{
    const int h = text_.xHeight;
    const int margin = std::max(7 * h / 100, 1);
    const int tolerance = isWholeLineMode_ ? std::max(h / 20, 1) : std::max(h / 5, 2);
    const CRect band = rule.Inflated(0, margin) & image_.Rect();
    // The limit must not exceed the height of the band. GetRemainder relies on this to keep a
    // stroke that passes right through, which would otherwise lose everything below the band. For
    // an x-height of 40 and a rule 3 thick in rows 50–53, the band is 48–55 and the limit 5 in
    // whole-line mode, 7 otherwise.
    EraseBand(band, std::min(thickness + tolerance, band.Height()), touching);
}

void CUnderlineRemover::EraseBand(const CRect& band, int maxRunLength, Touching touching)
{
    if (!columns_)
        columns_ = image_.Transpose();
    std::vector<CErasedSegment>& segments = removedBands_.emplace_back(CRemovedUnderline{ band }).segments;

    CRLEImageBuilder rest(columns_.Width());
    rest.AddRows(columns_.Runs(), band.left);
    for (const CRLERow& column : columns_.Rows(band.left, band.right)) {
        int erasedTop = MaxRLEImageSide;
        int erasedBottom = 0;
        for (const CRLERun run : column) {
            const CRLERun kept = GetRemainder(run, band, maxRunLength, touching == Touching::Trim);
            rest.AddRun(kept.start, kept.end);
            if (kept != run) {
                // A run that goes entirely is returned as empty at its own start, so it takes this
                // branch too and counts from its top to its end.
                const bool keepsTop = kept.start == run.start;
                erasedTop = std::min<int>(erasedTop, keepsTop ? kept.end : run.start);
                erasedBottom = keepsTop ? run.end : kept.start;
            }
        }
        rest.EndRow();
        if (erasedTop >= erasedBottom)
            continue;
        // A column that does not directly follow the last erased one opens a new segment.
        if (segments.empty() || segments.back().right != column.y)
            segments.push_back({ column.y, column.y });
        ++segments.back().right;
        segments.back().amount += erasedBottom - erasedTop;
    }
    rest.AddRows(columns_.Row(band.right), columns_.Height() - band.right);
    // The next band starts from this result, so ink shared by overlapping bands is counted once.
    columns_ = rest.Build();
}

void CUnderlineRemover::FinishErasing()
{
    if (columns_)
        image_ = std::exchange(columns_, {}).Transpose();
}

void CUnderlineRemover::MendStrokes()
{
    constexpr int MaxCut = 2;
    for (const CRemovedUnderline& removed : removedBands_) {
        CRLEImage mended = image_;
        // Gaps are closed in a copy and only the rows of the band are taken over, so that narrow
        // openings elsewhere in the letters stay open.
        mended.CloseGaps(MaxCut);
        image_ = PasteRect(mended, image_, { 0, removed.band.top, image_.Width(), removed.band.bottom });
    }
}

} // namespace Kestrel
