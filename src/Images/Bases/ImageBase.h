// What the library needs of a host's image base, and the operations on records that span two bases.
#pragma once

#include "Images/Bases/ImageBaseFormats.h"

#include <Kestrel/Flags.h>

#include <string>

namespace Kestrel {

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

class IImageBase {
public:
    // Of all its records.
    virtual const CImageBaseFormatSupport& GetFormatSupport() const = 0;
    virtual RecordBytes GetRecordData(RecordId record) const = 0;
    virtual RecordId AddRecord(RecordBytes record) = 0;
    // The number in this base for a pattern of another one.
    virtual int TranslatePatternNumber(GridId grapheme, int patternNumber) = 0;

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
    CRLEImage DecodeImage() const { return base_->GetFormatSupport().DecodeImage(base_->GetRecordData(id_)); }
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
