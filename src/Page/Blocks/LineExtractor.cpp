#include "Page/Blocks/LineExtractor.h"

namespace Kestrel {
namespace {

constexpr int Upward = -1;
constexpr int Downward = 1;

template <class Image>
Image CropToLimits(const Image& band, const CBlockLineInfo& line)
{
    const int left = std::min(line.leftLimit, band.Width() - 1);
    const int right = std::clamp(line.rightLimit, left + 1, band.Width());
    return right - left == band.Width() ? band : band.Crop({ left, 0, right, band.Height() });
}

} // namespace

CLineExtractor::CLineExtractor(TextTypes textType, std::span<const CBlockLineInfo> lines, const Receiver& receiver)
    : textType_(textType), lines_(lines), receiver_(receiver)
{
    VSK_ASSERT(!lines.empty());
}

void CLineExtractor::Extract(const IPageImageSource& source, const CRegion& image, ImageMode mode)
{
    source_ = &source;
    origin_ = image.GetRect().TopLeft();
    RequestCurrentLine();
    Read(source, image, mode);
}

void CLineExtractor::RequestCurrentLine()
{
    const auto rest = lines_.subspan(currentLine_);
    if (!rest.empty())
        RequestBand(std::ranges::min_element(rest, {}, &CBlockLineInfo::top)->top, rest.front().top,
                    rest.front().bottom);
}

void CLineExtractor::OnBand(CImageBand band)
{
    const CBlockLineInfo& line = lines_[currentLine_];
    if (line.hasEmptyImage)
        band = CRLEImage::Blank(1, line.bottom - line.top);
    const auto makeLineImage = [&]<class Image>(const Image& pixels) {
        const Image image = CropToLimits(pixels, line);
        if constexpr (std::is_same_v<Image, CRLEImage>)
            return Vsk::MakeObject<CTopLevelLineImage>(image, DescribeCurrentLine(), source_->GetResolution(),
                                                       source_->GetScanResolution());
        else
            return Vsk::MakeObject<CTopLevelLineImage>(image, DescribeCurrentLine(), source_->GetScanResolution());
    };
    receiver_(std::visit(makeLineImage, band));
    ++currentLine_;
    RequestCurrentLine();
}

CLineImageInfo CLineExtractor::DescribeCurrentLine() const
{
    CLineImageInfo info{ lines_[currentLine_], origin_.x, origin_.y, textType_ };
    info.extentLeft -= info.leftLimit;
    info.extentRight -= info.leftLimit;
    if (!info.isBounded || info.leftLimit == CBlockLineInfo::NoLeftLimit)
        info.previousLine = EstimateNeighbour(Upward, &CBlockLineInfo::baseLine);
    if (!info.isBounded || info.rightLimit == CBlockLineInfo::NoRightLimit)
        info.nextLine = EstimateNeighbour(Downward, &CBlockLineInfo::meanLine);
    return info;
}

// Where the block has no line on that side, two lines of even size and spacing on the other side tell where one of
// another block would stand.
std::optional<CNeighbourLine> CLineExtractor::EstimateNeighbour(int direction, int CBlockLineInfo::*facingRow) const
{
    const auto lineAt = [&](int steps) {
        const int index = currentLine_ + steps * direction;
        return index >= 0 && index < std::ssize(lines_) ? &lines_[index] : nullptr;
    };
    if (const CBlockLineInfo* neighbour = lineAt(1); neighbour && !neighbour->hasEmptyImage)
        return CNeighbourLine{ neighbour->*facingRow, neighbour->XHeight() };
    if (!lineAt(-2) || lineAt(-1)->hasEmptyImage)
        return std::nullopt;

    const CBlockLineInfo& line = *lineAt(0);
    const CBlockLineInfo& near = *lineAt(-1);
    const CBlockLineInfo& far = *lineAt(-2);
    const int nearStep = line.*facingRow - near.*facingRow;
    const int farStep = near.*facingRow - far.*facingRow;
    const int tolerance = std::max({ line.XHeight(), near.XHeight(), far.XHeight() }) / 4;
    if (std::max({ std::abs(line.XHeight() - near.XHeight()), std::abs(line.XHeight() - far.XHeight()),
                   std::abs(nearStep - farStep) })
        >= tolerance)
        return std::nullopt;
    return CNeighbourLine{ line.*facingRow + (nearStep + farStep) / 2,
                           (line.XHeight() + near.XHeight() + far.XHeight()) / 3 };
}

} // namespace Kestrel
