// The grapheme registry. A grapheme is a written shape, not a character: "O" is Latin O and o, zero, and their Greek
// and Cyrillic twins, while "A" and "a" are two graphemes. What a grapheme may be read as is the business of the
// translation tables. The registered graphemes are the rows of data/tables/Graphemes.txt.
#pragma once

#include "Platform/Languages/NameList.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Kestrel {

using GridId = std::int32_t;

inline constexpr GridId NoGrid = 0;
inline constexpr GridId UnknownGrid = 1; // "UNKNOWN": a cell that nothing could read

// Registered graphemes lie below the user range; ideographs and Hangul are FirstCharacterGrid plus their code.
inline constexpr GridId FirstUserGrid = 16384;
inline constexpr GridId LastUserGrid = 17407;
inline constexpr GridId FirstCharacterGrid = 65536;
inline constexpr GridId GridIdLimit = 131072;

constexpr bool IsUserGrid(GridId grid)
{
    return grid >= FirstUserGrid && grid <= LastUserGrid;
}

bool IsValidGrid(GridId grid);

// By name, text or alias in UTF-8 ("O", "o" and "0" are one grapheme), or by number as "G+14E09".
std::optional<GridId> FindGridByName(std::string_view name);
// The same; besides, an ideograph or a Hangul character names its own id.
std::optional<GridId> FindGridByUnicodeName(std::u16string_view name);
// An unknown name is an internal error.
GridId GetGridByName(std::string_view name);
GridId GetGridByUnicodeName(std::u16string_view name);

std::u16string GetGridName(GridId grid);
std::string GetGridNameUtf8(GridId grid);
// The character that the grapheme stands for, or its name when it has none.
std::u16string GetGridUnicode(GridId grid);

// The id of an ideograph that a registered grapheme covers is not canonical; that grapheme is. Nor is a retired id,
// which stands for the grapheme that took its place.
GridId GetCanonicalGrid(GridId grid);
bool IsNonCanonicalGrid(GridId grid);

// "l1"_grid: the id of a named grapheme, looked up on first use.
template <Languages::NameLiteral Name>
GridId operator""_grid()
{
    static const GridId grid = GetGridByName(Name.View());
    return grid;
}

} // namespace Kestrel
