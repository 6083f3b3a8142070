// The kinds of pattern stores, and which file holds the patterns of a kind for a text type.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Kestrel {

enum class PatternsKind {
    Arabic,
    CjkCollection,
    CjkFont,
    Cjk,
    Contour,
    EuroCjk,
    Geometry,
    GeneralRaster,
    DiffItalic,
    Neighbours,
    Omnifont,
    Raster,
    SecondLevel,
    Ssc,
    StructCode,
    Structural,
    ZeroLevel,
};
inline constexpr int PatternsKindCount = static_cast<int>(PatternsKind::ZeroLevel) + 1;

// The data name of the patterns of accents and other parts of letters.
inline constexpr std::string_view PartPatternsName = "Part";

std::string_view GetPatternsKindName(PatternsKind kind);
// "Typewrit.pat" for the omnifont patterns named "Typewriter".
std::string GetPatternsFileName(PatternsKind kind, std::string_view dataName);

// The data that a kind of store really has for a text type: raster patterns read bold text with the "Normal" data.
// Nothing when the kind has no data for it.
std::optional<std::string_view> MapPatternsDataName(PatternsKind kind, std::string_view name);
// The data name of a store that lies inside another.
std::string MakeEmbeddedPatternsName(PatternsKind owner, std::string_view name);
bool IsPartPatternsData(PatternsKind kind, std::string_view name);

} // namespace Kestrel
