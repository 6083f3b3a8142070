// The file of the raster store. See docs/formats.md.

#include "Patterns/Raster/RasterPatternsFile.h"

#include "Patterns/Raster/RasterPatterns.h"

namespace Kestrel {
namespace {

// Indexes into the words of the header. Word 5 is not used here, hence the jump to 6.
enum HeaderWord { MagicWord, VersionWord, PatternCountWord, GeometryCountWord, SectionsWord, RevisionWord = 6 };
// Bits of SectionsWord for the parts that a file may lack. The geometry and the confidence curve
// have no bit, as Load reads them from every file.
enum class Section : uint32_t { Differences = 0x1, NormalizedWeights = 0x10 };
using Sections = Vsk::CFlags<Section>;

// The version is cast from a word of the file without a check, so it may be none of the
// enumerators; such a value falls through the switch and is refused.
bool IsKnownVersion(RasterFileVersion version, int revision)
{
    switch (version) {
    case RasterFileVersion::ShortIds:
        return revision <= 1;
    case RasterFileVersion::NoKinds:
        return revision == 0;
    case RasterFileVersion::Current:
        return revision <= 0;
    }
    return false;
}

std::vector<int32_t> ReadHeader(Vsk::CArchive& archive)
{
    std::vector<int32_t> header = archive.ReadArray<int32_t>(StandardHeaderWords);
    archive.Require(header[MagicWord] == StandardPatternsMagic && header[PatternCountWord] >= 0
                    && header[GeometryCountWord] >= 0);
    const auto version = static_cast<RasterFileVersion>(header[VersionWord]);
    RequireVersion(archive, IsKnownVersion(version, header[RevisionWord]));
    return header;
}

CRasterShape ReadShape(Vsk::CArchive& archive, RasterFileVersion version)
{
    // Braces evaluate their items from left to right, which makes this the order of the words in
    // the file. The oldest version has no distance limit and keeps the default of 400.
    CRasterShape shape{ archive.Read<int32_t>(), archive.Read<int32_t>(), archive.Read<StretchFlag>(),
                        archive.Read<uint32_t>() };
    if (version != RasterFileVersion::ShortIds)
        shape.distanceLimit = archive.Read<int32_t>();
    // Other code relies on these bounds: FindMatches has a fixed array for the runs of an image of
    // at most MaxSide by MaxSide.
    RequireVersion(archive, std::min(shape.rows, shape.columns) >= 1
                                && std::max(shape.rows, shape.columns) <= CRasterShape::MaxSide);
    archive.Require(shape.distanceLimit > 0 && shape.distanceLimit <= MaxDistance);
    return shape;
}

CPatId ReadId(Vsk::CArchive& archive, RasterFileVersion version)
{
    if (version == RasterFileVersion::ShortIds)
        return CCompactPatId::Read(archive).ToPatId();
    CPatId id{ archive.Read<int32_t>(), archive.Read<int16_t>(), archive.Read<int16_t>() };
    // The two bytes of the kind are there in this version too and must be read to stay in step,
    // but their value is dropped.
    if (version == RasterFileVersion::NoKinds)
        id.kind = 0;
    archive.Require(id.IsValid());
    return id;
}

// The versions differ only in the id that starts a record.
CRasterPatternTable ReadTable(Vsk::CArchive& archive, RasterFileVersion version, const CRasterShape& shape, int count,
                              const CPatList* filter)
{
    // The size of an id in a finished record: 4 bytes of grapheme and twice 2 more. The other 7
    // bytes of the head belong to the body, which is copied as it is.
    constexpr int IdSize = 8;
    const int bodySize = shape.GetRecordSize() - IdSize;
    std::vector<std::pair<CPatId, std::span<const uint8_t>>> admitted;
    GridId previous = UnknownGrid;
    for (int i = 0; i < count; ++i) {
        const CPatId id = ReadId(archive, version);
        // The table constructor only asserts this order, so a file that breaks it has to be
        // refused here.
        archive.Require(id.grid >= previous);
        previous = id.grid;
        // Read even for a template that the filter drops, since the next id starts after it.
        const std::span<const uint8_t> body = archive.ReadBytes(bodySize);
        if (Admits(filter, id))
            admitted.emplace_back(id, body);
    }
    std::vector<uint8_t> records;
    records.reserve(admitted.size() * shape.GetRecordSize());
    for (const auto& [id, body] : admitted) {
        // Writing the id anew gives records from all versions the same layout in memory.
        Vsk::CArchive head;
        id.Write(head);
        records.insert(records.end(), head.Bytes().begin(), head.Bytes().end());
        records.insert(records.end(), body.begin(), body.end());
    }
    return { shape, std::move(records) };
}

} // namespace

CRasterShape CRasterShape::Read(Vsk::CArchive& archive)
{
    return ReadShape(archive, RasterFileVersion::Current);
}

// The order has to match ReadShape for the current version.
void CRasterShape::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(rows);
    archive.Write<int32_t>(columns);
    archive.Write<uint32_t>(stretching.ToWord());
    archive.Write<uint32_t>(thresholdRows);
    archive.Write<int32_t>(distanceLimit);
}

// The ids follow the version in the header, but the shape is read in its current form, with a
// distance limit, whatever that version is. Reading stops after the templates, so anything behind
// them is left to the caller.
CRasterPatternTable ReadEmbeddedRasterTable(Vsk::CArchive& archive, std::span<int32_t> furtherWords)
{
    const std::vector<int32_t> header = ReadHeader(archive);
    const CRasterShape shape = CRasterShape::Read(archive);
    std::ranges::copy(archive.ReadArray<int32_t>(std::ssize(furtherWords)), furtherWords.begin());
    return ReadTable(archive, static_cast<RasterFileVersion>(header[VersionWord]), shape, header[PatternCountWord],
                     nullptr);
}

void CRasterPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const std::vector<int32_t> header = ReadHeader(archive);
    const auto version = static_cast<RasterFileVersion>(header[VersionWord]);
    const Sections sections = Sections::FromWord(header[SectionsWord]);

    // ReadShape is an argument of ReadTable, so the shape is read before the first template, as
    // the file has it.
    CRasterData data{ ReadTable(archive, version, ReadShape(archive, version), header[PatternCountWord], filter) };
    data.geometry = CGeometryTable::Read(archive, header[GeometryCountWord], GeometryMeasureCount);
    if (sections.Has(Section::Differences)) {
        data.differences = CRasterDiffPatterns::Read(archive, version);
        data.differences.Keep(filter);
    }
    data.confidence = CConfidenceCurve::Read(archive);
    if (sections.Has(Section::NormalizedWeights))
        data.normalizedWeights = CNormalizedWeights::Read(archive);
    // Everything is gathered in a local first, so an exception on the way leaves the store as it
    // was.
    data_ = std::move(data);
}

void CRasterPatterns::Save(Vsk::CArchive& archive) const
{
    // The normalized weights are written every time, so their bit is always set; the differences
    // get theirs only when there are some. The parts below must come in the order in which Load
    // reads them.
    const Sections sections =
        Sections(Section::NormalizedWeights).Set(Section::Differences, !data_.differences.IsEmpty());
    WriteHeader(archive, StandardHeaderWords,
                { StandardPatternsMagic, static_cast<int32_t>(RasterFileVersion::Current), data_.table.GetCount(),
                  data_.geometry.GetRecordCount(), static_cast<int32_t>(sections.ToWord()) });
    data_.table.Shape().Write(archive);
    // The records in memory already have the layout of the current version, so they go out
    // unchanged.
    archive.WriteBytes(data_.table.Bytes());
    data_.geometry.Write(archive, GeometryMeasureCount);
    if (sections.Has(Section::Differences))
        data_.differences.Write(archive);
    data_.confidence.Write(archive);
    data_.normalizedWeights.Write(archive);
    WriteStandardBanner(archive);
}

} // namespace Kestrel
