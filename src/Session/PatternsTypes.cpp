/*
 * Builds a table at compile time with one registration for each store type, and searches it from
 * the front for the kind whose name is asked for. The result refers into that table, so it stays
 * valid for the whole run.
 */
#include "Session/PatternsTypes.h"

#include "Cjk/Unified/UnifiedPatterns.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/General/SscPatterns.h"
#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Structural/StructPatternsSelection.h"

namespace Kestrel {
namespace {

template <class... Stores>
constexpr std::array Registrations{ CPatternsTypeRegistration::Of<Stores>()... };

// The order has no meaning for the search, which compares names only.
constexpr const auto& PatternsTypes =
    Registrations<CArabicPatterns, CCjkCollectionPatterns, CCjkFontPatterns, CCjkPatterns, CContourPatterns,
                  CEuropeanAndCjkUnifiedPatterns, CGeometryPatterns, CGeneralRasterPatterns, CItalicDiffPatterns,
                  CPatternsNeighbours, COmnifontPatterns, CRasterPatterns, CSecondLevelPatterns, CSscPatterns,
                  CStructCode, CStructPatternsSelection, CZeroLevel>;
// Stops the build when the list and the number of kinds differ, as when a kind is added without
// its store.
static_assert(PatternsTypes.size() == PatternsKindCount);

} // namespace

const CPatternsTypeRegistration& FindPatternsTypeRegistration(std::string_view kindName)
{
    const auto type = std::ranges::find(
        PatternsTypes, kindName, [](const CPatternsTypeRegistration& each) { return GetPatternsKindName(each.kind); });
    VSK_ASSERT(type != PatternsTypes.end());
    return *type;
}

} // namespace Kestrel
