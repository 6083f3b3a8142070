/*
 * Turns a block and its drop capital region into what line extraction needs: an image region and
 * one record per line. The records in lines_ stand in the same order as the lines of the block,
 * and the steps rely on that to match them by index. The constructor clips objects to lines, then
 * lets separators mark lines as blank, add intrusions or be listed, and only then places the
 * listed ones at line ends. Vertical rules may also widen the image region. Run changes nothing
 * more: it chooses the image mode from the current parameters and has the lines cut from that
 * region.
 */
#include "Page/Blocks/BlockRecognizer.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/SeparatorCover.h"

namespace Kestrel {
namespace {

// Rules are a little wider than the host says.
constexpr int SeparatorMargin = 2;

// A band of rows with no limit on columns, so that clipping an area to it yields the full width
// the area has there.
CRect Rows(int top, int bottom)
{
    return { CBlockLine::NoLeftLimit, top, CBlockLine::NoRightLimit, bottom };
}

bool HasRulesInLines(const CPageBlock& block)
{
    return block.kind == BlockKind::TableCell || block.kind == BlockKind::RuledText;
}

// The image keeps the first and the last row of the block, since the lines are counted from them.
CRegion WithoutDropCaps(const CRegion& area, CRegion dropCaps)
{
    // The drop capitals are taken out once on trial, to see whether the first or last row vanishes
    // with them. If a capital fills the full width of rows 100 to 140 in a block that starts at
    // 100, the rest starts at 140, so row 100 is removed from the capital's region and the second
    // subtraction leaves it in the image. When nothing is left at all, both rows are kept.
    const CRect whole = area.GetRect();
    CRegion image = area;
    image.ExcludeRegion(dropCaps);
    const CRect rest = image.GetRect();
    if (rest.IsEmpty() || rest.top != whole.top)
        dropCaps.SubtractRect({ whole.left, whole.top, whole.right, whole.top + 1 });
    if (rest.IsEmpty() || rest.bottom != whole.bottom)
        dropCaps.SubtractRect({ whole.left, whole.bottom - 1, whole.right, whole.bottom });
    image = area;
    image.ExcludeRegion(dropCaps);
    return image;
}

CBlockLineInfo DescribeLine(const CBlockLine& line, const CRegion& area)
{
    // The extent is what the area really covers within the line, so in a block of irregular shape
    // it can be narrower than the limits.
    const CRect extent = area.GetRectWithin(line.Rect());
    return { .baseLine = line.baseLine,
             .meanLine = line.meanLine,
             .bottom = line.bottom,
             .top = line.top,
             .leftLimit = line.leftLimit,
             .rightLimit = line.rightLimit,
             .extentLeft = extent.left,
             .extentRight = extent.right,
             .isBounded = line.isBounded,
             .letterPitch = line.letterPitch };
}

// Notes a rule that enters the line from above or below. An end within half an x-height of the
// block's edge is stretched to that edge, so that no sliver stays beside the rule.
void AddIntrusion(const CRect& rule, const CRect& bounds, CBlockLineInfo& line)
{
    const int reach = line.XHeight() / 2;
    const CRect intrusion(rule.left - bounds.left <= reach ? bounds.left : rule.left, std::max(rule.top, line.top),
                          bounds.right - rule.right <= reach ? bounds.right : rule.right,
                          std::min(rule.bottom, line.bottom));
    // With a mean line at 30 and a base line at 50 the middle is 40. A rule ending at 34 intrudes
    // from above and one starting at 44 from below, while one from 36 to 42 spans the middle and
    // counts as neither. Several rules on one side merge into one rectangle.
    const int middle = (line.baseLine + line.meanLine) / 2;
    if (line.top < rule.bottom && rule.bottom < middle)
        line.upperIntrusion |= intrusion;
    else if (middle < rule.top && rule.top < line.bottom)
        line.lowerIntrusion |= intrusion;
}

} // namespace

CBlockRecognizer::CBlockRecognizer(const CPageBlock& block, const CRegion& dropCapRegion)
    : block_(block), image_(WithoutDropCaps(block.area, dropCapRegion))
{
    VSK_ASSERT(!block.lines.empty());
    for (const CBlockLine& line : block.lines)
        lines_.push_back(DescribeLine(line, block.area));

    // The remaining steps all work on the records made above, so lines_ has to be complete by now.
    AddObjects();
    if (HasRulesInLines(block))
        for (const CBlockSeparator& separator : block.horizontalSeparators)
            AddHorizontalSeparator(separator);
    // A dotted rule of thickness below 2 is left out altogether: it gives neither a separator nor
    // an overhang.
    for (const CBlockSeparator& separator : block.verticalSeparators)
        if (separator.style != CBlockSeparator::Style::Dotted || separator.thickness < 2)
            AddVerticalSeparator(separator);
    // This comes last because it reads the separators that the loop above has stored.
    for (CBlockLineInfo& line : lines_)
        PlaceVerticalSeparators(line);
}

void CBlockRecognizer::Run(const CLineExtractor::Receiver& receiver) const
{
    // The text type and the image mode come from the parameter set that is current now, so it must
    // still be the one of this block.
    const CActiveParams& active = CurrentParams();
    const ImageMode mode = ChooseImageMode(*block_.image, active.params, block_.flags.Has(BlockFlag::GrayInFastMode));
    CLineExtractor(active.blockTextType, lines_, receiver).Extract(*block_.image, image_, mode);
}

void CBlockRecognizer::AddObjects()
{
    std::vector<CLineObject> candidates;
    for (const CBlockObject& object : block_.objects) {
        // Only objects of the same polarity as the image are used: inverted ones for an inverted
        // image, the others for a normal one.
        if (object.isInverted != block_.image->GetCapabilities().Has(ImageCapability::Inverted))
            continue;
        for (const CRect& rect : object.area.GetRectangles())
            candidates.push_back(
                { rect, static_cast<TextureKind>(object.kind), object.firstValue, object.secondValue });
    }
    // The order by top row is what allows the search below to stop early. Objects with equal tops
    // keep the order of the host.
    std::ranges::stable_sort(candidates, {}, [](const CLineObject& object) { return object.rect.top; });

    for (size_t i = 0; i < lines_.size(); ++i) {
        const CRect line = block_.area.GetRectWithin(block_.lines[i].Rect());
        // The candidate is copied, since clipping it to this line must not shorten it for the next
        // one. An object that spans two lines ends up in both, each with its own part.
        for (CLineObject object : candidates) {
            if (object.rect.top >= line.bottom)
                break;
            object.rect &= line;
            if (!object.rect.IsEmpty())
                lines_[i].objects.push_back(object);
        }
    }
}

void CBlockRecognizer::AddHorizontalSeparator(const CBlockSeparator& separator)
{
    const CRect rule = GetSeparatorRect(block_, separator);
    if (rule.IsEmpty())
        return;
    // A line that the separator covers is only marked, not removed, so that indexes stay matched.
    // The extractor then delivers a blank image for it.
    for (size_t i = 0; i < lines_.size(); ++i)
        if (IsLineCoveredBySeparator(block_, block_.lines[i], separator))
            lines_[i].hasEmptyImage = true;
        else
            AddIntrusion(rule, block_.area.GetRect(), lines_[i]);
}

void CBlockRecognizer::AddVerticalSeparator(const CBlockSeparator& separator)
{
    if (!HasRulesInLines(block_))
        AddOverhangs(separator);

    for (CBlockLineInfo& line : lines_) {
        const CRect crossing = separator.area.GetRectWithin(Rows(line.top, line.bottom));
        const CRect rule = crossing.Inflated(SeparatorMargin, 0);
        // The rule has to meet the zone between mean line and base line. With those at 30 and 50,
        // a part from 45 to 60 counts and one from 15 to 25 does not. Emptiness is tested on the
        // crossing itself, before the margin gives it width.
        if (!crossing.IsEmpty() && crossing.top <= line.baseLine && crossing.bottom >= line.meanLine
            && rule.Intersects(block_.area.GetRect()))
            line.verticalSeparators.push_back(
                { rule.left, rule.right, separator.thickness, IsConfined(separator, line) });
    }
}

// A rule that crosses the border of the block is read whole, so that it can be told from a letter.
void CBlockRecognizer::AddOverhangs(const CBlockSeparator& separator)
{
    // Added strips are clipped to the page, since a rule may reach beyond the image.
    const CRect page(0, 0, block_.image->GetWidth(), block_.image->GetHeight());
    for (const CRect& area : block_.area.GetRectangles()) {
        for (const CRect& rule : separator.area.GetRectangles()) {
            const int top = std::max(area.top, rule.top);
            const int bottom = std::min(area.bottom, rule.bottom);
            // With the area starting at column 100, a rule from 96 to 104 adds columns 96 to 100.
            // A rule that ends exactly at 100 only touches the area and is added too.
            if (rule.left < area.left && area.left <= rule.right)
                image_.AddRect(CRect(rule.left, top, area.left, bottom) & page);
            else if (rule.left < area.right && area.right <= rule.right)
                image_.AddRect(CRect(area.right, top, rule.right, bottom) & page);
        }
    }
}

// Tells whether the rule lies wholly within the rows of this line. A rule that starts or ends
// exactly at the edge of an area rectangle, with room on both sides, is taken to run on outside
// and so is not confined. In a table cell no rule is.
bool CBlockRecognizer::IsConfined(const CBlockSeparator& separator, const CBlockLineInfo& line) const
{
    const CRect rule = separator.area.GetRect();
    const auto runsOutOf = [&](const CRect& area) {
        return area.left < rule.left && rule.right < area.right && (rule.top == area.top || rule.bottom == area.bottom);
    };
    return line.top <= rule.top && rule.bottom <= line.bottom && block_.kind != BlockKind::TableCell
           && std::ranges::none_of(block_.area.GetRectangles(), runsOutOf);
}

void CBlockRecognizer::PlaceVerticalSeparators(CBlockLineInfo& line) const
{
    // The ends are measured between mean line and base line only, because the area may have
    // another width in other rows.
    const CRect band = block_.area.GetRectWithin(Rows(line.meanLine, line.baseLine));
    // The gap to the end must be less than the rule's thickness: with the band starting at 100 and
    // a thickness of 4, a left side at 103 qualifies and one at 104 does not. The left end is
    // tested first and wins in a band so narrow that both would fit. Other separators keep their
    // default position.
    for (CLineSeparator& separator : line.verticalSeparators)
        if (separator.left - band.left < separator.thickness && separator.right > band.left)
            separator.position = CLineSeparator::Position::LeftEnd;
        else if (band.right - separator.right < separator.thickness && separator.left < band.right)
            separator.position = CLineSeparator::Position::RightEnd;
}

} // namespace Kestrel
