/*
 * Checks how sample images are compressed and stored in the records of an image base. The Group 4
 * coder is compared with libtiff in both directions and given damaged streams. The record formats
 * are then checked byte by byte, by reading back and by values too large for their fields. Finally
 * an image base kept in memory shows what happens to properties, pattern numbers and flags when a
 * record is copied between bases of different formats.
 */
#include <Kestrel/ImageBase.h>

#include "Graphemes/Graphemes.h"
#include "Images/Bases/Group4.h"
#include "Images/Raster/RasterImage.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <tiffio.h>

namespace Kestrel {
namespace {

using Bytes = std::vector<std::uint8_t>;
using testing::ElementsAre;
using TiffFile = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// Stores `strip` with one of libtiff's functions and reads it back with another: one of them raw, the other coding.
template <class Write, class Read>
Bytes PassThroughTiff(const CRLEImage& image, Bytes strip, Write write, Read read)
{
    // Declared before the files so that it is destroyed after them, when they are closed.
    const CTemporaryFolder folder;
    const std::string path = folder / "strip.tif";
    {
        // The inner scope closes the file, which writes its directory, before it is opened again
        // for reading.
        const TiffFile file(TIFFOpen(path.c_str(), "w"), TIFFClose);
        TIFFSetField(file.get(), TIFFTAG_IMAGEWIDTH, image.Width());
        TIFFSetField(file.get(), TIFFTAG_IMAGELENGTH, image.Height());
        // As many rows per strip as the image has make strip 0 the whole image.
        TIFFSetField(file.get(), TIFFTAG_ROWSPERSTRIP, image.Height());
        TIFFSetField(file.get(), TIFFTAG_BITSPERSAMPLE, 1);
        TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(file.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
        write(file.get(), 0, strip.data(), std::ssize(strip));
    }
    const TiffFile file(TIFFOpen(path.c_str(), "r"), TIFFClose);
    // Large enough for either kind of reading, decoded or raw.
    Bytes result(TIFFStripSize(file.get()) + TIFFRawStripSize(file.get(), 0));
    // libtiff reports a failure as -1, which becomes an empty result here and so fails the
    // comparison.
    result.resize(std::max<tmsize_t>(read(file.get(), 0, result.data(), -1), 0));
    return result;
}

TEST(Group4, AgreesWithLibtiffInBothDirections)
{
    // Between white rows every run is coded by its length, so this one holds every code of both colours.
    CRLEImageBuilder allRuns(12000);
    // Steps of 63 skip no multiple of 64, and the lengths go beyond 2560, the longest run that one
    // make-up code can express. Each row has a white run of length and a black one of length + 1,
    // which ends at 11000 at most and so fits the width.
    for (int length = 0; length < 5500; length += length < 64 ? 1 : 63) {
        allRuns.AddRun(length, 2 * length + 1);
        allRuns.EndRow();
        allRuns.EndRow();
    }
    std::vector<CRLEImage> images{ allRuns.Build(), CRLEImage::Blank(1, 1), CRLEImage::Blank(9, 3).Invert() };
    for (unsigned seed = 0; seed < 30; ++seed)
        images.push_back(RandomPicture(1 + seed * 11, 1 + seed * 3, seed));

    for (const CRLEImage& image : images) {
        const Bytes bits = PackRLEImageToBits(image, BlackBit::One);
        Bytes ours = EncodeGroup4(image);
        ours.resize(ours.size() + 2);
        // Each coder is read by the other one, since a mistake shared by our own encoder and
        // decoder would cancel out.
        EXPECT_TRUE(PassThroughTiff(image, ours, TIFFWriteRawStrip, TIFFReadEncodedStrip) == bits);
        const Bytes theirs = PassThroughTiff(image, bits, TIFFWriteEncodedStrip, TIFFReadRawStrip);
        EXPECT_TRUE(DecodeGroup4(theirs, image.Width(), image.Height()) == image);
    }
}

TEST(Group4, RefusesDamagedStreams)
{
    const Bytes endOfLine{ 0x00, 0x10 };
    // The code 011 puts the change one pixel to the right of the one above. Over a white row that
    // is the end of the row, so the change lands at 9 in a row of 8.
    const Bytes changeBeyondTheRow{ 0b0110'0000 };
    // After the horizontal mode 001 come the white codes 11011 for 64 and 00110101 for 0, a run of
    // 64 in a row of 8.
    const Bytes runBeyondTheRow{ 0b001'11011, 0b0011'0101 };
    // The single 1 bit completes the first row, and the zeros after it hold no code for the
    // second.
    const Bytes oneRowOfTwo{ 0x80 };
    for (const Bytes& stream : { endOfLine, changeBeyondTheRow, runBeyondTheRow, oneRowOfTwo, Bytes() })
        EXPECT_THAT([&] { DecodeGroup4(stream, 8, 2); }, FailsWith(ERR_KS_IMP_DECOMPRESSION_ERROR));
}

// The id has to be one that exists, as the result of the search is used without a check.
const CImageBaseFormatSupport& Format(int id)
{
    return **std::ranges::find(GetImageBaseFormats(), id, &CImageBaseFormatSupport::GetFormatId);
}

// Rows are lists of black runs, start and end, each row closed by End and -1. A blank row is that
// pair alone, and Dot is black in the first of its two columns.
constexpr std::int16_t End = 0x7FFF;
const CSampleImage Dot{ 2, 1, { 0, 1, End, -1 } };

const CSampleInfo Sample{ .grapheme = 7,
                          .patternNumber = 300,
                          .propertyIndexes = { 5 },
                          .referenceOffset = 9,
                          .referenceSize = 20,
                          .flags = 0x103 };

TEST(ImageBaseFormats, LayTheirHeadersOutAsDocumented)
{
    const CSampleImage blank{ 3, 2, { End, -1, End, -1 } };
    // Numbers take a fixed size here, low byte first: 300 is 0x2C, 1. The image is 0xC0, one bit
    // for each of the two blank rows, followed by two zero bytes.
    EXPECT_THAT(Format(1).CreateRecord(Sample, blank),
                ElementsAre(7, 0, 3, 1, 5, 0, 0, 0, 0x2C, 1, 2, 0, 3, 0, 20, 0, 9, 0, 0xC0, 0, 0));
    // Numbers are split into groups of seven bits, high group first, with the top bit set while
    // more follow: 0x82, 0x2C is 2 * 128 + 44 = 300.
    EXPECT_THAT(Format(3).CreateRecord(Sample, blank), ElementsAre(7, 0x82, 0x2C, 5, 3, 2, 9, 20, 0x82, 3, 0xC0, 0, 0));
    EXPECT_THAT(Format(4).CreateRecord(Sample, blank),
                ElementsAre(7, 0, 0, 1, 5, 0, 0x82, 0x2C, 3, 2, 9, 20, 0x82, 3, 0xC0, 0, 0));
}

TEST(ImageBaseFormats, ReadBackWhatTheyWroteAndRefuseItCutShort)
{
    const CSampleImage image{ 30, 3, { 0, 4, 9, 30, End, -1, End, -1, 3, 5, End, -1 } };
    CSampleInfo sample = Sample;
    sample.referenceOffset = -4;
    for (const CImageBaseFormatSupport* format : GetImageBaseFormats()) {
        const Bytes record = format->CreateRecord(sample, image);
        format->CheckRecord(record);
        EXPECT_EQ(format->GetHeader(record).sample, sample);
        EXPECT_EQ(format->DecodeImage(record), image);
        // The loop below stops short of the last two bytes, so a record that lacks just those is
        // not expected to be refused.
        EXPECT_EQ(format->GetImageHash(format->CreateRecord(sample, Dot)), 1u << 5);
        for (std::size_t size = 0; size + 2 < record.size(); ++size)
            EXPECT_THROW(format->CheckRecord(std::span(record).first(size)), Vsk::CException) << size;
    }
}

TEST(ImageBaseFormats, RefuseWhatTheirFieldsCannotHold)
{
    // Tells whether the format accepts the sample after the change, taking an internal error as
    // the refusal.
    const auto fits = [](int format, auto change) {
        CSampleInfo sample = Sample;
        change(sample);
        return !testing::Value([&] { Format(format).CreateRecord(sample, Dot); },
                               testing::Throws<Vsk::CInternalError>());
    };
    const auto ideograph = [](CSampleInfo& sample) { sample.grapheme = FirstCharacterGrid + 0x4E09; };
    EXPECT_FALSE(fits(1, ideograph));
    EXPECT_TRUE(fits(3, ideograph));
    EXPECT_FALSE(fits(1, [](CSampleInfo& sample) { sample.referenceSize = 40000; }));
    EXPECT_FALSE(fits(4, [](CSampleInfo& sample) { sample.propertyIndexes = { 65536 }; }));
    EXPECT_TRUE(fits(4, [](CSampleInfo& sample) { sample.propertyIndexes.resize(255); }));
    EXPECT_FALSE(fits(4, [](CSampleInfo& sample) { sample.propertyIndexes.resize(256); }));
    // The first image promises two rows and has one; the second has a run that ends at 3 in a
    // width of 2.
    for (const CSampleImage& wrong : { CSampleImage{ 2, 2, Dot.rows }, CSampleImage{ 2, 1, { 1, 3, End, -1 } } })
        EXPECT_THROW(Format(3).CreateRecord(Sample, wrong), Vsk::CInternalError);
}

// Record ids start at 1, because AddRecord returns the size after appending. Property ids start at
// 0, but the index stored in a record is one higher. Adding 1000 to a pattern number makes its
// translation visible in a copy.
struct CMemoryBase : IImageBase {
    explicit CMemoryBase(int formatId) : format(Format(formatId)) {}

    const CImageBaseFormatSupport& GetFormatSupport() const override { return format; }
    RecordBytes GetRecordData(RecordId record) const override { return records.at(record - 1); }
    RecordId AddRecord(RecordBytes record) override
    {
        records.emplace_back(record.begin(), record.end());
        return records.size();
    }
    int TranslatePatternNumber(GridId, int patternNumber) override { return patternNumber + 1000; }
    CSampleProperty GetProperty(PropertyId property) const override { return properties.at(property); }
    void DeclareProperty(std::u16string_view, std::u16string_view) override {}
    PropertyId AddProperty(const CSampleProperty& property) override
    {
        properties.push_back(property);
        return properties.size() - 1;
    }
    std::uint32_t GetPropertyIndex(PropertyId property) const override
    {
        return static_cast<std::uint32_t>(property + 1);
    }
    PropertyId GetPropertyId(std::uint32_t index) const override { return index - 1; }

    const CImageBaseFormatSupport& format;
    std::vector<Bytes> records;
    std::vector<CSampleProperty> properties;
};

TEST(ImageBase, ACopyTakesItsPropertiesAlongAndLeavesPrivateFlagsBehind)
{
    CMemoryBase source(4);
    source.properties = { { u"Source", u"TSource", u"a.tif", {} }, { u"PageNumber", u"int", u"3", { 3 } } };
    const auto add = [&](std::vector<std::uint32_t> properties, std::uint32_t flags) {
        const CSampleInfo sample{ .grapheme = 7, .propertyIndexes = std::move(properties), .flags = flags };
        return CImageBaseRecord(source, source.AddRecord(source.format.CreateRecord(sample, Dot)));
    };
    CMemoryBase target(1);
    // The refused copy must leave nothing behind: the check of the target's properties below
    // expects just the one from the copy that succeeds.
    EXPECT_THROW(add({ 1, 2 }, 0).CopyTo(target), Vsk::CInternalError);

    const CImageBaseRecord original = add({ 2 }, 0x2E7);
    const CImageBaseRecord copy(target, original.CopyTo(target));
    EXPECT_THAT(target.properties, ElementsAre(source.properties[1]));
    // Property 2 of the source becomes 1 in the target, and the flags lose 0xE0, from 0x2E7 to
    // 0x207.
    EXPECT_EQ(copy.GetSample(),
              (CSampleInfo{ .grapheme = 7, .patternNumber = 1000, .propertyIndexes = { 1 }, .flags = 0x207 }));
    EXPECT_FALSE(copy.IsEqual(original));
    EXPECT_TRUE(copy.IsEqual(original, IgnoredField::AllButImage));
    // The flags 0x207 and 0x307 differ by 0x100, and the pattern numbers and properties differ as
    // well, yet with Mark ignored the records are equal.
    EXPECT_TRUE(copy.IsEqual(add({}, 0x307), IgnoredField::Mark));
}

} // namespace
} // namespace Kestrel
