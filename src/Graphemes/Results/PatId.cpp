/*
 * Reads and writes pattern ids and pairs of them in a fixed binary layout. What is read passes
 * through a validity check before it is returned, while writing does not check. Pairs are built
 * from the single ids, so each half is checked first and then the order of the two.
 */
#include "Graphemes/Results/PatId.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

template <class Id>
Id Checked(const Id& id, const Vsk::CArchive& archive)
{
    archive.Require(id.IsValid());
    return id;
}

} // namespace

CPatId CPatId::Read(Vsk::CArchive& archive)
{
    // The braces matter: they fix the evaluation from left to right, so the fields are read in the
    // order in which Write puts them out. Parentheses would leave that order open.
    return Checked(CPatId{ archive.Read<int32_t>(), archive.Read<int16_t>(), archive.Read<int16_t>() }, archive);
}

void CPatId::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(grid);
    archive.Write<int16_t>(number);
    archive.Write<int16_t>(kind);
}

CCompactPatId CCompactPatId::Read(Vsk::CArchive& archive)
{
    return Checked(CCompactPatId{ archive.Read<int16_t>(), archive.Read<int16_t>() }, archive);
}

void CCompactPatId::Write(Vsk::CArchive& archive) const
{
    archive.Write<int16_t>(grid);
    archive.Write<int16_t>(number);
}

// Either wholly null, or in strictly rising order of grapheme and then kind. Kinds 0 and 1 of one
// grapheme form a pair, but two patterns that differ only in number do not.
bool CPatIdPair::IsValid() const
{
    return *this == CPatIdPair{}
           || (first.IsValid() && second.IsValid()
               && std::tie(first.grid, first.kind) < std::tie(second.grid, second.kind));
}

CPatIdPair CPatIdPair::Read(Vsk::CArchive& archive)
{
    return Checked(CPatIdPair{ CPatId::Read(archive), CPatId::Read(archive) }, archive);
}

void CPatIdPair::Write(Vsk::CArchive& archive) const
{
    first.Write(archive);
    second.Write(archive);
}

CCompactPatIdPair CCompactPatIdPair::Read(Vsk::CArchive& archive)
{
    return Checked(CCompactPatIdPair{ CCompactPatId::Read(archive), CCompactPatId::Read(archive) }, archive);
}

void CCompactPatIdPair::Write(Vsk::CArchive& archive) const
{
    first.Write(archive);
    second.Write(archive);
}

} // namespace Kestrel
