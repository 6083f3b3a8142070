/*
 * Converts features between memory and three byte layouts: the current fixed record, the older
 * fixed record and a compact form. The kind decides the parameter group, and the group decides
 * both how many parameter bytes count and which values are valid. A reader therefore has to take
 * the kind before the parameter, and ends the parameter with a check of the whole feature. In
 * memory the right and bottom edges are exclusive; in a file they are inclusive, so that an edge
 * of 256 fits in a byte.
 */
#include "Patterns/DFeatures/DFeature.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

// Shares a byte with the kind, whose values stay below 128. The byte 0x8F is kind 15, Fourier, on
// the original image.
constexpr uint8_t OriginalImageBit = 0x80;
constexpr uint32_t MaxSide = 3;
constexpr uint32_t MaxHarmonicOrder = 8;

int GetParameterSize(DFeatureKind kind)
{
    switch (GetDFeatureParamGroup(kind)) {
    case DFeatureParamGroup::None:
        return 0;
    case DFeatureParamGroup::Axis:
    case DFeatureParamGroup::Side:
        return 1;
    case DFeatureParamGroup::Harmonic:
        return 2;
    case DFeatureParamGroup::GraphemePair:
    case DFeatureParamGroup::Grapheme:
        break;
    }
    // A CjkRoot needs all four bytes, because its manner and side bits lie above the 18 bits of
    // the id.
    return 4;
}

void ReadKind(Vsk::CArchive& archive, CDFeature& feature)
{
    const auto byte = archive.Read<uint8_t>();
    feature.kind = static_cast<DFeatureKind>(byte & ~OriginalImageBit);
    feature.usesOriginalImage = (byte & OriginalImageBit) != 0;
    // This has to come before anything asks for the parameter group, which fails on a kind that it
    // does not know.
    archive.Require(feature.kind <= DFeatureKind::RootGraphemePair);
}

// Reads the bytes that the parameter has room for and keeps those that its kind uses.
void ReadParameter(Vsk::CArchive& archive, CDFeature& feature, int storedSize)
{
    const std::span<const uint8_t> bytes = archive.ReadBytes(storedSize);
    // The lowest byte comes first, and the parameter starts at zero. For a Fourier feature the
    // bytes 1 and 3 give 0x0301: axis 1, order 3.
    for (int i = 0; i < GetParameterSize(feature.kind); ++i)
        feature.parameter |= uint32_t{ bytes[i] } << 8 * i;
    archive.Require(feature.IsValid());
}

// The start of both records of a fixed size.
CDFeature ReadRecordHead(Vsk::CArchive& archive)
{
    const std::span<const uint8_t> edges = archive.ReadBytes(4);
    // The stored byte 255 becomes the edge 256, the full frame. Edges in the wrong order give a
    // window that IsValid refuses later, in ReadParameter.
    CDFeature feature{ .window = { edges[0], edges[1], edges[2] + 1, edges[3] + 1 },
                       .weight = archive.Read<int16_t>() };
    ReadKind(archive, feature);
    return feature;
}

// The current record and the compact form share this field order. They differ only in the order of
// the edges, which the caller chooses, and in the number of parameter bytes.
void WriteFields(Vsk::CArchive& archive, const CDFeature& feature, std::initializer_list<int> edges, int parameterSize)
{
    VSK_ASSERT(feature.IsValid());
    for (const int edge : edges)
        archive.Write<uint8_t>(static_cast<uint8_t>(edge));
    archive.Write<int16_t>(feature.weight);
    archive.Write<uint8_t>(static_cast<uint8_t>(feature.kind) | (feature.usesOriginalImage ? OriginalImageBit : 0));
    archive.Write<uint8_t>(feature.defaultValue);
    for (int i = 0; i < parameterSize; ++i)
        archive.Write<uint8_t>(static_cast<uint8_t>(feature.parameter >> 8 * i));
}

} // namespace

// The group drives the size on file and the validity check, so a new kind needs a case here before
// it can be read or written.
DFeatureParamGroup GetDFeatureParamGroup(DFeatureKind kind)
{
    using enum DFeatureKind;
    switch (kind) {
    case Density:
    case Skew:
    case Holes:
        return DFeatureParamGroup::None;
    case EmptyBand:
    case LongestRun:
    case CentreOfMass:
    case MildCjk:
        return DFeatureParamGroup::Axis;
    case Concavity:
    case Slope:
    case Convexity:
    case MaxStep:
    case Breaks:
    case Triangle:
    case WhiteBay:
    case BlackBay:
        return DFeatureParamGroup::Side;
    case GraphemePair:
    case RootGraphemePair:
        return DFeatureParamGroup::GraphemePair;
    case Fourier:
        return DFeatureParamGroup::Harmonic;
    case CjkRoot:
        return DFeatureParamGroup::Grapheme;
    }
    VSK_FAIL();
}

bool CDFeature::IsValid() const
{
    if (kind > DFeatureKind::RootGraphemePair || window.IsEmpty()
        || !CRect(0, 0, FrameSize, FrameSize).Contains(window))
        return false;
    switch (GetDFeatureParamGroup(kind)) {
    case DFeatureParamGroup::None:
        return parameter == 0;
    case DFeatureParamGroup::Axis:
    case DFeatureParamGroup::Side:
        return parameter <= MaxSide;
    case DFeatureParamGroup::GraphemePair:
        return IsValidGrid(GetFirstGrapheme()) && IsValidGrid(GetSecondGrapheme());
    case DFeatureParamGroup::Harmonic:
        // The order is everything above the lowest byte, so stray high bits fail too: 0x0301
        // passes with order 3, while 0x0901 fails with order 9.
        return parameter % 256 <= 1 && parameter / 256 >= 1 && parameter / 256 <= MaxHarmonicOrder;
    case DFeatureParamGroup::Grapheme:
        break;
    }
    // Only the id of a CjkRoot is checked; its manner and side bits may have any value.
    return IsValidGrid(GetRootGrapheme());
}

CDFeature CDFeature::ReadRecord(Vsk::CArchive& archive)
{
    CDFeature feature = ReadRecordHead(archive);
    feature.defaultValue = archive.Read<uint8_t>();
    ReadParameter(archive, feature, sizeof(parameter));
    return feature;
}

CDFeature CDFeature::ReadOldRecord(Vsk::CArchive& archive)
{
    CDFeature feature = ReadRecordHead(archive);
    // The comparison relies on the order of the groups in the enum. It lets through None, Axis,
    // Side and GraphemePair, and refuses Fourier and CjkRoot.
    archive.Require(!feature.usesOriginalImage
                    && GetDFeatureParamGroup(feature.kind) <= DFeatureParamGroup::GraphemePair);
    archive.Read<uint8_t>(); // padding
    ReadParameter(archive, feature, sizeof(parameter));
    feature.defaultValue = archive.Read<uint8_t>();
    archive.Read<uint8_t>(); // padding
    return feature;
}

void CDFeature::WriteRecord(Vsk::CArchive& archive) const
{
    WriteFields(archive, *this, { window.left, window.top, window.right - 1, window.bottom - 1 }, sizeof(parameter));
}

CDFeature CDFeature::Read(Vsk::CArchive& archive)
{
    const std::span<const uint8_t> edges = archive.ReadBytes(4);
    // Here the two horizontal edges come first, unlike in the records: the bytes 10, 20, 30, 40
    // mean left 10, right 21, top 30 and bottom 41.
    CDFeature feature{ .window = { edges[0], edges[2], edges[1] + 1, edges[3] + 1 },
                       .weight = archive.Read<int16_t>() };
    ReadKind(archive, feature);
    feature.defaultValue = archive.Read<uint8_t>();
    ReadParameter(archive, feature, GetParameterSize(feature.kind));
    return feature;
}

void CDFeature::Write(Vsk::CArchive& archive) const
{
    WriteFields(archive, *this, { window.left, window.right - 1, window.top, window.bottom - 1 },
                GetParameterSize(kind));
}

std::vector<CDFeature> CDFeature::ReadArray(Vsk::CArchive& archive)
{
    // The difference, 8 bytes, is the least that a feature takes in this form, when its kind has
    // no parameter.
    std::vector<CDFeature> features(archive.ReadCount(RecordSize - sizeof(parameter)));
    for (CDFeature& feature : features)
        feature = Read(archive);
    return features;
}

void CDFeature::WriteArray(Vsk::CArchive& archive, std::span<const CDFeature> features)
{
    archive.Write<int32_t>(static_cast<int>(features.size()));
    for (const CDFeature& feature : features)
        feature.Write(archive);
}

} // namespace Kestrel
