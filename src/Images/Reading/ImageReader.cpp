/*
 * Turns the stream of bytes that a source sends into bands of rows. A derived class requests a
 * band before Read, which has the source call OnData; that cuts the chunks into rows and buffers
 * them. Once the last row of the requested band is there, the band is built and passed to OnBand,
 * which may request the next one. Without an open request the remaining data is ignored.
 */
#include "Images/Reading/ImageReader.h"

#include "Platform/Vsk/Setup.h"

#include <cstring>

namespace Kestrel {
namespace {

// Rules out colour as well as gray, since ChooseImageMode tests it before either.
const Vsk::CCacheSetup<bool> DontReadGrayImage("Kestrel\\Gray", "DontReadGrayImage", false);

constexpr size_t BytesPerColor = 3;

CRLERun RunAt(std::span<const uint8_t> bytes, size_t offset)
{
    CRLERun run;
    // Copied, because bytes in a chunk need not be aligned for a CRLERun.
    std::memcpy(&run, bytes.subspan(offset, sizeof(run)).data(), sizeof(run));
    return run;
}

// The runs come from outside the library, so they are checked before anything relies on them.
void AddRuns(std::span<const uint8_t> row, int width, CRLEImageBuilder& image)
{
    int previousEnd = 0;
    // The strict comparison leaves out the last cell of the row, which is the terminator.
    for (size_t offset = 0; offset + sizeof(CRLERun) < row.size(); offset += sizeof(CRLERun)) {
        const CRLERun run = RunAt(row, offset);
        VSK_ASSERT(previousEnd <= run.start && run.start <= run.end && run.end <= width);
        image.AddRun(run.start, run.end);
        previousEnd = run.end;
    }
    image.EndRow();
}

void PackColors(std::span<const uint8_t> row, std::span<uint32_t> pixels)
{
    for (uint32_t& pixel : pixels) {
        // The bytes arrive as blue, green and red, which gives the 0x00BBGGRR of CColorImage.
        pixel = row[0] << 16 | row[1] << 8 | row[2];
        row = row.subspan(BytesPerColor);
    }
}

class CSimpleImageReader final : public CImageReader {
public:
    explicit CSimpleImageReader(int height) { RequestBand(0, 0, height); }

    CImageBand image;

private:
    void OnBand(CImageBand band) override { image = std::move(band); }
};

} // namespace

ImageMode ChooseImageMode(const IPageImageSource& source, const CRecognizerParams& params, bool isGrayKeptWhenFast)
{
    if (DontReadGrayImage.Get() || params.processingFlags.Has(ProcessingFlag::NoGrayImage)
        || (params.IsFast() && !isGrayKeptWhenFast))
        return ImageMode::RunLength;
    if (source.GetCapabilities().Has(ImageCapability::Color))
        return ImageMode::Color;
    return source.GetCapabilities().Has(ImageCapability::Gray) ? ImageMode::Gray : ImageMode::RunLength;
}

void CImageReader::Read(const IPageImageSource& source, const CRegion& region, ImageMode mode)
{
    VSK_ASSERT(request_ && !region.IsEmpty());
    VSK_ASSERT(mode != ImageMode::Gray || source.GetCapabilities().Has(ImageCapability::Gray));
    VSK_ASSERT(mode != ImageMode::Color || source.GetCapabilities().Has(ImageCapability::Color));
    // OnData is called from within ReadImage and measures rows by the mode and the width, so these
    // are set first.
    mode_ = mode;
    width_ = region.GetRect().Width();
    resolution_ = source.GetResolution();
    source.ReadImage(region, mode, *this);
    // A request still open here means that the source sent fewer rows than the band needs.
    VSK_ASSERT(!request_);
}

void CImageReader::RequestBand(int firstNeededRow, int top, int bottom)
{
    // The first needed row may not go back, because the rows above it may already have been
    // dropped.
    VSK_ASSERT(!request_ && firstNeededRow_ <= firstNeededRow && firstNeededRow <= top && top < bottom);
    request_ = Request{ firstNeededRow, top, bottom };
    firstNeededRow_ = firstNeededRow;
}

void CImageReader::OnData(std::span<const uint8_t> chunk)
{
    while (request_ && !chunk.empty()) {
        const std::optional<size_t> rowEnd = FindRowEnd(chunk);
        const auto taken = chunk.first(rowEnd.value_or(chunk.size()));
        unfinishedRow_.insert(unfinishedRow_.end(), taken.begin(), taken.end());
        chunk = chunk.subspan(taken.size());
        if (rowEnd) {
            rows_.push_back(std::exchange(unfinishedRow_, {}));
            DeliverCompleteBands();
        }
    }
}

std::optional<size_t> CImageReader::FindRowEnd(std::span<const uint8_t> chunk) const
{
    if (mode_ == ImageMode::RunLength) {
        // Chunks hold whole runs, so a terminator is not split between two of them.
        VSK_ASSERT(chunk.size() % sizeof(CRLERun) == 0);
        for (size_t offset = 0; offset < chunk.size(); offset += sizeof(CRLERun))
            if (RunAt(chunk, offset).IsTerminator())
                return offset + sizeof(CRLERun);
        return std::nullopt;
    }
    // A colour row 100 pixels wide takes 300 bytes; with 120 already in unfinishedRow_, 180 are
    // missing.
    const size_t missing = width_ * (mode_ == ImageMode::Color ? BytesPerColor : 1) - unfinishedRow_.size();
    return missing <= chunk.size() ? std::optional(missing) : std::nullopt;
}

void CImageReader::DeliverCompleteBands()
{
    // Repeats because the next band may overlap this one and be complete in the buffer already.
    // The request is cleared before OnBand, as RequestBand insists that none is open.
    while (request_ && firstBufferedRow_ + std::ssize(rows_) >= request_->bottom) {
        const Request request = *std::exchange(request_, std::nullopt);
        OnBand(BuildBand(request.top, request.bottom));
    }
    // Rows are dropped only after the bands are built. If the first needed row lies further down
    // than the buffer reaches, the rows in between are dropped as they arrive.
    for (; !rows_.empty() && firstBufferedRow_ < firstNeededRow_; ++firstBufferedRow_)
        rows_.pop_front();
}

CImageBand CImageReader::BuildBand(int top, int bottom) const
{
    const int height = bottom - top;
    // The buffer starts at firstBufferedRow_: with 12 there, row 3 of a band from 20 on is element
    // 11.
    const auto row = [&](int y) -> const Row& { return rows_[top + y - firstBufferedRow_]; };
    if (mode_ == ImageMode::Gray) {
        CGrayImage image(width_, height, resolution_);
        for (int y = 0; y < height; ++y)
            std::ranges::copy(row(y), image.MutableRow(y).begin());
        return image;
    }
    if (mode_ == ImageMode::Color) {
        CColorImage image(width_, height, resolution_);
        for (int y = 0; y < height; ++y)
            PackColors(row(y), image.MutableRow(y));
        return image;
    }
    CRLEImageBuilder image(width_);
    for (int y = 0; y < height; ++y)
        AddRuns(row(y), width_, image);
    return image.Build();
}

CImageBand ReadWholeImage(const IPageImageSource& source, const CRegion& region, ImageMode mode)
{
    CSimpleImageReader reader(region.GetRect().Height());
    reader.Read(source, region, mode);
    return std::move(reader.image);
}

} // namespace Kestrel
