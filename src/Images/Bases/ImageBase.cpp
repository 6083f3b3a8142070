/*
 * Compares and copies sample records that may lie in different bases and formats. Both work on
 * decoded samples and images, since the bytes of a record depend on its format. A copy is built
 * anew by the target's format, with property indexes and pattern number replaced by the target's
 * own.
 */
#include <Kestrel/ImageBase.h>

namespace Kestrel {

namespace {

constexpr std::uint32_t OtherHostBits = 0x201;
// The other flags are private to a base.
constexpr std::uint32_t PortableFlags = CSampleInfo::MannerBits | CSampleInfo::MarkBit | OtherHostBits;

bool AreAlike(const CSampleInfo& a, const CSampleInfo& b, Vsk::CFlags<IgnoredField> ignored)
{
    using enum IgnoredField;
    // The XOR keeps the bits that differ. Manner and mark are masked out because they have options
    // of their own, so a difference in another bit, such as 0x200, cannot be ignored here.
    return (ignored.Has(Grapheme) || a.grapheme == b.grapheme)
           && (ignored.Has(Reference) || (a.referenceOffset == b.referenceOffset && a.referenceSize == b.referenceSize))
           && (ignored.Has(DrawingManner) || a.MannerField() == b.DrawingManner())
           && (ignored.Has(Mark) || a.IsMarked() == b.IsMarked())
           && ((a.flags ^ b.flags) & ~(CSampleInfo::MannerBits | CSampleInfo::MarkBit)) == 0;
}

} // namespace

std::vector<PropertyId> CImageBaseRecord::GetPropertyIds() const
{
    std::vector<PropertyId> ids;
    // The loop binds to a member of the temporary sample, which keeps the whole sample alive until
    // the loop ends.
    for (const std::uint32_t index : GetSample().propertyIndexes)
        ids.push_back(base_->GetPropertyId(index));
    return ids;
}

bool CImageBaseRecord::IsEqual(const CImageBaseRecord& other, Vsk::CFlags<IgnoredField> ignored) const
{
    // Decoding is the costly part and comes last, so it is reached only if the cheaper tests pass.
    return base_->GetFormatSupport().GetImageType() == other.base_->GetFormatSupport().GetImageType()
           && (ignored.Has(IgnoredField::AllButImage) || AreAlike(GetSample(), other.GetSample(), ignored))
           && DecodeImage() == other.DecodeImage();
}

RecordId CImageBaseRecord::CopyTo(IImageBase& target) const
{
    // What can fail comes first, so that the target is not left with properties of no record.
    const CImageBaseFormatSupport& format = target.GetFormatSupport();
    const std::vector<PropertyId> properties = GetPropertyIds();
    VSK_ASSERT(properties.size() == 1 || format.SupportsMultipleProperties());
    const CSampleImage image = DecodeImage();

    CSampleInfo sample = GetSample();
    // The old indexes count within the source base, so the list is rebuilt in the same order.
    sample.propertyIndexes.clear();
    for (const PropertyId id : properties) {
        const CSampleProperty property = base_->GetProperty(id);
        target.DeclareProperty(property.name, property.typeName);
        sample.propertyIndexes.push_back(target.GetPropertyIndex(target.AddProperty(property)));
    }
    sample.flags = sample.MannerField() == sample.DrawingManner() ? sample.flags & PortableFlags : 0;
    sample.patternNumber = target.TranslatePatternNumber(sample.grapheme, sample.patternNumber);
    return target.AddRecord(format.CreateRecord(sample, image));
}

} // namespace Kestrel
