/*
 * Decides which connected areas of a line image do not belong to its text, such as scraps of the
 * neighbouring lines, specks and rules, and builds the image without them. The areas are first
 * sorted by horizontal centre, because the search for a mark's letter walks outwards from the mark
 * and stops at the first area out of reach. CAreaRules then derives row limits from the line and
 * judges each area against the others, removed ones included, so the order of judging does not
 * matter. Rows count downwards, and most sizes are measured in x-heights.
 */
#include "Images/Areas/LineAreaClassifier.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Statistics/DynamicHistogram.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {

namespace {

// No print has more areas within an x-height; a picture that was taken for a line may have thousands.
constexpr int MaxNeighbours = 400;

int CentreOf(const CRect& rect)
{
    return (rect.left + rect.right) / 2;
}

int Percent(int value, int percent)
{
    return Vsk::RoundDivideAwayFromZero(value * percent, 100);
}

void SortByCentre(CConnectedAreas& found)
{
    std::vector<int> order(found.areas.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return CentreOf(found.areas[a].rect) < CentreOf(found.areas[b].rect); });

    std::vector<CConnectedArea> sorted;
    sorted.reserve(order.size());
    std::vector<int> newIndex(order.size());
    for (const int index : order) {
        // `order` leads from new to old places; this is the way back, which the runs need to find
        // their areas after the sort.
        newIndex[index] = static_cast<int>(sorted.size());
        sorted.push_back(found.areas[index]);
    }
    found.areas = std::move(sorted);
    for (int& area : found.areaOfRun)
        area = newIndex[area];
}

// An accent or a dot stays when it has a partner: a letter that it stands above or below.
class CAreaRules {
public:
    CAreaRules(const CLineImageInfo& line, const CLanguageSwitches& languages, std::span<const CConnectedArea> areas,
               const CRLEImage& image, int resolution)
        : line_(line),
          languages_(languages),
          areas_(areas),
          resolution_(resolution),
          height_(line.XHeight()),
          hasMarks_(languages.HasStackedMarks()),
          isRuled_(line.textType.HasAny({ TextType::TableCell, TextType::RuledText })),
          upperLimit_(FindUpperLimit()),
          lowerLimit_(FindLowerLimit()),
          lowerMarkCut_(image.Height())
    {
        // The cuts count only for Vietnamese. Their first values, 0 and the image height, exclude
        // nothing.
        if (languages.vietnamese) {
            upperMarkCut_ = EstimateUpperMarkCut(image.Width());
            lowerMarkCut_ = EstimateLowerMarkCut(image.Height());
        }
    }

    bool IsRemovable(const CConnectedArea& area) const
    {
        return IsNoise(area) || BelongsAbove(area) || BelongsBelow(area) || IsBeyondSeparator(area.rect)
               || IsIntrudingRule(area);
    }

    bool IsSolidBlock(const CConnectedArea& area) const
    {
        const CRect& rect = area.rect;
        // At resolution 300, a block of 300 by 40 counts when it spans the line's rows and 9000 of
        // its 12000 pixels are black.
        return rect.top <= line_.top && rect.bottom >= line_.bottom && rect.Width() >= resolution_
               && 10 * rect.Height() >= resolution_ && 4 * std::int64_t(area.pixels) >= 3 * rect.Area();
    }

private:
    enum class Fit { Strict, Loose };

    int FindUpperLimit() const
    {
        int limit = line_.meanLine - height_ / 2;
        if (const auto& above = line_.previousLine)
            limit = std::max(limit,
                             std::min(line_.meanLine - Percent(height_, 15), above->row + Percent(above->xHeight, 30)));
        if (!line_.upperIntrusion.IsEmpty())
            limit = std::max(limit, line_.upperIntrusion.bottom);
        return std::min(limit, line_.meanLine);
    }

    int FindLowerLimit() const
    {
        int limit = line_.baseLine + 2 * height_ / 5;
        if (const auto& below = line_.nextLine) {
            const int looseDots = line_.textType.Has(TextType::Printer) ? Percent(height_, 20) : 0;
            limit = std::min(limit, std::max(line_.baseLine + looseDots, below->row - Percent(below->xHeight, 50)));
        }
        if (!line_.lowerIntrusion.IsEmpty())
            limit = std::min(limit, line_.lowerIntrusion.top);
        return std::max(limit, line_.baseLine);
    }

    // The row that separates this line's tone marks from the scraps of the line above; 0 when there is no telling.
    int EstimateUpperMarkCut(int imageWidth) const
    {
        CDynamicHistogram scraps;
        CDynamicHistogram markTops;
        CDynamicHistogram markBottoms;
        CDynamicHistogram markHeights;
        for (const CConnectedArea& area : areas_) {
            const CRect& rect = area.rect;
            // A scrap starts at row 0, so its height is also its bottom row, and a cut one row
            // beyond the tallest scrap rejects them all. Marks come from the band that reaches 4/3
            // of an x-height above the mean line.
            if (rect.top == 0 && rect.Height() < height_ / 2)
                scraps.Add(rect.Height());
            if (rect.top != 0 && rect.bottom <= line_.meanLine && 3 * (line_.meanLine - rect.top) <= 4 * height_) {
                markTops.Add(rect.top);
                markBottoms.Add(rect.bottom);
                markHeights.Add(rect.Height());
            }
        }
        const int letterCount = std::min(imageWidth / std::max(height_, 1), 50);
        const int cut =
            !scraps.IsEmpty() && AreScrapsApart(scraps, markTops, markHeights, letterCount) ? scraps.Maximum() + 1 : 0;
        if (markBottoms.Total() <= 3)
            return cut;
        markBottoms.RemoveLowest(markBottoms.Total() / 4);
        // With x-height 20, cut 5 and 16 as the lowest bottom left, this gives min(max(5, 12), 5 +
        // 5) = 10. The cap holds the cut near the scraps, so that high marks survive.
        return std::min(std::max(cut, markBottoms.Minimum() - height_ / 5), cut + height_ / 4);
    }

    bool AreScrapsApart(const CDynamicHistogram& scraps, CDynamicHistogram markTops,
                        const CDynamicHistogram& markHeights, int letterCount) const
    {
        const int scrapHeight = scraps.GetMean();
        // For 40 letters, isOneIn(8) needs 6 scraps, since 8 * 5 is not above 40.
        const auto isOneIn = [&](int letters) { return scraps.Total() >= 3 && letters * scraps.Total() > letterCount; };
        if (markHeights.IsEmpty())
            return height_ + scrapHeight < line_.top || (isOneIn(10) && height_ / 2 + scrapHeight < line_.top);
        if (markTops.Minimum() > height_ / 5 + scrapHeight)
            return true;

        // Without the higher half, the minimum is about the median, so a single stray mark near
        // the top no longer decides. `markTops` is passed by value for this.
        markTops.RemoveLowest(markTops.Total() / 2);
        const int clearance = markTops.Minimum() - scrapHeight;
        const int markHeight = markHeights.GetMean();
        return clearance > height_ / 3 || (isOneIn(8) && 2 * scrapHeight < markHeight && clearance > markHeight);
    }

    int EstimateLowerMarkCut(int imageHeight) const
    {
        CDynamicHistogram scraps;
        for (const CConnectedArea& area : areas_)
            if (area.rect.bottom == imageHeight && 3 * area.rect.Height() < 2 * height_)
                scraps.Add(area.rect.Height());
        if (scraps.IsEmpty())
            return imageHeight;
        const int scrapHeight = scraps.GetMean();
        const bool areApart = imageHeight - line_.baseLine - scrapHeight > height_ / 3 || scrapHeight > height_ / 4;
        return areApart ? imageHeight - scrapHeight : imageHeight;
    }

    bool IsNoise(const CConnectedArea& area) const
    {
        if (area.pixels == 1 && resolution_ > 250 && height_ >= 16)
            return true;
        // At resolution 300 and x-height 30 this is max(30, 60) / 6 = 10, so specks of up to 10
        // pixels either way go.
        return line_.textType.Has(TextType::Index)
               && std::max(area.rect.Width(), area.rect.Height()) <= std::max(height_, (resolution_ + 2) / 5) / 6;
    }

    bool IsHorizontalBar(const CConnectedArea& area) const
    {
        const CRect& rect = area.rect;
        // At x-height 20, an area of 40 by 6 is a bar once 60 of its 240 pixels are black. So low
        // a share lets a slanting rule pass.
        return rect.Width() >= 4 * rect.Height() && 2 * rect.Width() >= height_ && 2 * rect.Height() <= height_
               && 5 * area.runs >= 4 * rect.Height() && 4 * std::int64_t(area.pixels) >= rect.Area();
    }

    bool BelongsAbove(const CConnectedArea& area) const
    {
        const CRect& rect = area.rect;
        // An area that starts at the line's top and barely passes the mean line must have a tall
        // letter under its middle. Areas that end above the limit without reaching the top get by
        // with the looser fit.
        const bool hangsFromTop = rect.top <= line_.top && 10 * (rect.bottom - line_.meanLine) <= height_;
        if (hangsFromTop && !HasUpperPartner(area, Fit::Strict))
            return true;
        if (rect.bottom > line_.meanLine)
            return false;
        if (rect.bottom <= upperLimit_ && !HasUpperPartner(area, Fit::Loose))
            return true;

        const bool barsMayBeText =
            (line_.textType.Has(TextType::Printer) && !isRuled_) || languages_.thai || languages_.cjk;
        const auto& above = line_.previousLine;
        // With the row of the line above at 10 and its x-height 20, a bar that starts at row 20 or
        // higher is taken for that line's, even when it stands over a letter.
        return !barsMayBeText && IsHorizontalBar(area)
               && (above ? 2 * (rect.top - above->row) <= above->xHeight : !IsTopOfLetter(area));
    }

    // The macron of an ā, or the upper bar of a Ξ.
    bool IsTopOfLetter(const CConnectedArea& bar) const
    {
        const auto isNextBar = [&](const CRect& other) {
            const int gap = other.top - bar.rect.bottom;
            return gap > 0 && gap < height_ && 2 * other.Height() < height_ && 2 * other.Width() >= bar.rect.Width()
                   && other.Width() < 2 * height_;
        };
        return HasUpperPartner(bar, Fit::Loose) || (bar.rect.Width() < 2 * height_ && HasNeighbour(bar, isNextBar));
    }

    bool BelongsBelow(const CConnectedArea& area) const
    {
        const CRect& rect = area.rect;
        const int depth = rect.top - line_.baseLine;
        // No partner is asked for here: in ruled text, whatever starts at the limit or lower goes.
        if (isRuled_ && rect.top >= lowerLimit_)
            return true;
        if (!hasMarks_ && rect.bottom >= line_.bottom && depth > 0 && area.longestRun < 3 * height_)
            return true;
        // At x-height 20 this begins 11 rows under the base line. A bar that starts higher is
        // spared by the last test, which leaves out bars.
        if (20 * depth >= 11 * height_ && (IsHorizontalBar(area) || languages_.thai))
            return true;
        // The vowels under Thai letters are broader than the dots under Vietnamese ones, and begin higher.
        const bool mayBeDot = languages_.vietnamese && !languages_.thai;
        const bool isLow = mayBeDot ? depth >= 0 && rect.bottom >= lowerLimit_ : rect.top >= lowerLimit_;
        return isLow && !IsHorizontalBar(area) && !HasLowerPartner(area);
    }

    bool IsBeyondSeparator(const CRect& rect) const
    {
        // In boxed digits, a "1" looks like a side of the box.
        const bool mayBeDigit = line_.textType.Has(TextType::Index) && 5 * std::abs(rect.Height() - height_) < height_;
        return std::any_of(line_.verticalSeparators.begin(), line_.verticalSeparators.end(),
                           [&](const CLineSeparator& rule) {
                               // At either end, what lies outside goes together with the rule;
                               // elsewhere only what lies within the rule's own columns.
                               if (rule.position == CLineSeparator::Position::LeftEnd)
                                   return rect.right <= rule.right;
                               if (rule.position == CLineSeparator::Position::RightEnd)
                                   return rect.left >= rule.left;
                               return rule.left <= rect.left && rect.right <= rule.right && !mayBeDigit;
                           });
    }

    bool IsIntrudingRule(const CConnectedArea& area) const
    {
        const auto liesIn = [&](const CRect& rule) {
            return !rule.IsEmpty() && rule.top <= area.rect.top && area.rect.bottom <= rule.bottom;
        };
        return (liesIn(line_.upperIntrusion) || liesIn(line_.lowerIntrusion)) && IsHorizontalBar(area);
    }

    // Looks at the areas within an x-height on either side. An Arabic word is one area whose centre may lie far
    // away, so there the search goes on to the first tall area that lies wholly outside.
    template <class IsPartner>
    bool HasNeighbour(const CConnectedArea& area, IsPartner isPartner) const
    {
        const int centre = CentreOf(area.rect);
        const auto isOutOfReach = [&](const CRect& other) {
            if (!languages_.arabic)
                return std::abs(CentreOf(other) - centre) > height_;
            return other.Height() >= height_ && (other.right < centre - height_ || other.left > centre + height_);
        };
        // The index comes from the address, so `area` has to be an element of `areas_`, not a
        // copy.
        const auto index = &area - areas_.data();
        for (const int step : { -1, 1 }) {
            const auto count =
                std::min<std::ptrdiff_t>(step < 0 ? index : std::ssize(areas_) - 1 - index, MaxNeighbours);
            for (int distance = 1; distance <= count && !isOutOfReach(areas_[index + step * distance].rect); ++distance)
                if (isPartner(areas_[index + step * distance].rect))
                    return true;
        }
        return false;
    }

    bool HasUpperPartner(const CConnectedArea& area, Fit fit) const
    {
        const CRect& mark = area.rect;
        // At x-height 20, a mark may be 20, 12 or 10 rows high.
        const int maxHeightInTenths = languages_.vietnamese ? 10 : hasMarks_ ? 6 : 5;
        if (10 * mark.Height() > maxHeightInTenths * height_ || mark.Width() > height_)
            return false;
        return HasNeighbour(area, [&](const CRect& letter) {
            return hasMarks_ ? IsStackedOn(mark, letter) : IsAccentOf(mark, letter, fit);
        });
    }

    bool IsStackedOn(const CRect& mark, const CRect& letter) const
    {
        const int centre = CentreOf(mark);
        // The mark may lean to the right: over a letter from 100 to 120 its centre may lie from
        // 100 to 122, as long as it starts left of 120.
        if (centre < letter.left || 10 * (centre - letter.left) > 11 * letter.Width() || mark.left >= letter.right)
            return false;
        if (languages_.vietnamese) {
            const bool isHigh = 2 * (line_.meanLine - mark.bottom) > height_;
            const bool isDoubtful = std::max(mark.Width(), mark.Height()) < height_ / 10 || centre > letter.right;
            if (mark.bottom < upperMarkCut_ || (isHigh && isDoubtful))
                return false;
        }
        const auto isCloseAbove = [&](int row) {
            return 3 * (row - mark.top) <= 4 * height_ && row - mark.bottom < height_;
        };
        // An Arabic letter may rise far above the mean line, so its own top serves as a second
        // measure.
        return isCloseAbove(line_.meanLine) || (languages_.arabic && isCloseAbove(letter.top));
    }

    bool IsAccentOf(const CRect& mark, const CRect& letter, Fit fit) const
    {
        const int gap = letter.top - mark.bottom;
        // At x-height 30, Strict asks for a letter of 40 rows and Loose for one of 24, so under
        // Strict a letter of mere x-height holds no mark.
        if ((fit == Fit::Strict ? 3 : 5) * letter.Height() < 4 * height_ || 2 * gap >= height_)
            return false;
        const auto& above = line_.previousLine;
        // A broad area that starts close to the row of the line above may be the tail of a letter
        // there. It then counts as an accent only with a gap below a fifth of the x-height, not
        // half.
        const bool mayBeDescender = above && mark.top <= line_.top && 4 * (mark.top - above->row) <= above->xHeight
                                    && 2 * mark.Width() > height_;
        if (mayBeDescender && 5 * gap >= height_)
            return false;

        const int centre = CentreOf(mark);
        const int inset = std::min(centre - letter.left, letter.right - centre);
        // For a letter from 100 to 140, Strict takes centres from 111 to 129, its middle half, and
        // Loose those from 100 to 140.
        return fit == Fit::Loose ? inset >= 0 : inset > std::abs(centre - CentreOf(letter));
    }

    bool HasLowerPartner(const CConnectedArea& area) const
    {
        if (area.rect.Height() > height_ || (languages_.arabic ? 1 : 2) * area.rect.Width() > height_)
            return false;
        return HasNeighbour(area, [&](const CRect& letter) { return HangsUnder(area, letter); });
    }

    bool HangsUnder(const CConnectedArea& area, const CRect& letter) const
    {
        const CRect& mark = area.rect;
        const int overhang = std::max(letter.left - mark.left, mark.right - letter.right);
        if (languages_.vietnamese) {
            const bool isSolidDot = 2 * area.pixels >= mark.Area();
            // At x-height 20, a letter 6 columns wide lets the mark stick out by up to 6; under
            // one of 20 or more the mark must lie strictly inside, where `overhang` is negative.
            return overhang < std::max((height_ - letter.Width()) / 2, 0) && mark.bottom <= lowerMarkCut_
                   && mark.bottom <= letter.bottom + height_ / (isSolidDot ? 2 : 3);
        }
        if (hasMarks_)
            return letter.left <= CentreOf(mark) && CentreOf(mark) <= letter.right;
        // Where the language has no such marks, only a letter that itself goes below the base
        // line, as a "g" does, can claim the area.
        const bool hasDescender = 2 * letter.Height() >= height_ && 5 * (letter.bottom - line_.baseLine) >= height_;
        return hasDescender && 2 * (mark.top - letter.bottom) <= std::min(letter.Height(), height_)
               && 8 * overhang <= height_;
    }

    const CLineImageInfo& line_;
    const CLanguageSwitches& languages_;
    std::span<const CConnectedArea> areas_;
    int resolution_;
    int height_;
    bool hasMarks_;
    bool isRuled_;
    // What lies wholly beyond these rows needs a partner.
    int upperLimit_;
    int lowerLimit_;
    // No Vietnamese mark ends beyond these rows.
    int upperMarkCut_ = 0;
    int lowerMarkCut_;
};

} // namespace

CLineAreaClassifier::CLineAreaClassifier(const CLineImageInfo& line, const CRLEImage& image, int resolution)
    : CLineAreaClassifier(line, image, resolution, CurrentParams().languages)
{
}

CLineAreaClassifier::CLineAreaClassifier(const CLineImageInfo& line, const CRLEImage& image, int resolution,
                                         const CLanguageSwitches& languages)
    : image_(image), areas_(ExtractConnectedAreas(image))
{
    // Has to come before the rules, which hold a span over the areas and count on their order.
    SortByCentre(areas_);
    const CAreaRules rules(line, languages, areas_.areas, image, resolution);
    for (const CConnectedArea& area : areas_.areas) {
        isRemoved_.push_back(rules.IsRemovable(area));
        hasSolidBlock_ |= rules.IsSolidBlock(area);
    }
}

CRLEImage CLineAreaClassifier::CreateFilteredImage() const
{
    return KeepAreas(
        image_, areas_, [this](int area) { return !isRemoved_[area]; });
}

} // namespace Kestrel
