/*
 * Holds one neighbour base for each of three rotations, along with the set of graphemes that were
 * considered, and moves them to and from a file.
 */
#include "Cjk/Stores/RotatedNeighbours.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

enum FileVersion { OldestVersion = 1, WithGraphemes };

CPatternsNeighbours CreateBase(const std::string& namePrefix, const char* rotationName)
{
    return CPatternsNeighbours(namePrefix + "Neighbours: " + rotationName);
}

} // namespace

// The order must be that of the Rotation enum, which indexes the array.
CRotatedNeighbours::CRotatedNeighbours(const std::string& namePrefix)
    : bases_{ CreateBase(namePrefix, "Clockwise"), CreateBase(namePrefix, "Upsidedown"),
              CreateBase(namePrefix, "Counterclockwise") }
{
}

void CRotatedNeighbours::Set(std::array<CPatternsNeighbours, RotationCount> bases, CGridSet graphemes)
{
    bases_ = std::move(bases);
    graphemes_ = std::move(graphemes);
}

void CRotatedNeighbours::Keep(const CPatList* filter)
{
    // Only the bases are narrowed; the set of graphemes stays whole.
    for (CPatternsNeighbours& base : bases_)
        base.Keep(filter);
}

void CRotatedNeighbours::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const int version = archive.Read<int32_t>();
    // The second number is read only if the version has passed.
    archive.Require(version >= OldestVersion && version <= WithGraphemes && archive.Read<int32_t>() == RotationCount);
    for (CPatternsNeighbours& base : bases_)
        base.Load(archive, filter);
    // A file of version 1 has no set, and without this the one from an earlier load would remain.
    graphemes_.Clear();
    if (version >= WithGraphemes)
        graphemes_.Read(archive);
}

void CRotatedNeighbours::Save(Vsk::CArchive& archive) const
{
    archive.WriteArray<int32_t>({ { WithGraphemes, RotationCount } });
    for (const CPatternsNeighbours& base : bases_)
        base.Write(archive);
    graphemes_.Write(archive);
}

} // namespace Kestrel
