/*
 * Walks through the lines in their given order, with one band of the block requested at a time.
 * Extract records the source and the block's rectangle, asks for the first band and starts the
 * reading. Each band that arrives is cropped to its line, described in coordinates of its own and
 * given to the receiver before the next band is requested. The index of the current line links
 * these steps, so it may advance only after the line is delivered.
 */
#include "Page/Blocks/LineExtractor.h"

namespace Kestrel {
namespace {

constexpr int Upward = -1;
constexpr int Downward = 1;

} // namespace

CLineExtractor::CLineExtractor(TextTypes textType, std::span<const CBlockLineInfo> lines, const Receiver& receiver)
    : textType_(textType), lines_(lines), receiver_(receiver)
{
    VSK_ASSERT(!lines.empty());
}

void CLineExtractor::Extract(const IPageImageSource& source, const CRegion& image, ImageMode mode)
{
    source_ = &source;
    // The rectangle is needed before the first request, which counts rows from its top. The line
    // index is not reset here, so an extractor serves for one extraction.
    blockRect_ = image.GetRect();
    RequestCurrentLine();
    Read(source, image, mode);
}

void CLineExtractor::RequestCurrentLine()
{
    // The first value is the smallest top among this line and all later ones, because a later line
    // may start higher. For tops 40 and 10 it is 10 already at the first request, though the band
    // itself starts at 40.
    const auto rest = lines_.subspan(currentLine_);
    if (!rest.empty())
        RequestBand(std::ranges::min_element(rest, {}, &CBlockLineInfo::top)->top - blockRect_.top,
                    rest.front().top - blockRect_.top, rest.front().bottom - blockRect_.top);
}

void CLineExtractor::OnBand(CImageBand band)
{
    const CBlockLineInfo& line = lines_[currentLine_];
    // Columns are counted from the left of the block and rows from the top of the line, as in the
    // band. In a block that starts at column 100, a line from 130 begins at 30.
    const CRect columns = GetImageRect(line).Shifted(-blockRect_.left, -line.top);
    const auto makeLineImage = [&]<class Image>(const Image& pixels) {
        const Image image = columns.Width() < pixels.Width() ? pixels.Crop(columns) : pixels;
        if constexpr (std::is_same_v<Image, CRLEImage>)
            return Vsk::MakeObject<CTopLevelLineImage>(image, DescribeCurrentLine(), source_->GetResolution(),
                                                       source_->GetScanResolution());
        else
            return Vsk::MakeObject<CTopLevelLineImage>(image, DescribeCurrentLine(), source_->GetScanResolution());
    };
    // A blank line still uses up its band and reaches the receiver, so the count of lines stays
    // right. One column is enough, and it is not cropped, since the line's rectangle is never
    // narrower than that.
    receiver_(line.hasEmptyImage ? makeLineImage(CRLEImage::Blank(1, columns.Height()))
                                 : std::visit(makeLineImage, band));
    ++currentLine_;
    RequestCurrentLine();
}

// The line between its limits, and at least one column of it.
CRect CLineExtractor::GetImageRect(const CBlockLineInfo& line) const
{
    // Limits outside the block are pulled in. For a block from 100 to 200 and a left limit of 250,
    // the result is the single column 199. The block's rectangle must not be empty, or the
    // clamping has no valid range.
    const int left = std::clamp(line.leftLimit, blockRect_.left, blockRect_.right - 1);
    return { left, line.top, std::clamp(line.rightLimit, left + 1, blockRect_.right), line.bottom };
}

CLineImageInfo CLineExtractor::DescribeCurrentLine() const
{
    CLineImageInfo info{ lines_[currentLine_], {}, textType_ };
    // A bounded line gets a previous line only if it starts at the left edge of the block, and a
    // next line only if it has no right limit.
    if (!info.isBounded || info.leftLimit <= blockRect_.left)
        info.previousLine = EstimateNeighbour(Upward, &CBlockLineInfo::baseLine);
    if (!info.isBounded || info.rightLimit == CBlockLineInfo::NoRightLimit)
        info.nextLine = EstimateNeighbour(Downward, &CBlockLineInfo::meanLine);
    // The origin moves last, because the neighbours and the image rectangle are worked out in the
    // coordinates of the block's lines.
    info.MoveOrigin(GetImageRect(info).TopLeft());
    return info;
}

// Where the block has no line on that side, two lines of even size and spacing on the other side tell where one of
// another block would stand.
std::optional<CNeighbourLine> CLineExtractor::EstimateNeighbour(int direction, int CBlockLineInfo::*facingRow) const
{
    // Positive steps go towards the wanted neighbour and negative ones away from it, whichever the
    // direction. Past either end the result is null.
    const auto lineAt = [&](int steps) {
        const int index = currentLine_ + steps * direction;
        return index >= 0 && index < std::ssize(lines_) ? &lines_[index] : nullptr;
    };
    if (const CBlockLineInfo* neighbour = lineAt(1); neighbour && !neighbour->hasEmptyImage)
        return CNeighbourLine{ neighbour->*facingRow, neighbour->XHeight() };
    // If the line two steps away exists, so does the nearer one, which makes the second test
    // valid.
    if (!lineAt(-2) || lineAt(-1)->hasEmptyImage)
        return std::nullopt;

    const CBlockLineInfo& line = *lineAt(0);
    const CBlockLineInfo& near = *lineAt(-1);
    const CBlockLineInfo& far = *lineAt(-2);
    const int nearStep = line.*facingRow - near.*facingRow;
    const int farStep = near.*facingRow - far.*facingRow;
    // A quarter of the largest x-height: at 20 it is 5, so sizes or steps that differ by 4 pass
    // and by 5 do not. Below an x-height of 4 it is 0, and no estimate is made.
    const int tolerance = std::max({ line.XHeight(), near.XHeight(), far.XHeight() }) / 4;
    if (std::max({ std::abs(line.XHeight() - near.XHeight()), std::abs(line.XHeight() - far.XHeight()),
                   std::abs(nearStep - farStep) })
        >= tolerance)
        return std::nullopt;
    // The steps carry their sign, so the same sum works upwards and downwards. Facing rows at 100,
    // 140 and 180, going down, put the neighbour at 220.
    return CNeighbourLine{ line.*facingRow + (nearStep + farStep) / 2,
                           (line.XHeight() + near.XHeight() + far.XHeight()) / 3 };
}

} // namespace Kestrel
