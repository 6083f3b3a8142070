// The record formats of image bases, the stores of character samples that a host keeps. A record is a header and a
// Group 4 image; docs/formats.md has the layouts. A record that is cut short or out of range is an internal error.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Images/Rle/RLEImage.h"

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

    GridId grapheme = NoGrid;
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

struct CRecordHeader {
    CSampleInfo sample;
    int width = 0;
    int height = 0;
};

using RecordBytes = std::span<const std::uint8_t>;

class CImageBaseFormatSupport {
public:
    virtual int GetFormatId() const = 0;
    // The id of a message in the host's resources.
    virtual std::string_view GetFormatName() const = 0;
    virtual bool HasFixedHeader() const { return false; }
    // Otherwise a record has exactly one.
    virtual bool SupportsMultipleProperties() const { return false; }

    // The fields as they are stored, unchecked.
    CRecordHeader GetHeader(RecordBytes record) const { return ReadHeader(record); }
    CRLEImage DecodeImage(RecordBytes record) const;
    std::uint32_t GetImageHash(RecordBytes record) const { return DecodeImage(record).CalculateHash(); }
    // Throws unless the fields are in range and the image decodes.
    void CheckRecord(RecordBytes record) const;
    std::vector<std::uint8_t> CreateRecord(const CSampleInfo& sample, const CRLEImage& image) const;

protected:
    ~CImageBaseFormatSupport() = default;

    // Leaves `record` at the image.
    virtual CRecordHeader ReadHeader(RecordBytes& record) const = 0;
    virtual void WriteHeader(const CRecordHeader& header, std::vector<std::uint8_t>& record) const = 0;
};

// Packhead, multi-properties and classic.
std::span<const CImageBaseFormatSupport* const> GetImageBaseFormats();

} // namespace Kestrel
