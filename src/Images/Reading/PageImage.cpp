/*
 * Keeps a page as runs, with optional darkness and colour, and streams any region of it to a
 * callback. The constructor encodes the bits as runs, and SetGray and SetColor add the other
 * forms, which GetCapabilities then reports. ReadImage works out for each row which columns belong
 * to the region, fills one buffer by EncodeRuns or CopyPixels, and passes it on as a chunk.
 * Coordinates in the output count from the left edge of the region's bounds.
 */
#include <Kestrel/PageImage.h>

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLERows.h"
#include "Platform/Vsk/Strings.h"

#include <bit>
#include <cstring>

namespace Kestrel {
namespace {

constexpr int BytesPerColor = 3;
constexpr uint8_t White = 255;
// The three channels of the reserved colour are equal, so its lowest byte, 0xFE, can fill whole
// pixels.
constexpr uint8_t ReservedChannel = static_cast<uint8_t>(ReservedBackgroundColor);

// The first column from x on that has the colour; the width when there is none.
int FindPixel(const uint8_t* row, int x, int width, bool isBlack)
{
    // Black bits are set, so a search for white inverts the byte. In 0x1C the first black column
    // is 3; from there the inverted byte shifted left by 3 is 0x18, whose three leading zeros put
    // the next white column at 6. The minimum in the return keeps padding bits out.
    const uint8_t flip = isBlack ? 0 : 0xFF;
    for (; x < width; x = (x / 8 + 1) * 8)
        if (const auto rest = static_cast<uint8_t>((row[x / 8] ^ flip) << x % 8); rest != 0)
            return std::min(x + std::countl_zero(rest), width);
    return width;
}

void AppendRun(CRLERun run, std::vector<uint8_t>& row)
{
    row.resize(row.size() + sizeof(run));
    std::memcpy(row.data() + row.size() - sizeof(run), &run, sizeof(run));
}

} // namespace

void CheckPageGeometry(int width, int height, int resolution)
{
    if (std::min(width, height) <= 0 || std::max(width, height) > MaxRLEImageSide)
        Vsk::GenerateCheck(ERR_KS_BAD_PAGE, Vsk::Format("%d by %d pixels, where a side may have 1 to %d", width, height,
                                                        MaxRLEImageSide));
    if (resolution <= 0 || resolution > MaxRLEImageSide)
        Vsk::GenerateCheck(ERR_KS_BAD_PAGE, Vsk::Format("a resolution of %d dpi", resolution));
}

CPageImage::CPageImage(int width, int height, int resolution, CPixelRows bits)
    : width_(width), height_(height), resolution_(resolution), scanResolution_{ resolution, resolution }
{
    CheckPageGeometry(width, height, resolution);
    VSK_ASSERT(bits.data && bits.bytesPerRow * 8 >= static_cast<size_t>(width));
    for (int y = 0; y < height; ++y) {
        const uint8_t* const row = bits.data + y * bits.bytesPerRow;
        // Row y owns the runs from rowStarts_[y] up to rowStarts_[y + 1]. The entry added after
        // the loop closes the last row.
        rowStarts_.push_back(runs_.size());
        // The search resumes at the end of the last run, which is white or the width, so the runs
        // of a row are sorted and apart.
        for (int x = FindPixel(row, 0, width, true); x < width; x = FindPixel(row, runs_.back().end, width, true))
            runs_.push_back({ x, FindPixel(row, x, width, false) });
    }
    rowStarts_.push_back(runs_.size());
}

void CPageImage::SetGray(CPixelRows pixels)
{
    VSK_ASSERT(pixels.data && pixels.bytesPerRow >= static_cast<size_t>(width_));
    darkness_.resize(static_cast<size_t>(width_) * height_);
    const int width = width_;
    for (int y = 0; y < height_; ++y) {
        const uint8_t* const row = pixels.data + y * pixels.bytesPerRow;
        uint8_t* const target = &darkness_[static_cast<size_t>(y) * width];
        for (int x = 0; x < width; ++x) {
            // The input is brightness. A value of 254 would become darkness 1, the mark for pixels
            // without data, and is stored as 0 instead.
            const auto darkness = static_cast<uint8_t>(White - row[x]);
            target[x] = darkness == ReservedBackgroundGray ? uint8_t{ 0 } : darkness;
        }
    }
}

void CPageImage::SetColor(CPixelRows pixels)
{
    const size_t rowSize = width_ * BytesPerColor;
    VSK_ASSERT(pixels.data && pixels.bytesPerRow >= rowSize);
    colors_.resize(rowSize * height_);
    auto target = colors_.begin();
    for (int y = 0; y < height_; ++y) {
        const uint8_t* const row = pixels.data + y * pixels.bytesPerRow;
        // Reading each pixel backwards reverses its channels, and any channel equal to the
        // reserved one becomes white: 10, 254, 30 is stored as 30, 255, 10.
        for (const uint8_t* pixel = row; pixel < row + rowSize; pixel += BytesPerColor)
            target = std::replace_copy(std::reverse_iterator(pixel + BytesPerColor), std::reverse_iterator(pixel),
                                       target, ReservedChannel, White);
    }
}

CImageCapabilities CPageImage::GetCapabilities() const
{
    return CImageCapabilities()
        .Set(ImageCapability::Gray, !darkness_.empty())
        .Set(ImageCapability::Color, !colors_.empty());
}

void CPageImage::ReadImage(const CRegion& region, ImageMode mode, IRecognizerImageCallback& callback) const
{
    const CRect bounds = region.GetRect();
    VSK_ASSERT(bounds.Width() <= MaxRLEImageSide);
    std::vector<CRect> rects = region.GetRectangles();
    for (CRect& rect : rects)
        rect &= CRect(0, 0, width_, height_);
    // Spans must run from left to right, since EncodeRuns writes the runs in the order of the
    // spans.
    std::ranges::sort(rects, {}, &CRect::left);

    std::vector<Span> spans;
    std::vector<uint8_t> row;
    // Rows come from the unclipped bounds, so the receiver gets as many as the region is high. A
    // row without spans is still sent, as a lone terminator or as reserved pixels.
    for (int y = bounds.top; y < bounds.bottom; ++y) {
        spans.clear();
        for (const CRect& rect : rects) {
            if (y < rect.top || y >= rect.bottom)
                continue;
            // Joins spans that touch, as otherwise a run across the seam would be sent in two
            // pieces: 0 to 50 and 50 to 80 become 0 to 80.
            if (!spans.empty() && spans.back().end == rect.left)
                spans.back().end = rect.right;
            else
                spans.push_back({ rect.left, rect.right });
        }
        if (mode == ImageMode::RunLength)
            EncodeRuns(y, spans, bounds, row);
        else
            CopyPixels(y, spans, bounds, mode, row);
        callback.OnData(row);
    }
}

void CPageImage::EncodeRuns(int y, std::span<const Span> spans, const CRect& bounds, std::vector<uint8_t>& row) const
{
    row.clear();
    for (const Span span : spans) {
        const auto end = runs_.begin() + rowStarts_[y + 1];
        // Finds the first run that ends after the span starts. With bounds from 15 on, a run from
        // 10 to 30 in a span from 20 to 25 is sent as 5 to 10.
        auto run = std::ranges::upper_bound(runs_.begin() + rowStarts_[y], end, span.start, {}, &Span::end);
        for (; run != end && run->start < span.end; ++run)
            AppendRun({ std::max(run->start, span.start) - bounds.left, std::min(run->end, span.end) - bounds.left },
                      row);
    }
    // Sent for an empty row too, because the receiver tells rows apart by it.
    AppendRun(RLETerminator, row);
}

void CPageImage::CopyPixels(int y, std::span<const Span> spans, const CRect& bounds, ImageMode mode,
                            std::vector<uint8_t>& row) const
{
    const bool isColor = mode == ImageMode::Color;
    const std::vector<uint8_t>& pixels = isColor ? colors_ : darkness_;
    const size_t pixelSize = isColor ? BytesPerColor : 1;
    VSK_ASSERT(!pixels.empty());
    // Refills the reused buffer, so columns of the bounds that no span covers are marked as
    // carrying no data.
    row.assign(bounds.Width() * pixelSize, isColor ? ReservedChannel : ReservedBackgroundGray);
    for (const Span span : spans) {
        std::copy_n(&pixels[(static_cast<size_t>(y) * width_ + span.start) * pixelSize],
                    (span.end - span.start) * pixelSize, &row[(span.start - bounds.left) * pixelSize]);
    }
}

} // namespace Kestrel
