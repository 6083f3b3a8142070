#include "Graphemes/Cjk/SymbolFrequency.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Containers/GridMap.h"
#include "Platform/Vsk/Setup.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <cmath>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseKoreanFrequencePenalty("CJKParams", "UseKoreanFrequencePenalty", true);

constexpr int RarestClass = 254;
constexpr int TenfoldClasses = 10;

constexpr std::string_view ChineseCountRows =
#include "Tables/ChineseCounts.inc"
    ;
constexpr std::string_view KoreanCountRows =
#include "Tables/KoreanCounts.inc"
    ;

void AddCounts(CGridMap<std::uint8_t>& classes, std::string_view table)
{
    std::vector<std::pair<int, std::u16string>> rows;
    double total = 0;
    for (Languages::CTableReader reader(table); reader.NextRow();) {
        const auto& [count, characters] =
            rows.emplace_back(Languages::ParseNumber(reader.Cells()[0]), Vsk::FromUtf8(reader.Cells()[1]));
        total += static_cast<double>(count) * characters.size();
    }
    for (const auto& [count, characters] : rows)
        for (const char16_t character : characters)
            classes.GetOrCreate(GetCanonicalGrid(FirstCharacterGrid + character)) = FrequencyToClass(count / total);
}

CGridMap<std::uint8_t> BuildFrequencyTable()
{
    CGridMap<std::uint8_t> classes;
    AddCounts(classes, ChineseCountRows);
    AddCounts(classes, KoreanCountRows);
    return classes;
}

} // namespace

int FrequencyToClass(double share)
{
    VSK_ASSERT(share > 0 && share <= 1);
    return static_cast<int>(std::min<double>(std::round(-TenfoldClasses * std::log10(share)), RarestClass));
}

std::optional<int> GetFrequencyClass(GridId grid)
{
    static const CGridMap<std::uint8_t> classes = BuildFrequencyTable();
    return classes.Has(grid) ? std::optional<int>(classes[grid]) : std::nullopt;
}

int PenaltyForKoreanPair(GridId first, GridId second)
{
    if (!UseKoreanFrequencePenalty.Get() || !KoreanGraphemes().Has(first) || !KoreanGraphemes().Has(second))
        return 0;
    const std::optional<int> firstClass = GetFrequencyClass(first);
    const std::optional<int> secondClass = GetFrequencyClass(second);
    const int difference = firstClass && secondClass ? *firstClass - *secondClass : 0;
    return std::abs(difference) < TenfoldClasses ? 0 : difference / 2;
}

} // namespace Kestrel
