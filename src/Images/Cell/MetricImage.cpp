/*
 * Builds a cell from its image and its place in the line, and cuts away ink that is judged to be
 * no part of the letter. The constructor removes detached specks and margins, then measures the
 * steps in the outline and the empty columns. Recut later applies other limits to ink at the edges
 * of the line and can also split connected ink. The cuts go through CropToRows, which keeps image,
 * rectangle, base line, base column and the count of removed pixels in agreement; FindSteps has to
 * run again after them.
 */
#include "Images/Cell/MetricImage.h"

#include "Images/Rle/ScratchArray.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

// When ink that empty rows separate from the rest is no part of the letter.
struct CMetricImage::CDetachmentRule {
    // How many times more ink must stay than goes.
    int inkRatio;
    // The ink that goes, in per cent of the gap's height times the x-height, must be less than this.
    int densityLimit;
    // When it is known, ink at the edges of the line is judged by its place alone.
    std::optional<int> lineBottom{};
};

namespace {

// Rows with ink [.., inkEnd), then empty rows [inkEnd, nextInk), then more ink.
struct CRowGap {
    int inkEnd;
    int nextInk;
    int pixelsAbove;
};

// Empty rows above the first ink make no gap. The pixels above are counted from the top of the
// image, so they include all parts over the gap.
std::vector<CRowGap> FindRowGaps(const CRLEImage& image)
{
    std::vector<CRowGap> gaps;
    int inkEnd = 0;
    int pixels = 0;
    for (const CRLERow& row : image.Rows()) {
        if (row.empty())
            continue;
        if (pixels > 0 && row.y > inkEnd)
            gaps.push_back({ inkEnd, row.y, pixels });
        pixels += row.BlackLength();
        inkEnd = row.y + 1;
    }
    return gaps;
}

// A run from 2 to 5 adds one at column 2 and takes one away at 5, so the running sum is above zero
// in columns 2 to 4. The extra element takes runs that end at the right edge.
int CountEmptyColumns(const CRLEImage& image)
{
    CScratchArray<int> changes(image.Width() + 1);
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            ++changes[run.start];
            --changes[run.end];
        }
    }
    int emptyColumns = 0;
    for (int x = 0, pixels = 0; x < image.Width(); ++x) {
        pixels += changes[x];
        emptyColumns += pixels == 0;
    }
    return emptyColumns;
}

// How the outline changes from one row to the next.
struct COutlineChange {
    COutlineChange(const CRowProfile& upper, const CRowProfile& lower)
    {
        const int left = lower.leftMargin - upper.leftMargin;
        const int right = lower.rightMargin - upper.rightMargin;
        // A row that shifts 3 to the right has margins of 0 but counts as narrowing and as
        // widening by 3; two sides that each draw in by 2 count as 4.
        margins = left + right;
        narrowing = std::max({ left, right, margins });
        widening = -std::min({ left, right, margins });
        ink = std::abs(lower.blackLength - upper.blackLength);
    }

    bool IsSharp(int threshold) const { return std::max({ narrowing, widening, ink }) >= threshold; }

    int margins;
    int narrowing;
    int widening;
    int ink;
};

int SharpChangeThreshold(const CMetricImage& cell)
{
    return std::max({ 2, cell.xHeight / 6, (cell.Width() + 5) / 10 });
}

// Empty unless there are two rows or more, all inside the image.
std::vector<CRowProfile> ProfilesOfRows(const CRLEImage& image, int first, int end)
{
    if (end - first < 2 || first < 0 || end > image.Height())
        return {};
    return CalculateRLERowProfiles(image.Row(first), image.Width(), end - first);
}

// The first neck or sharp change from the top; failing that, the strongest mild one.
std::optional<int> FindTopSplitRow(std::span<const CRowProfile> rows, int threshold)
{
    struct CStrongest {
        int change = 0;
        int row = 0;
    } narrowing, widening;
    std::optional<int> marginsBeforeNeck;

    for (int y = 0; y + 1 < std::ssize(rows); ++y) {
        const COutlineChange change(rows[y], rows[y + 1]);
        const int margins = rows[y].leftMargin + rows[y].rightMargin;
        if (!marginsBeforeNeck && change.margins > 0)
            marginsBeforeNeck = margins;
        // At a neck the margins have grown by at least the threshold since they first began to
        // grow, and now shrink again. The answer is the last row of the upper part.
        const bool isNeck = marginsBeforeNeck && change.margins < 0 && margins - *marginsBeforeNeck >= threshold;
        if (isNeck || change.IsSharp(threshold))
            return y;
        if (change.narrowing > narrowing.change)
            narrowing = { change.narrowing, y };
        if (change.widening > widening.change)
            widening = { change.widening, y };
    }
    if (narrowing.change == 0)
        return {};
    return widening.change > 0 ? std::min(widening.row, narrowing.row) : narrowing.row;
}

} // namespace

CMetricImage::CMetricImage(CRLEImage cellImage, const CRect& imageRect, int rowsToBaseLine, int lineXHeight,
                           const CMetricImageOptions& options)
    : image(std::move(cellImage)),
      rect(imageRect),
      baseLineOffset(rowsToBaseLine),
      xHeight(lineXHeight),
      scaleFactor(std::max(options.scaleFactor, 1)),
      lineGeometry(options.lineGeometry)
{
    const bool isTall = image.Height() > 4 * image.Width();
    const CDetachmentRule specks{ .inkRatio = 5, .densityLimit = isTall ? 3 : 5 };
    // A cut by CutDetachedParts has trimmed the margins already; if it declines, they still have
    // to go before the steps are measured.
    if (!options.cutDetachedParts || !CutDetachedParts(specks, options.cutLimits))
        CropToRows(0, image.Height());
    VSK_ASSERT(!IsEmpty());
    FindSteps();
    emptyColumns = CountEmptyColumns(image);
}

std::vector<int> CMetricImage::CountRowPixels() const
{
    std::vector<int> pixels(image.Height());
    for (const CRLERow& row : image.Rows())
        pixels[row.y] = row.BlackLength();
    return pixels;
}

bool CMetricImage::CutDetachedParts(const CDetachmentRule& rule, const CCutLimits& limits)
{
    const std::vector<CRowGap> gaps = FindRowGaps(image);
    if (gaps.empty())
        return false;

    VSK_ASSERT(xHeight > 0);
    // With an x-height of 30 and a gap of 4 rows, 5 pixels give 500 / 120 = 4, below a limit of 5;
    // at a ratio of 5 they go if 25 or more stay. Pixels from former cuts count too, so that
    // repeated small cuts cannot wear a letter down.
    const auto isSpeck = [&](std::int64_t cutPixels, int keptPixels, const CRowGap& gap) {
        return keptPixels >= rule.inkRatio * (removedPixels + cutPixels)
               && cutPixels * 100 / ((gap.nextInk - gap.inkEnd) * xHeight) < rule.densityLimit;
    };
    // A missing line bottom makes both comparisons false, and the ink is then judged as a speck.
    const bool isAtLineTop = rule.lineBottom > 0 && rect.top == 0;
    const bool isAtLineBottom = rule.lineBottom == rect.bottom;
    const int totalPixels = image.GetTotalBlackPixelCount();

    int first = 0;
    int end = image.Height();
    int pixelsCutAtTop = 0;
    for (const CRowGap& gap : gaps) {
        const int pixelsBelow = totalPixels - gap.pixelsAbove;
        // At the edge of the line, with the base line at row 40, ink that ends before row 20 is
        // foreign at the top, and ink that begins at row 30 or lower is foreign at the bottom.
        const bool topIsForeign =
            isAtLineTop ? gap.inkEnd < baseLineOffset / 2 : isSpeck(gap.pixelsAbove, pixelsBelow, gap);
        if (topIsForeign && rect.top + gap.nextInk < limits.top) {
            first = gap.nextInk;
            pixelsCutAtTop = gap.pixelsAbove;
            continue;
        }
        const bool bottomIsForeign = isAtLineBottom ? gap.nextInk >= 3 * baseLineOffset / 4
                                                    : isSpeck(pixelsBelow, gap.pixelsAbove - pixelsCutAtTop, gap);
        if (bottomIsForeign && rect.top + gap.inkEnd > limits.bottom)
            end = std::min(end, gap.nextInk);
    }
    // The two searches may claim the same rows; then nothing is cut.
    if (first >= end || (first == 0 && end == image.Height()))
        return false;

    const bool cutsAtLineEdge = (isAtLineTop && first > 0) || (isAtLineBottom && end < rect.bottom);
    return CropToRows(first, end, !cutsAtLineEdge);
}

// Returns whether the image changed. Empty columns at the sides go as well as the rows. If no ink
// is left the image becomes null and the other fields stay as they are; a refused crop leaves
// everything unchanged.
bool CMetricImage::CropToRows(int first, int end, bool checkWidth)
{
    VSK_ASSERT(first <= end && end <= image.Height());
    const CRLERowsBounds bounds = FindRLERowsBounds(image.Row(first), end - first);
    if (bounds.IsEmpty()) {
        image = {};
        return true;
    }
    const CRect kept(bounds.left, first + bounds.emptyTopRows, bounds.right, end - bounds.emptyBottomRows);
    if (kept == image.Rect() || (checkWidth && !IsCropWidthAcceptable(kept.left, kept.right)))
        return false;

    const int formerPixels = image.GetTotalBlackPixelCount();
    image = image.Crop(kept);
    removedPixels += formerPixels - image.GetTotalBlackPixelCount();
    baseLineOffset -= kept.top;
    if (baseColumn != Unset)
        baseColumn -= kept.left;
    rect = kept.Shifted(rect.left, rect.top);
    return true;
}

// With an x-height of 30, a width of 40 and columns 5 to 33 kept, 12 columns go, just what four
// tenths of the x-height allow; the kept part with the wider lost side is 35, within 1.6 times the
// 28 kept.
bool CMetricImage::IsCropWidthAcceptable(int left, int right) const
{
    VSK_ASSERT(left <= right);
    const int keptWidth = right - left;
    const int withWiderLostSide = std::max(right, image.Width() - left);
    return 10 * (image.Width() - keptWidth) <= 4 * xHeight
           && 10 * withWiderLostSide <= 16 * std::max(xHeight / 4, keptWidth);
}

void CMetricImage::FindSteps()
{
    const int width = image.Width();
    const int height = image.Height();
    CScratchArray<int> margins(height);
    hasEmptyRow = false;
    for (const CRLERow& row : image.Rows()) {
        hasEmptyRow |= row.empty();
        margins[row.y] = row.empty() ? width : row.front().start + width - row.back().end;
    }

    const int span = std::max(2, xHeight / 10);
    // The middle of the strongest change, in the given direction, of the margins over `span` rows.
    const auto findStep = [&](int firstRow, int lastRow, int direction) {
        std::optional<int> step;
        int threshold = std::max(3, width / 4);
        for (int y = firstRow; y <= lastRow; ++y) {
            const int change = direction * (margins[y + span] - margins[y]);
            // Raising the threshold to each find leaves the strongest change; of equal ones the
            // first stays.
            if (change > threshold) {
                threshold = change;
                step = y + span / 2;
            }
        }
        return step;
    };

    // Bounded so that y + span stays inside the image. With height and base line at 45 and an
    // x-height of 30, the span is 3 and rows 1 to 23 are tried.
    const int upperEnd = std::min(height - 2, span + std::min(2 * height / 3, baseLineOffset - 3 * xHeight / 4));
    const std::optional<int> widening = findStep(span / 2, upperEnd - span, -1);
    upperStep = widening ? baseLineOffset - *widening : Unset;

    const int lowerStart = std::max(1, baseLineOffset - std::max(xHeight, baseLineOffset) / 4);
    const std::optional<int> narrowing = findStep(lowerStart, height - 2 * span, 1);
    lowerStep = narrowing ? *narrowing - baseLineOffset : Unset;
}

bool CMetricImage::Recut(int lineBottom, bool trySplit, const CCutLimits& limits)
{
    VSK_ASSERT(!IsEmpty());
    const CDetachmentRule intrusions{ .inkRatio = 2, .densityLimit = 500, .lineBottom = lineBottom };
    // Detached ink is tried first; a split through connected ink follows when nothing was cut
    // there.
    const bool changed =
        (hasEmptyRow && CutDetachedParts(intrusions, limits)) || (trySplit && TrimAtLineEdges(lineBottom));
    if (changed)
        FindSteps();
    return changed;
}

bool CMetricImage::TrimAtLineEdges(int lineBottom)
{
    // The split row is the last one above the cut, so the cut at the top starts after it and the
    // cut at the bottom keeps it. After a cut at the top the bottom is left alone.
    if (const std::optional<int> split = FindTopSplit(); split && CropToRows(*split + 1, image.Height()))
        return true;
    const std::optional<int> split = FindBottomSplit(lineBottom);
    return split && CropToRows(0, *split + 1);
}

std::optional<int> CMetricImage::FindTopSplit(std::optional<int> firstRow)
{
    if (rect.top != 0)
        return {};
    topSplitSearched = true;
    if (baseLineOffset <= xHeight)
        return {};

    // With an x-height of 40 and the base line at 60, rows 2 to 23 are compared, which stay clear
    // of the x-height zone.
    const int first = firstRow.value_or(std::max(2, xHeight / 20));
    const int end = std::min(image.Height(), baseLineOffset - 9 * xHeight / 10);
    const std::optional<int> split = FindTopSplitRow(ProfilesOfRows(image, first, end), SharpChangeThreshold(*this));
    return split ? std::optional(first + *split) : std::nullopt;
}

std::optional<int> CMetricImage::FindBottomSplit(int lineBottom, std::optional<int> endRow)
{
    if (rect.bottom != lineBottom)
        return {};
    bottomSplitSearched = true;
    if (image.Height() < baseLineOffset)
        return {};

    const int first = std::max(0, baseLineOffset - xHeight / 10);
    const int end = endRow.value_or(image.Height() + 1 - std::max(2, xHeight / 20));
    const std::vector<CRowProfile> rows = ProfilesOfRows(image, first, end);
    const int threshold = SharpChangeThreshold(*this);
    // The search runs from the bottom up, so the lowest sharp change wins.
    for (int y = static_cast<int>(rows.size()) - 2; y >= 0; --y)
        if (COutlineChange(rows[y], rows[y + 1]).IsSharp(threshold))
            return first + y;

    const int baseLine = std::max(0, baseLineOffset);
    if (rows.empty() || baseLine < first || baseLine >= end)
        return {};
    // The base line is a fallback, not a find, so the search is not marked as done.
    bottomSplitSearched = false;
    return baseLine;
}

CMetricImage CreateMetricImageAtOrigin(const CRLEImage& image, int baseLineOffset, int xHeight, int scaleFactor,
                                       bool isVerticalLine)
{
    return {
        image, image.Rect(), baseLineOffset, xHeight, { .lineGeometry = { isVerticalLine }, .scaleFactor = scaleFactor }
    };
}

CMetricImage CreateStandaloneMetricImage(const CRLEImage& image, const CRect& rect, bool isVerticalLine)
{
    // With no line to measure from, the bottom of the image is taken as the base line and its
    // height as the x-height.
    return { image, rect, image.Height(), image.Height(), { .lineGeometry = { isVerticalLine } } };
}

CMetricImage ShearMetricImage(const CMetricImage& source, int numerator, int denominator, std::vector<int>* rowShifts)
{
    // The cell of a space has no ink that could lean.
    if (numerator == 0 || source.image.GetRunCount() == 0) {
        if (rowShifts)
            rowShifts->assign(source.image.Height(), 0);
        return source;
    }
    CRLEImage image = source.image;
    // A cell may reach above its line.
    const int left = source.rect.left + image.Shear(numerator, denominator, std::max(0, source.rect.top), rowShifts);
    const CRect rect(left, source.rect.top, left + image.Width(), source.rect.top + image.Height());
    // No detached parts are cut, so the sheared cell keeps the ink of its source. The base column
    // is not among the options and is copied afterwards.
    CMetricImage sheared(std::move(image), rect, source.baseLineOffset, source.xHeight,
                         { .lineGeometry = source.lineGeometry, .cutDetachedParts = false });
    sheared.baseColumn = source.baseColumn;
    return sheared;
}

} // namespace Kestrel
