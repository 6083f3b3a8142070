/*
 * Checks that a streamed page image arrives as correct bands, whatever the chunks it comes in. A
 * wrapper replays a page in pieces of a chosen size, and a small reader asks for two overlapping
 * bands. The remaining tests read whole images to fix how white, gray and colour values come out,
 * how the image mode is chosen, and which page sizes are refused.
 */
#include "Images/Reading/ImageReader.h"

#include "Support/Failures.h"
#include "Support/Images/PageImages.h"
#include "Support/Images/Picture.h"

namespace Kestrel {
namespace {

// Streams in chunks that end anywhere in a row.
class CChoppedImage : public IPageImageSource, private IRecognizerImageCallback {
public:
    // The page is held by reference and must outlive this object. The chunk size must be at least
    // 1, or ReadImage would never get to the end of the stream.
    CChoppedImage(const CPageImage& image, size_t chunkSize) : image_(image), chunkSize_(chunkSize) {}

    CImageCapabilities GetCapabilities() const override { return image_.GetCapabilities(); }
    int GetWidth() const override { return image_.GetWidth(); }
    int GetHeight() const override { return image_.GetHeight(); }
    int GetResolution() const override { return image_.GetResolution(); }

    // A second object of this class collects the page's whole stream, because this one is const
    // and cannot store it. The stream is then passed on in pieces. The last piece may be shorter,
    // hence the minimum: a span must not be cut beyond its size.
    void ReadImage(const CRegion& region, ImageMode mode, IRecognizerImageCallback& callback) const override
    {
        CChoppedImage collector(image_, chunkSize_);
        image_.ReadImage(region, mode, collector);
        for (std::span<const uint8_t> rest = collector.stream_; !rest.empty();
             rest = rest.subspan(std::min(chunkSize_, rest.size())))
            callback.OnData(rest.first(std::min(chunkSize_, rest.size())));
    }

private:
    void OnData(std::span<const uint8_t> chunk) override { stream_.insert(stream_.end(), chunk.begin(), chunk.end()); }

    const CPageImage& image_;
    size_t chunkSize_;
    std::vector<uint8_t> stream_;
};

// Asks for the rows 10 to 20, and then for 5 to 12.
class COverlappingReader final : public CImageReader {
public:
    COverlappingReader() { RequestBand(5, 10, 20); }

    std::vector<CRLEImage> bands;

private:
    // The second request is made while the first band is being delivered and begins before that
    // band, so rows already passed must still be available. The size check stops it from asking
    // again after the second band.
    void OnBand(CImageBand band) override
    {
        bands.push_back(std::get<CRLEImage>(band));
        if (bands.size() == 1)
            RequestBand(5, 5, 12);
    }
};

TEST(ImageReader, BandsMayOverlapAndChunksEndAnywhere)
{
    const CRLEImage picture = RandomPicture(61, 30, 1);
    const CPageImage page = ToPageImage(picture);
    // The sizes run from a few bytes up to more than the whole stream, which then comes in one
    // chunk.
    for (const size_t chunkSize : { 4, 28, 100000 }) {
        COverlappingReader reader;
        reader.Read(CChoppedImage(page, chunkSize), picture.Rect(), ImageMode::RunLength);
        EXPECT_THAT(reader.bands,
                    testing::ElementsAre(picture.Crop({ 0, 10, 61, 20 }), picture.Crop({ 0, 5, 61, 12 })));
    }
}

TEST(ImageReader, WhatLiesOutsideTheRegionOrThePageIsWhite)
{
    CPageImage page = ToPageImage(Picture({ "####", "####" }));
    const uint8_t black[12] = {};
    page.SetGray({ black, 4 });
    // The region starts at column 1 and reaches one column past the page, and a single pixel is
    // taken out of its second row. Both the hole and the extra column must read as white.
    CRegion region({ 1, 0, 5, 2 });
    region.SubtractRect({ 2, 1, 3, 2 });

    EXPECT_EQ(std::get<CRLEImage>(ReadWholeImage(page, region, ImageMode::RunLength)), Picture({ "###.", "#.#." }));
    // Gray values come out as darkness: the page's 0 turns into 255, and white is 1. Chunks of 3
    // bytes do not line up with rows four pixels wide.
    const auto gray = std::get<CGrayImage>(ReadWholeImage(CChoppedImage(page, 3), region, ImageMode::Gray));
    EXPECT_THAT(std::vector(gray.Pixels().begin(), gray.Pixels().end()),
                testing::ElementsAre(255, 255, 255, 1, 255, 1, 255, 1));
}

TEST(ImageReader, ColoursKeepTheirChannelsUnlessTheParametersWantSpeed)
{
    CPageImage page = ToPageImage(Picture({ "#" }));
    const uint8_t orange[] = { 0xF0, 0x80, 0x10 };
    page.SetColor({ orange, 3 });

    CRecognizerParams params;
    const CImageBand band = ReadWholeImage(page, CRect(0, 0, 1, 1), ChooseImageMode(page, params));
    // The first channel ends up in the lowest byte: F0, 80, 10 reads as 0x1080F0.
    EXPECT_EQ(std::get<CColorImage>(band).At(0, 0), 0x1080F0u);
    params.flags = ParamsFlag::FastMode;
    EXPECT_EQ(ChooseImageMode(page, params), ImageMode::RunLength);
}

TEST(PageImage, RefusesSizesAndResolutionsOutOfRange)
{
    // The first pair is spelled out so that the type of the list can be deduced; the bare braces
    // then follow it. Each case has one value out of range and one that is fine.
    for (const auto& [width, resolution] : { std::pair(0, 300), { 40000, 300 }, { 8, 0 }, { 8, -1 } })
        EXPECT_THAT(std::bind(CheckPageGeometry, width, 1, resolution), FailsWith(ERR_KS_BAD_PAGE));
}

} // namespace
} // namespace Kestrel
