#include "Graphemes/Translations/GridToNameConverter.h"

#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int UnicodeRowSize = 128;
constexpr int WorstMismatch = 32767;

// The smaller, the better the name.
struct NameRank {
    bool lacksPreferredCase;
    int mismatch;
    int unicodeRow; // so Latin goes before Greek, and Greek before Cyrillic
    bool isNotLowercase;

    auto operator<=>(const NameRank&) const = default;
};

int MeasureMismatch(GridId grid, std::u16string_view text, const IGeometryMismatch& measure)
{
    int sum = 0;
    for (const char16_t symbol : text) {
        CGeometryList places;
        GetGlobalTranslationTable().CollectGeometries(places, grid, symbol, false, false);
        int best = WorstMismatch;
        for (const CGeometryRecord* place : places)
            best = std::min(best, measure.GetMismatch(*place));
        sum += best;
    }
    return sum;
}

} // namespace

CGridToNameConverter::CGridToNameConverter()
{
    SetCharacters(LettersSets::GraphicalCharacters());
}

void CGridToNameConverter::SetCharacters(const Vsk::CUnicodeSet& characters)
{
    characters_ = characters - SpecialCharacters();
}

std::u16string CGridToNameConverter::GetName(GridId grid, const IGeometryMismatch* geometry) const
{
    VSK_ASSERT(IsValidGrid(grid));
    std::u16string_view best;
    std::optional<NameRank> bestRank;
    for (const CTranslation& translation : GetAllReadings(grid)) {
        if (!translation.IsProper() || !translation.ServesCase(false) || !translation.LiesIn(characters_))
            continue;
        const Unicode::SymbolCase letterCase = Unicode::GetSymbolCase(translation.text[0]);
        const NameRank rank{ preferredCase_ != Unicode::SymbolCase::None && letterCase != preferredCase_,
                             geometry ? MeasureMismatch(grid, translation.text, *geometry) : 0,
                             std::ranges::max(translation.text) / UnicodeRowSize,
                             letterCase != Unicode::SymbolCase::Lower };
        if (!bestRank || rank < *bestRank) {
            best = translation.text;
            bestRank = rank;
        }
    }
    return std::u16string(best);
}

} // namespace Kestrel
