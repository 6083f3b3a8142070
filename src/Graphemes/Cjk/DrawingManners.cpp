#include "Graphemes/Cjk/DrawingManners.h"

namespace Kestrel::DrawingManners {
namespace {

struct Row {
    std::string_view name;
    Manner parent;
    bool isAlias = false;
};

constexpr Row Rows[Count] = {
    { "Unknown", Unknown }, { "Hei", Song },         { "Song", Unknown },
    { "Yuan", Song },       { "LiShu", Unknown },    { "KaiShu", Unknown },
    { "FangSong", KaiShu }, { "Song2", Song, true }, { "Song3", Song, true },
};

const Row& RowOf(int manner)
{
    VSK_ASSERT(manner >= 0 && manner < Count);
    return Rows[manner];
}

} // namespace

std::optional<int> FindManner(std::string_view name)
{
    for (int manner = 0; manner < Count; ++manner)
        if (Rows[manner].name == name)
            return manner;
    return std::nullopt;
}

std::string_view GetMannerName(int manner)
{
    return RowOf(manner).name;
}

int GetParentManner(int manner)
{
    VSK_ASSERT(manner != Unknown);
    return RowOf(manner).parent;
}

bool IsAliasManner(int manner)
{
    return RowOf(manner).isAlias;
}

int GetVisibleManner(int manner)
{
    return IsAliasManner(manner) ? GetParentManner(manner) : manner;
}

bool ExpandToDescendants(MannerSet& manners)
{
    const MannerSet before = manners;
    for (int manner = 0; manner < Count; ++manner)
        manners[manner] = before[manner] || before[Rows[manner].parent];
    return manners != before;
}

} // namespace Kestrel::DrawingManners
