#include "Graphemes/Containers/GridPair.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {

CGridPairSet ReadGridPairSet(Vsk::CArchive& archive)
{
    CGridPairSet pairs;
    for (int count = archive.ReadCount(2 * sizeof(int32_t)); count > 0; --count) {
        const GridId second = archive.Read<int32_t>();
        const GridId first = archive.Read<int32_t>();
        archive.Require(IsValidGrid(first) && IsValidGrid(second));
        pairs.emplace(first, second);
    }
    return pairs;
}

void WriteGridPairSet(Vsk::CArchive& archive, const CGridPairSet& pairs)
{
    archive.Write<int32_t>(static_cast<int32_t>(pairs.size()));
    for (const CGridPair& pair : pairs) {
        archive.Write<int32_t>(pair.second);
        archive.Write<int32_t>(pair.first);
    }
}

} // namespace Kestrel
