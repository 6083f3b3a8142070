// Image bases: the stores of character samples that a host keeps. The library has their record formats, and the
// operations on records that span two bases. A record is a header and a Group 4 image; docs/formats.md has the layouts.
// A header that is cut short or out of range is an internal error, and a damaged image a CCheckException.
#pragma once

#include <Kestrel/Errors.h>
#include <Kestrel/Flags.h>

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_IMB_INVALID_FILE{ "ERR_KS_IMB_INVALID_FILE", "%0: the image base is damaged" };
inline constexpr Vsk::CError ERR_KS_IMB_INVALID_VERSION{ "ERR_KS_IMB_INVALID_VERSION",
                                                         "%0: the image base is of another version" };
inline constexpr Vsk::CError ERR_KS_IMB_UNSUPPORTED_FORMAT{ "ERR_KS_IMB_UNSUPPORTED_FORMAT",
                                                            "%0: unknown record format" };
inline constexpr Vsk::CError ERR_KS_IMB_OBSOLETE_FORMAT{ "ERR_KS_IMB_OBSOLETE_FORMAT", "%0: obsolete record format" };

// What a record says about its image. The meaning of the reference values and of the mark is the host's.
struct CSampleInfo {
    static constexpr std::uint32_t MannerBits = 0x1E;
    static constexpr std::uint32_t MarkBit = 0x100;

    int grapheme = 0;
    // Among the samples of the grapheme.
    int patternNumber = 0;
    std::vector<std::uint32_t> propertyIndexes{};
    int referenceOffset = 0;
    int referenceSize = 1;
    std::uint32_t flags = 0;

    // As stored, so it may name no manner.
    int MannerField() const { return static_cast<int>((flags & MannerBits) >> 1); }
    // Unknown where the field names no manner.
    int DrawingManner() const;
    bool IsMarked() const { return (flags & MarkBit) != 0; }

    bool operator==(const CSampleInfo&) const = default;
};

struct CSampleImage {
    int width = 0;
    int height = 0;
    // As ImageMode::RunLength has them.
    std::vector<std::int16_t> rows{};

    bool operator==(const CSampleImage&) const = default;
};

enum class SampleImageType { Bilevel };

struct CRecordHeader {
    CSampleInfo sample;
    int width = 0;
    int height = 0;
};

using RecordBytes = std::span<const std::uint8_t>;

class CImageBaseFormatSupport {
public:
    virtual SampleImageType GetImageType() const { return SampleImageType::Bilevel; }
    virtual int GetFormatId() const = 0;
    // The id of a message in the host's resources.
    virtual std::string_view GetFormatName() const = 0;
    virtual bool HasFixedHeader() const { return false; }
    // Otherwise a record has exactly one.
    virtual bool SupportsMultipleProperties() const { return false; }

    // The fields as they are stored, unchecked.
    CRecordHeader GetHeader(RecordBytes record) const { return ReadHeader(record); }
    CSampleImage DecodeImage(RecordBytes record) const;
    std::uint32_t GetImageHash(RecordBytes record) const;
    // Throws unless the fields are in range and the image decodes.
    void CheckRecord(RecordBytes record) const;
    std::vector<std::uint8_t> CreateRecord(const CSampleInfo& sample, const CSampleImage& image) const;

protected:
    ~CImageBaseFormatSupport() = default;

    // Leaves `record` at the image.
    virtual CRecordHeader ReadHeader(RecordBytes& record) const = 0;
    virtual void WriteHeader(const CRecordHeader& header, std::vector<std::uint8_t>& record) const = 0;
};

// Packhead, multi-properties and classic.
std::span<const CImageBaseFormatSupport* const> GetImageBaseFormats();

using RecordId = std::uint64_t;
using PropertyId = std::uint64_t;

// Something that a base knows about its samples, such as the page that they come from.
struct CSampleProperty {
    std::u16string name;
    std::u16string typeName;
    std::u16string text;
    std::vector<std::uint8_t> bytes;

    bool operator==(const CSampleProperty&) const = default;
};

// The names, and the names of the types, under which bases agree to keep where a sample comes from.
namespace SampleProperties {
inline constexpr std::u16string_view Source = u"Source";
inline constexpr std::u16string_view SourceType = u"TSource";
inline constexpr std::u16string_view BatchName = u"BatchName";
inline constexpr std::u16string_view PageNumber = u"PageNumber";
inline constexpr std::u16string_view LineNumber = u"LineNumber";
inline constexpr std::u16string_view FragmentNumber = u"FragmentNumber";
inline constexpr std::u16string_view BatchInfoType = u"TBatchInfo";
} // namespace SampleProperties

class IImageBase {
public:
    // Of all its records.
    virtual const CImageBaseFormatSupport& GetFormatSupport() const = 0;
    virtual RecordBytes GetRecordData(RecordId record) const = 0;
    virtual RecordId AddRecord(RecordBytes record) = 0;
    // The number in this base for a pattern of another one.
    virtual int TranslatePatternNumber(int grapheme, int patternNumber) = 0;

    virtual CSampleProperty GetProperty(PropertyId property) const = 0;
    // Comes before a property of that name is added.
    virtual void DeclareProperty(std::u16string_view name, std::u16string_view typeName) = 0;
    virtual PropertyId AddProperty(const CSampleProperty& property) = 0;
    // Records refer to properties by index.
    virtual std::uint32_t GetPropertyIndex(PropertyId property) const = 0;
    virtual PropertyId GetPropertyId(std::uint32_t index) const = 0;

protected:
    ~IImageBase() = default;
};

enum class IgnoredField : std::uint32_t { Grapheme = 1, Reference = 2, DrawingManner = 4, Mark = 8, AllButImage = 16 };

// Names one record of one base, and owns nothing.
class CImageBaseRecord {
public:
    CImageBaseRecord(const IImageBase& base, RecordId id) : base_(&base), id_(id) {}

    CSampleInfo GetSample() const { return base_->GetFormatSupport().GetHeader(base_->GetRecordData(id_)).sample; }
    CSampleImage DecodeImage() const { return base_->GetFormatSupport().DecodeImage(base_->GetRecordData(id_)); }
    std::vector<PropertyId> GetPropertyIds() const;

    // Pattern numbers and properties mean something only within their base, and are never compared.
    bool IsEqual(const CImageBaseRecord& other, Vsk::CFlags<IgnoredField> ignored = {}) const;
    // With its properties, in the target's format.
    RecordId CopyTo(IImageBase& target) const;

private:
    const IImageBase* base_;
    RecordId id_;
};

} // namespace Kestrel
