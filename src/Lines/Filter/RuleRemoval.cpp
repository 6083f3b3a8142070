/*
 * Erases from a line image the vertical separators that cross it and the rules or strokes that
 * intrude from above and below. For separators, the black of each column between the intrusions is
 * counted, and columns taller than letters are masked out over the full height. For intrusions, a
 * white row that parts them from the text is sought and everything beyond it is dropped; where
 * there is none, the underline remover gets the area of the rule. Masking and cutting both keep
 * the size of the image, so the coordinates in the line info stay valid.
 */
#include "Lines/Filter/RuleRemoval.h"

#include "Lines/Underlines/UnderlineRemover.h"

namespace Kestrel {

namespace {

// The columns of a line between the rules above and below it, by how much black they have.
class CSeparatorFinder {
public:
    CSeparatorFinder(const CRLEImage& image, const CLineImageInfo& line) : width_(image.Width()), h_(line.XHeight())
    {
        // Limited to the last row, so that there is a row to start counting from even when the
        // intrusion covers the whole image.
        const int top = line.upperIntrusion.IsEmpty() ? 0 : std::min(line.upperIntrusion.bottom, image.Height() - 1);
        const int bottom = line.lowerIntrusion.IsEmpty() ? image.Height() : line.lowerIntrusion.top;
        bandHeight_ = std::clamp(bottom, top, image.Height()) - top;
        ink_ = CalculateRLEColumnHistogram(image.Row(top), width_ + 1, bandHeight_, 1);
        // The extra columns at the end hold no ink, so a separator that touches the right edge can
        // still be compared with a column beyond it.
        ink_.resize(width_ + 2);

        const auto isText = [&](int ink) { return ink > h_ / 4; };
        textLeft_ = static_cast<int>(std::ranges::find_if(ink_, isText) - ink_.begin());
        textRight_ = static_cast<int>(ink_.rend() - std::find_if(ink_.rbegin(), ink_.rend(), isText)) - 1;
    }

    // Without any text column textLeft_ lies past the end and textRight_ is -1, which makes this
    // false. A single column of text does not count either.
    bool HasText() const { return textLeft_ < textRight_; }
    bool HasInk(CRLERun columns) const { return columns.Length() > 0 && Peak(columns.start, columns.end) > 0; }

    // None when nothing there is taller than a letter.
    std::optional<CRLERun> FindSeparatorColumns(const CLineSeparator& separator) const
    {
        const int from = std::max(separator.left, 0);
        const int to = std::min(separator.right, width_);
        // A separator closer to either end of the text than its own thickness is believed at a
        // lower height. For an x-height of 20 it needs 28 black pixels in a column there and 50
        // elsewhere, or the whole band if that is lower.
        const bool isAtTextEnd =
            std::min(separator.left - textLeft_, textRight_ - separator.right) < separator.thickness;
        const int minHeight = std::min(bandHeight_, (isAtTextEnd ? 140 : 250) * h_ / 100);
        if (from >= to || Peak(from, to) < minHeight)
            return std::nullopt;
        const int peak = Peak(from, to);
        // The crest never exceeds the peak, so both loops below stop within the range. A peak of
        // 80 with a minimum of 50 gives 64; a peak of 60 gives 50.
        const int crest = std::max(minHeight, 4 * peak / 5);
        int left = from;
        int right = to;
        while (ink_[left] < crest)
            ++left;
        while (ink_[right - 1] < crest)
            --right;
        // Down both flanks, until a letter begins.
        const auto isFoot = [&](int inner, int outer) { return ink_[inner] < ink_[outer] && ink_[inner] <= peak / 2; };
        // Each flank is followed for at most one thickness and not beyond the separator's own
        // bounds. With a peak of 60, it ends where a column of 30 or less has a blacker one
        // outside it.
        for (const int limit = std::max(from, left - separator.thickness); left > limit && !isFoot(left, left - 1);)
            --left;
        for (const int limit = std::min(to, right + separator.thickness); right < limit && !isFoot(right - 1, right);)
            ++right;
        // Nothing of the text lies beyond a separator at an end of the line, so the erased columns
        // run on to the image edge.
        return CRLERun(separator.position == CLineSeparator::Position::LeftEnd ? 0 : left,
                       separator.position == CLineSeparator::Position::RightEnd ? width_ : right);
    }

private:
    // The range must not be empty; both callers check that first.
    int Peak(int from, int to) const { return *std::max_element(&ink_[from], &ink_[to]); }

    int width_;
    int h_;
    int bandHeight_;
    std::vector<int> ink_;
    int textLeft_;
    int textRight_;
};

CRLEImage EraseColumns(const CRLEImage& image, std::vector<CRLERun> columns)
{
    // The mask rows are built from left to right, while the columns arrive in the order of the
    // separators, with the outer margins last.
    std::ranges::sort(columns, {}, &CRLERun::start);
    CRLEImageBuilder mask(image.Width());
    for (int y = 0; y < image.Height(); ++y) {
        for (const CRLERun run : columns)
            mask.AddRun(run.start, run.end);
        mask.EndRow();
    }
    return SubtractRLEImages(image, mask.Build());
}

// Searches among the rows [from, end) of an image, which may reach outside it.
class CRowFinder {
public:
    // Keeps pointers to the runs of the image, which therefore has to outlive the finder.
    explicit CRowFinder(const CRLEImage& image) : rows_(image.RowStarts()), height_(image.Height()) {}

    std::optional<int> FirstEmpty(int from, int end) const { return First(from, end, true); }
    std::optional<int> FirstInked(int from, int end) const { return First(from, end, false); }
    std::optional<int> LastEmpty(int from, int end) const
    {
        for (int y = std::min(end, height_) - 1; y >= std::max(from, 0); --y)
            if (rows_[y]->IsTerminator())
                return y;
        return std::nullopt;
    }

private:
    std::optional<int> First(int from, int end, bool isEmpty) const
    {
        for (int y = std::max(from, 0); y < std::min(end, height_); ++y)
            if (rows_[y]->IsTerminator() == isEmpty)
                return y;
        return std::nullopt;
    }

    std::vector<const CRLERun*> rows_;
    int height_;
};

// The first row to keep.
std::optional<int> FindUpperCut(const CRowFinder& rows, const CRect& intrusion, int meanLine)
{
    // The white row nearest to the intrusion is preferred, as it spares accents and other marks
    // above the mean line.
    if (const std::optional<int> white = rows.FirstEmpty(intrusion.bottom, meanLine))
        return white;
    // The intrusion may reach down past the last white row. Then the search starts at its first
    // ink, because white above that parts nothing from the text.
    const std::optional<int> rule = rows.FirstInked(intrusion.top, meanLine);
    return rule ? rows.LastEmpty(*rule, meanLine) : std::nullopt;
}

// The last row to keep.
std::optional<int> FindLowerCut(const CRowFinder& rows, const CRect& intrusion, int baseLine)
{
    if (const std::optional<int> white = rows.LastEmpty(baseLine, intrusion.top))
        return white;
    // White inside the intrusion counts only if ink follows it; otherwise there is nothing below
    // to cut off.
    const std::optional<int> white = rows.FirstEmpty(baseLine, intrusion.bottom);
    return white && rows.FirstInked(*white, intrusion.bottom) ? white : std::nullopt;
}

CRLEImage CutRows(const CRLEImage& image, const CLineImageInfo& line, std::optional<int> first, std::optional<int> last)
{
    const int h = line.XHeight();
    const bool mayHaveRules = line.textType.HasAny({ TextType::TableCell, TextType::RuledText });
    CRLEImageBuilder result(image.Width());
    for (const CRLERow& row : image.Rows()) {
        // A missing cut keeps all rows on its side.
        const bool isKept = row.y >= first.value_or(0) && row.y <= last.value_or(image.Height());
        // With an x-height of 20, a mean line at 30 and a base line at 50, the margins are the
        // rows above 20 and those from 55 down. In tables and ruled text, runs longer than 40
        // pixels are dropped there, but only on a side where a cut was found.
        const bool isMargin = (first && row.y < line.meanLine - h / 2) || (last && row.y >= line.baseLine + h / 4);
        for (const CRLERun run : row)
            if (isKept && !(mayHaveRules && isMargin && run.Length() > 2 * h))
                result.AddRun(run.start, run.end);
        // Dropped rows are still ended, as empty ones, to keep the height.
        result.EndRow();
    }
    return result.Build();
}

// A rule that no white row parts from the text has to be erased from around the letters that touch it.
std::vector<CRect> FindTouchingRules(const CRowFinder& rows, const CLineImageInfo& line, const CRect& imageRect)
{
    const CRect& lower = line.lowerIntrusion;
    const CRect& upper = line.upperIntrusion;
    std::vector<CRect> regions;
    // The region may reach a fifth of the x-height into the letters: to row 46 for a base line at
    // 50 and a mean line at 30, and on the upper side to row 34.
    if (!lower.IsEmpty() && lower.bottom >= line.baseLine && !rows.FirstEmpty(line.baseLine, lower.top))
        regions.push_back(lower & CRect(0, (4 * line.baseLine + line.meanLine) / 5, imageRect.right, imageRect.bottom));
    if (!upper.IsEmpty() && upper.top <= line.meanLine && !rows.FirstEmpty(upper.bottom, line.meanLine))
        regions.push_back(upper & CRect(0, 0, imageRect.right, (line.baseLine + 4 * line.meanLine) / 5));
    for (CRect& region : regions)
        region &= imageRect;
    std::erase(regions, CRect());
    return regions;
}

} // namespace

CRLEImage RemoveVerticalSeparators(const CRLEImage& image, CLineImageInfo& line)
{
    if (line.verticalSeparators.empty())
        return image;
    const CSeparatorFinder finder(image, line);
    // With no text to measure against, both the image and the list of separators stay as they are.
    if (!finder.HasText())
        return image;
    std::vector<CRLERun> erased;
    // Erased separators leave the list, and so do confined ones inside the line even when no
    // columns were found for them. Later users of the line info see only the rest.
    std::erase_if(line.verticalSeparators, [&](const CLineSeparator& separator) {
        const std::optional<CRLERun> columns = finder.FindSeparatorColumns(separator);
        if (columns)
            erased.push_back(*columns);
        return columns || (separator.isConfined && separator.position == CLineSeparator::Position::Inside);
    });
    const int width = image.Width();
    for (const CRLERun outside :
         { CRLERun(0, std::clamp(line.extentLeft, 0, width)), CRLERun(std::clamp(line.extentRight, 0, width), width) })
        if (finder.HasInk(outside))
            erased.push_back(outside);
    return EraseColumns(image, std::move(erased));
}

CRLEImage RemoveIntrusions(const CRLEImage& image, const CLineImageInfo& line)
{
    if (line.upperIntrusion.IsEmpty() && line.lowerIntrusion.IsEmpty())
        return image;
    const CRowFinder rows(image);
    const CRLEImage cut =
        CutRows(image, line,
                line.upperIntrusion.IsEmpty() ? std::nullopt : FindUpperCut(rows, line.upperIntrusion, line.meanLine),
                line.lowerIntrusion.IsEmpty() ? std::nullopt : FindLowerCut(rows, line.lowerIntrusion, line.baseLine));

    // The rows are those of the uncut image, yet the regions fit the cut one, since cutting moves
    // nothing.
    const std::vector<CRect> touching = FindTouchingRules(rows, line, image.Rect());
    CUnderlineRemover remover(cut, { line.baseLine, std::max(line.XHeight(), 1) });
    // In a form the long rules are the underline hypothesis's business.
    if (line.textType.Has(TextType::RuledText))
        remover.RemoveInShortRegions(touching);
    else
        remover.RemoveInRegions(touching);
    return remover.Image();
}

} // namespace Kestrel
