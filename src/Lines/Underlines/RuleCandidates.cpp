/*
 * Finds rules in the image of a text line in two ways. FindInWholeImage and FindInRegions collect
 * areas of long black runs, merge those that belong together and then drop what looks like parts
 * of letters; merging comes first because the later tests go by width. FindFullWidthRule looks
 * instead for a single steep peak in the ink of the rows. CountPixels supplies that ink, and also
 * serves the tests of how a candidate lies to the letters. Most limits are fractions or multiples
 * of the x-height.
 */
#include "Lines/Underlines/RuleCandidates.h"

#include "Images/Areas/ConnectedAreas.h"

#include <algorithm>

namespace Kestrel {

namespace {

// Stretches the candidates so that no more than one column lies between two of them, and none beside them.
void TileRegion(CRuleCandidates& candidates, const CRect& region)
{
    if (candidates.empty())
        return;
    candidates.front().rect.left = region.left;
    candidates.back().rect.right = region.right;
    // Relies on the order by left edge that Merge leaves. A gap from 10 to 20 is halved: one
    // candidate then ends at 15 and the next starts at 16. Overlaps and gaps of one column stay as
    // they are.
    for (size_t index = 1; index < candidates.size(); ++index) {
        int& end = candidates[index - 1].rect.right;
        int& start = candidates[index].rect.left;
        if (start - end > 1) {
            end = (end + start) / 2;
            start = end + 1;
        }
    }
}

} // namespace

CRuleFinder::CRuleFinder(CRLEImage image, const CTextRows& text) : image_(std::move(image)), text_(text)
{
    // FindLongAreas takes a remainder by a multiple of the x-height, which must not be 0.
    VSK_ASSERT(text.xHeight > 0);
}

int CRuleFinder::CountPixels(int row)
{
    if (rowPixels_.empty())
        for (const CRLERow& runs : image_.Rows())
            rowPixels_.push_back(runs.BlackLength());
    // Rows outside the image count as blank, so FindEdge may look past its borders.
    return row >= 0 && row < image_.Height() ? rowPixels_[row] : 0;
}

// The areas of the runs that are longer than any letter is wide. Long ones come in pieces, which follow a skewed rule.
CRuleCandidates CRuleFinder::FindLongAreas() const
{
    const int h = text_.xHeight;
    const int pieceLength = 8 * h;
    CRLEImageBuilder longRuns(image_.Width());
    bool hasLongRuns = false;
    for (const CRLERow& row : image_.Rows()) {
        // Below the base line small breaks are bridged, up to 2 pixels at an x-height of 40.
        // Elsewhere the limit is 0, and separate runs stay separate.
        const int maxBreak = h > 20 && row.y > text_.baseLine ? h / 20 : 0;
        for (auto run = row.begin(); run != row.end();) {
            const int start = run->start;
            int end = run->end;
            for (++run; run != row.end() && run->start - end <= maxBreak; ++run)
                end = run->end;
            if (end - start <= 2 * h)
                continue;
            hasLongRuns = true;
            // The pieces lie on the same grid in each row and end one column before its next line,
            // so no area crosses a grid line. At an x-height of 20 a run [100, 400) becomes [100,
            // 159), [160, 319) and [320, 400).
            for (int piece = start - start % pieceLength; piece < end; piece += pieceLength)
                longRuns.AddRun(std::max(start, piece), std::min(end, piece + pieceLength - 1));
        }
        longRuns.EndRow();
    }

    CRuleCandidates candidates;
    // Widening the areas by a column on either side closes the cuts between pieces again.
    if (hasLongRuns)
        for (const CConnectedArea& area : ExtractConnectedAreas(longRuns.Build()).areas)
            candidates.push_back({ area.rect.Inflated(1, 0) & image_.Rect(), area.pixels });
    return candidates;
}

void CRuleFinder::Merge(CRuleCandidates& candidates) const
{
    const int h = text_.xHeight;
    const auto belongTogether = [h](const CRuleCandidate& one, const CRuleCandidate& next) {
        // A negative gap is an overlap in columns. Two candidates join if they overlap by half the
        // shorter one and lie at most h / 8 rows apart, or if the shorter is at most 6 * h wide,
        // there is no vertical gap and fewer than h / 4 columns separate them. Two long pieces of
        // one rule that merely follow each other thus stay apart.
        const int gap = std::max(one.rect.left - next.rect.right, next.rect.left - one.rect.right);
        const int shorter = std::min(one.rect.Width(), next.rect.Width());
        return (-gap >= shorter / 2 && one.GetVerticalGap(next) <= h / 8)
               || (shorter <= 6 * h && one.GetVerticalGap(next) <= 0 && gap < h / 4);
    };
    // Only the last merged candidate is compared with the next one, which needs this order.
    // TileRegion relies on it too.
    std::ranges::stable_sort(candidates, {}, [](const CRuleCandidate& candidate) { return candidate.rect.left; });
    CRuleCandidates merged;
    for (const CRuleCandidate& candidate : candidates)
        if (!merged.empty() && belongTogether(merged.back(), candidate))
            merged.back() = { merged.back().rect | candidate.rect, merged.back().pixels + candidate.pixels };
        else
            merged.push_back(candidate);
    candidates = std::move(merged);
}

// Serifs that run together make short lines too, but other ink lies right above or below those.
void CRuleFinder::DropPartsOfLetters(CRuleCandidates& candidates)
{
    const int h = text_.xHeight;
    // What stays is at least 6 * h wide, or ends no lower than an x-height above the base line, or
    // lies below the base line and is thick enough, or is isolated. At an x-height of 40, thick
    // enough means more than 6 rows.
    std::erase_if(candidates, [&](const CRuleCandidate& candidate) {
        const CRect& rect = candidate.rect;
        return rect.Width() < 6 * h && rect.bottom > text_.baseLine - h
               && (rect.top < text_.baseLine || candidate.GetThickness() <= std::max(15 * h / 100, 3))
               && !IsIsolated(rect);
    });
}

bool CRuleFinder::IsIsolated(const CRect& rect)
{
    const auto hasRowOfAtMost = [this](int pixels, int top, int bottom) {
        for (int row = top; row < bottom; ++row)
            if (CountPixels(row) <= pixels)
                return true;
        return false;
    };
    // A blank row between the base line and a candidate below it settles the matter.
    if (hasRowOfAtMost(0, text_.baseLine, rect.top))
        return true;

    const int reach = std::max({ rect.Height(), std::max(text_.scale.Round(), 1) + 1, text_.xHeight / 8 });
    const int top = std::max(rect.top - reach, 0);
    const int bottom = std::min(rect.bottom + reach, image_.Height());
    int peak = top;
    for (int row = top; row < bottom; ++row)
        peak = CountPixels(row) > CountPixels(peak) ? row : peak;
    // A peak of 200 pixels needs a row of at most 100 on either side. A side on which the window
    // reaches the edge of the image passes without one.
    const int half = CountPixels(peak) / 2;
    return (top == 0 || hasRowOfAtMost(half, top, peak))
           && (bottom == image_.Height() || hasRowOfAtMost(half, peak, bottom));
}

CRuleCandidates CRuleFinder::FindInWholeImage()
{
    const int base = text_.baseLine;
    const int h = text_.xHeight;
    CRuleCandidates candidates = FindLongAreas();
    Merge(candidates);
    std::erase_if(candidates, [base, h](const CRuleCandidate& candidate) {
        const CRect& rect = candidate.rect;
        const bool crossesLetters = rect.top < base - h / 4 && rect.bottom > base - 5 * h / 4;
        const int minWidth = crossesLetters ? 4 * h : rect.top < base ? 3 * h : 0;
        return candidate.GetThickness() > h / 2 || rect.Width() < minWidth;
    });
    DropPartsOfLetters(candidates);
    return candidates;
}

std::vector<CRuleCandidates> CRuleFinder::FindInRegions(std::span<const CRect> regions)
{
    // One search of the image serves all the regions. The result has a list for each region, in
    // the same order, even where nothing was found.
    CRuleCandidates areas = FindLongAreas();
    std::vector<CRuleCandidates> found;
    for (const CRect& region : regions) {
        CRuleCandidates& candidates = found.emplace_back();
        for (CRuleCandidate& area : areas) {
            // The ink of an area counts in the first region that it meets.
            if (area.rect.Intersects(region))
                candidates.push_back({ area.rect & region, std::exchange(area.pixels, 0) });
        }
        Merge(candidates);
        DropPartsOfLetters(candidates);
        // Comes last, because stretched rectangles would falsify the widths and gaps that the two
        // steps before measure.
        TileRegion(candidates, region);
    }
    return found;
}

bool CRuleFinder::IsInTextZone(const CRuleCandidate& candidate)
{
    const CRect& rect = candidate.rect;
    const int meanLine = text_.baseLine - text_.xHeight;
    if (rect.bottom >= text_.baseLine || rect.bottom < meanLine)
        return false;
    if (rect.top >= meanLine)
        return true;

    // It straddles the mean line. Nearly white rows below it tell that the letters only begin there.
    int ruleInk = 0;
    for (int row = rect.top; row < rect.bottom; ++row)
        ruleInk = std::max(ruleInk, CountPixels(row));
    int darkest = CountPixels(rect.bottom);
    int lightest = darkest;
    for (int row = rect.bottom; row < text_.baseLine - text_.xHeight / 2; ++row) {
        darkest = std::max(darkest, CountPixels(row));
        lightest = std::min(lightest, CountPixels(row));
    }
    // If the rule has 300 pixels and the darkest row below it 100, a lightest row of 25 still puts
    // the rule among the letters, as it reaches a fifth of the darkest. One of 15 misses both
    // limits.
    return lightest >= ruleInk / 10 || lightest >= darkest / 5;
}

std::optional<int> CRuleFinder::FindHighestPeak(int top, int bottom)
{
    std::optional<int> peak;
    for (int row = std::max(top, 1); row < std::min(bottom, image_.Height() - 1); ++row) {
        const int pixels = CountPixels(row);
        // On a plateau the topmost row wins. The first and last rows of the image are never peaks,
        // since each lacks a neighbour to compare with.
        if (pixels >= std::max(CountPixels(row - 1), CountPixels(row + 1)) && (!peak || pixels > CountPixels(*peak)))
            peak = row;
    }
    return peak;
}

// The row at which the ink, falling ever faster, has dropped by a quarter within two rows.
std::optional<int> CRuleFinder::FindEdge(int peak, int direction)
{
    int previousDrop = 0;
    for (int inner = peak; inner >= 0 && inner < image_.Height(); inner += direction) {
        // With 200, 195, 180 and 120 pixels from the peak outwards, the first drop is 20 and the
        // second 75, more than a quarter of 195, so the fourth row is the edge. For a peak near
        // the border the edge may lie just outside the image.
        const int row = inner + 2 * direction;
        const int drop = CountPixels(inner) - CountPixels(row);
        // When the drop shrinks, the ink is levelling off or rising again, and there is no sharp
        // edge on this side.
        if (drop < previousDrop)
            break;
        if (drop > Vsk::RoundDivide(CountPixels(inner), 4))
            return row;
        previousDrop = drop;
    }
    return std::nullopt;
}

std::optional<CRuleBand> CRuleFinder::FindFullWidthRule()
{
    const std::optional<int> peak = FindHighestPeak(0, image_.Height());
    // In an image 1000 columns wide the peak must have at least 600 pixels.
    if (!peak || CountPixels(*peak) < 3 * image_.Width() / 5)
        return std::nullopt;
    const std::optional<int> top = FindEdge(*peak, -1);
    const std::optional<int> bottom = FindEdge(*peak, 1);
    if (!top || !bottom)
        return std::nullopt;

    // Beside a peak of 800 pixels, another of 600 or more above or below the band leaves it open
    // which is the rule, and none is reported.
    const int rivalInk = CountPixels(*peak) - Vsk::RoundDivide(CountPixels(*peak), 4);
    for (const std::optional<int> rival : { FindHighestPeak(0, *top), FindHighestPeak(*bottom + 1, image_.Height()) })
        if (rival && CountPixels(*rival) >= rivalInk)
            return std::nullopt;
    return CRuleBand{ *top, *bottom };
}

} // namespace Kestrel
