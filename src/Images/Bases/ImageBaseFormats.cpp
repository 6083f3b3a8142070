/*
 * Reads and writes sample records in three layouts that share a frame: a header, a Group 4 raster
 * and two zero bytes. The base class does the common work, and each format supplies a matching
 * pair of ReadHeader and WriteHeader. A header reader takes its bytes off the front of the span,
 * so that the rest is the raster, which can be decoded only with the width and height just read.
 * Writing checks the sample before any byte is produced, while reading a header checks no ranges.
 */
#include <Kestrel/ImageBase.h>

#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Graphemes.h"
#include "Images/Bases/Group4.h"

namespace Kestrel {

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr int EndMarkerBytes = 2;
constexpr int PackedBitsPerByte = 7;
// Five bytes carry 35 bits, enough for any 32-bit value, where four would carry only 28.
constexpr int MaxPackedBytes = 5;
constexpr std::uint8_t MoreBytesFollow = 0x80;

// Little-endian.
std::uint32_t ReadFixed(RecordBytes& record, std::size_t size)
{
    // Each read shortens the caller's span, so calls must follow the order of the layout. A record
    // that ends too early fails here before a byte beyond it is touched.
    VSK_ASSERT(record.size() >= size);
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < size; ++i)
        value |= std::uint32_t(record[i]) << 8 * i;
    record = record.subspan(size);
    return value;
}

int ReadShort(RecordBytes& record)
{
    // The cast brings back the sign: the bytes FF FF give -1, not 65535.
    return static_cast<std::int16_t>(ReadFixed(record, 2));
}

void WriteFixed(Bytes& record, std::uint32_t value, std::size_t size)
{
    // Refuses a value that would lose its upper bits. The shift is done in 64 bits because a size
    // of 4 shifts by 32.
    VSK_ASSERT(std::uint64_t(value) >> 8 * size == 0);
    for (std::size_t i = 0; i < size; ++i)
        record.push_back(static_cast<std::uint8_t>(value >> 8 * i));
}

void WriteShort(Bytes& record, int value)
{
    VSK_ASSERT(value >= INT16_MIN && value <= INT16_MAX);
    WriteFixed(record, static_cast<std::uint16_t>(value), 2);
}

// Seven bits a byte, the highest first.
int ReadPacked(RecordBytes& record)
{
    std::uint32_t value = 0;
    for (int i = 0; i < MaxPackedBytes; ++i) {
        const std::uint32_t byte = ReadFixed(record, 1);
        // The bytes 82 2C give 2, then 2 * 128 + 44 = 300. The second is below 0x80 and ends the
        // number.
        value = value << PackedBitsPerByte | (byte & ~MoreBytesFollow);
        if (byte < MoreBytesFollow)
            return static_cast<int>(value);
    }
    // The fifth byte still announced another one, which WritePacked does not produce.
    VSK_FAIL();
}

void WritePacked(Bytes& record, std::uint32_t value)
{
    // Leading groups that are zero are left out, so 300 takes two bytes and 0 takes just the one
    // written after the loop. A negative int arrives as a large unsigned value, takes all five
    // bytes, and is restored by the cast in ReadPacked.
    for (int shift = (MaxPackedBytes - 1) * PackedBitsPerByte; shift > 0; shift -= PackedBitsPerByte)
        if (value >> shift != 0)
            record.push_back(static_cast<std::uint8_t>(value >> shift | MoreBytesFollow));
    record.push_back(static_cast<std::uint8_t>(value & ~MoreBytesFollow));
}

// Both packed formats end their headers alike.
void ReadPackedMeasures(RecordBytes& record, CRecordHeader& header)
{
    // The order of this list is the layout, and WritePackedMeasures has to list the same fields in
    // the same order.
    for (int* field : { &header.width, &header.height, &header.sample.referenceOffset, &header.sample.referenceSize })
        *field = ReadPacked(record);
    header.sample.flags = ReadPacked(record);
}

void WritePackedMeasures(Bytes& record, const CRecordHeader& header)
{
    for (const int field : { header.width, header.height, header.sample.referenceOffset, header.sample.referenceSize })
        WritePacked(record, field);
    WritePacked(record, header.sample.flags);
}

// The header takes 18 bytes whatever its values are: 2 for the grapheme, 2 for the flags, 4 for
// the property index, 2 for the pattern number and 2 for each of the four measures.
class CClassicFormat final : public CImageBaseFormatSupport {
    int GetFormatId() const override { return 1; }
    std::string_view GetFormatName() const override { return "MSG_KS_IMB_FORMAT_BILEVEL_RASTER_CLASSIC"; }
    bool HasFixedHeader() const override { return true; }

    CRecordHeader ReadHeader(RecordBytes& record) const override
    {
        CRecordHeader header;
        CSampleInfo& sample = header.sample;
        sample.grapheme = ReadShort(record);
        sample.flags = ReadFixed(record, 2);
        sample.propertyIndexes = { ReadFixed(record, 4) };
        sample.patternNumber = static_cast<int>(ReadFixed(record, 2));
        // Height comes before width and the reference size before its offset, the reverse of the
        // packed formats.
        for (int* field : { &header.height, &header.width, &sample.referenceSize, &sample.referenceOffset })
            *field = ReadShort(record);
        return header;
    }

    void WriteHeader(const CRecordHeader& header, Bytes& record) const override
    {
        const CSampleInfo& sample = header.sample;
        // This format does not write a property index of 0, and the reader does not test for it.
        VSK_ASSERT(sample.propertyIndexes.front() != 0);
        WriteShort(record, sample.grapheme);
        // Only the lower 16 flag bits are stored. The cast drops the others, where WriteFixed
        // alone would fail on them.
        WriteFixed(record, static_cast<std::uint16_t>(sample.flags), 2);
        WriteFixed(record, sample.propertyIndexes.front(), 4);
        WriteFixed(record, sample.patternNumber, 2);
        for (const int field : { header.height, header.width, sample.referenceSize, sample.referenceOffset })
            WriteShort(record, field);
    }
};

// Every header field is a packed number, so the header's length varies with the values and the
// raster can be found only by reading all of them.
class CPackheadFormat final : public CImageBaseFormatSupport {
    int GetFormatId() const override { return 3; }
    std::string_view GetFormatName() const override { return "MSG_KS_IMB_FORMAT_BILEVEL_RASTER_PACKHEAD"; }

    CRecordHeader ReadHeader(RecordBytes& record) const override
    {
        CRecordHeader header;
        header.sample.grapheme = ReadPacked(record);
        header.sample.patternNumber = ReadPacked(record);
        header.sample.propertyIndexes.push_back(ReadPacked(record));
        ReadPackedMeasures(record, header);
        return header;
    }

    void WriteHeader(const CRecordHeader& header, Bytes& record) const override
    {
        WritePacked(record, header.sample.grapheme);
        WritePacked(record, header.sample.patternNumber);
        WritePacked(record, header.sample.propertyIndexes.front());
        WritePackedMeasures(record, header);
    }
};

// The widths set the limits: a count of one byte allows 255 properties, and indexes of two bytes
// end at 65535. WriteFixed fails on anything larger. The grapheme has three bytes.
class CMultiPropertiesFormat final : public CImageBaseFormatSupport {
    int GetFormatId() const override { return 4; }
    std::string_view GetFormatName() const override { return "MSG_KS_IMB_FORMAT_BILEVEL_RASTER_MULTI_PROPERTIES"; }
    bool SupportsMultipleProperties() const override { return true; }

    CRecordHeader ReadHeader(RecordBytes& record) const override
    {
        CRecordHeader header;
        header.sample.grapheme = static_cast<GridId>(ReadFixed(record, 3));
        // The count is read once, before the first index, and a count of 0 leaves the list empty.
        for (std::uint32_t count = ReadFixed(record, 1); count > 0; --count)
            header.sample.propertyIndexes.push_back(ReadFixed(record, 2));
        header.sample.patternNumber = ReadPacked(record);
        ReadPackedMeasures(record, header);
        return header;
    }

    void WriteHeader(const CRecordHeader& header, Bytes& record) const override
    {
        WriteFixed(record, header.sample.grapheme, 3);
        WriteFixed(record, static_cast<std::uint32_t>(header.sample.propertyIndexes.size()), 1);
        for (const std::uint32_t index : header.sample.propertyIndexes)
            WriteFixed(record, index, 2);
        WritePacked(record, header.sample.patternNumber);
        WritePackedMeasures(record, header);
    }
};

constexpr CClassicFormat Classic;
constexpr CPackheadFormat Packhead;
constexpr CMultiPropertiesFormat MultiProperties;
// Points to constants of static lifetime, so callers may keep the pointers and have nothing to
// free.
constexpr const CImageBaseFormatSupport* Formats[] = { &Packhead, &MultiProperties, &Classic };

CRLEImage Decode(const CRecordHeader& header, RecordBytes raster)
{
    // The sides come straight from the header, so they are tested before memory is set aside for
    // rows of that width.
    VSK_ASSERT(std::min(header.width, header.height) >= 1 && std::max(header.width, header.height) <= MaxRLEImageSide);
    return DecodeGroup4(raster, header.width, header.height);
}

CRLEImage ToRLEImage(const CSampleImage& sample)
{
    std::vector<CRLERun> cells;
    // The values are pairs of start and end, the layout that DecodeImage produces. The bound keeps
    // the second of a pair inside the vector.
    for (std::size_t i = 0; i + 1 < sample.rows.size(); i += 2)
        cells.emplace_back(sample.rows[i], sample.rows[i + 1]);
    CRLEImage image = CRLEImage::FromCells(sample.width, sample.height, cells);
    // The cells come from the caller, so their structure is tested before the encoder walks over
    // them.
    VSK_ASSERT(image.IsValid());
    return image;
}

// Says nothing about pattern number, properties or flags.
bool IsValid(const CSampleInfo& sample)
{
    return IsValidGrid(sample.grapheme) && sample.referenceSize >= 1;
}

} // namespace

int CSampleInfo::DrawingManner() const
{
    // The field has four bits and can hold 0 to 15, so it is compared with the number of known
    // manners before use.
    return MannerField() < DrawingManners::Count ? MannerField() : DrawingManners::Unknown;
}

CSampleImage CImageBaseFormatSupport::DecodeImage(RecordBytes record) const
{
    // Has to come before Decode, because it moves `record` on to the raster.
    const CRecordHeader header = ReadHeader(record);
    const CRLEImage image = Decode(header, record);
    CSampleImage sample{ header.width, header.height };
    for (const CRLERun cell : std::span(image.Runs(), image.GetDataLength()))
        sample.rows.insert(sample.rows.end(), { cell.start, cell.end });
    return sample;
}

std::uint32_t CImageBaseFormatSupport::GetImageHash(RecordBytes record) const
{
    const CRecordHeader header = ReadHeader(record);
    // Taken from the decoded pixels, so the header's other fields have no part in it.
    return Decode(header, record).CalculateHash();
}

void CImageBaseFormatSupport::CheckRecord(RecordBytes record) const
{
    const CRecordHeader header = ReadHeader(record);
    // The sample is tested first, so a bad header fails without any decoding.
    VSK_ASSERT(IsValid(header.sample) && Decode(header, record).IsValid());
}

Bytes CImageBaseFormatSupport::CreateRecord(const CSampleInfo& sample, const CSampleImage& image) const
{
    // Packhead and classic write only the front of the property list, so a list of another length
    // must not get through: an empty one has no front, and a longer one would lose entries.
    VSK_ASSERT(IsValid(sample) && (SupportsMultipleProperties() || sample.propertyIndexes.size() == 1));
    Bytes record;
    WriteHeader({ sample, image.width, image.height }, record);
    const Bytes raster = EncodeGroup4(ToRLEImage(image));
    record.insert(record.end(), raster.begin(), raster.end());
    // resize fills the new bytes with zeros. Decoding is not disturbed by them, as DecodeGroup4
    // stops after the last row.
    record.resize(record.size() + EndMarkerBytes);
    return record;
}

std::span<const CImageBaseFormatSupport* const> GetImageBaseFormats()
{
    return Formats;
}

} // namespace Kestrel
