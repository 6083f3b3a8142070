#include "Graphemes/Cjk/Radicals.h"

#include "Graphemes/Containers/GridMap.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {

namespace {

constexpr std::string_view RadicalRows =
#include "Tables/Radicals.inc"
    ;

CGridMap<CIdeographRadical> BuildCjkRadicalTables()
{
    CGridMap<CIdeographRadical> radicals;
    for (Languages::CTableReader reader(RadicalRows); reader.NextRow();) {
        const CIdeographRadical entry{ static_cast<std::uint8_t>(Languages::ParseNumber(reader.Cells()[0])),
                                       static_cast<std::uint8_t>(Languages::ParseNumber(reader.Cells()[1])) };
        for (const char16_t character : Vsk::FromUtf8(reader.Cells()[2]))
            if (const GridId grid = FirstCharacterGrid + character; IsValidGrid(grid))
                radicals.GetOrCreate(GetCanonicalGrid(grid)) = entry;
    }
    return radicals;
}

} // namespace

std::optional<CIdeographRadical> FindRadical(GridId ideograph)
{
    static const CGridMap<CIdeographRadical> radicals = BuildCjkRadicalTables();
    return radicals.Has(ideograph) ? std::optional(radicals[ideograph]) : std::nullopt;
}

bool IsFormOfRadical(GridId form, GridId ideograph)
{
    const std::optional<CIdeographRadical> part = FindRadical(form);
    const std::optional<CIdeographRadical> whole = FindRadical(ideograph);
    return part && whole && part->furtherStrokes == 0 && part->radical == whole->radical;
}

} // namespace Kestrel
