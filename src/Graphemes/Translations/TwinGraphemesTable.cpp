/*
 * Finds the graphemes whose readings another grapheme covers completely, and the most that a
 * reading can gain by coming from the twin instead. The constructor indexes the source by text;
 * the first request for a grapheme gathers those that share a text with it, tests each and caches
 * the result. The source must not gain texts after the index is built, since the lookup by text
 * throws for one it does not know.
 */
#include "Graphemes/Translations/TwinGraphemesTable.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"

#include <algorithm>
#include <limits>

namespace Kestrel {
namespace {

// What a reading costs a word; these mirror the penalties of the context stage.
constexpr int LikelyCost = 1;
constexpr int PossibleCost = 2;
constexpr int WeakCost = 3;
constexpr int WrongAccentCost = 6;

// The first test that applies decides, so a weak reading that is both likely and possible costs 1,
// not 2.
int GetReadingCost(const CTranslationTable& table, const CTranslation& reading, GridId grid, bool alternateCase)
{
    if (!reading.flags.Has(TranslationFlag::Weak) || reading.flags.Has(TranslationFlag::Common))
        return 0;
    if (reading.flags.Has(TranslationFlag::Likely))
        return LikelyCost;
    if (reading.flags.Has(TranslationFlag::Possible))
        return PossibleCost;
    if (reading.text.size() > 1)
        return WrongAccentCost;
    // These two lose their marks so often that it does not count as a wrong accent.
    if (reading.text == u"i" || reading.text == u"й")
        return WeakCost;
    // The cost is 6 if the base grapheme has a proper reading in the same case that holds the base
    // letter, otherwise 3.
    const char16_t baseLetter = GetLetterAccentTable().GetBase(reading.text[0]);
    const bool differsInAccent =
        std::ranges::any_of(table.GetTranslations(GetGridAccentTable().GetBase(grid)), [&](const CTranslation& base) {
            return base.IsProper() && base.ServesCase(alternateCase) && base.Holds(baseLetter);
        });
    return differsInAccent ? WrongAccentCost : WeakCost;
}

// The most that any reading of the twin gains by coming from the twin; nothing when the grapheme lacks one of them.
std::optional<int> FindTwinThreshold(const CTranslationTable& table, GridId grid, GridId twin)
{
    int threshold = std::numeric_limits<int16_t>::min();
    for (const CTranslation& reading : table.GetTranslations(twin)) {
        // A reading that serves both cases must be covered in each, and its cost is worked out for
        // each.
        for (const bool alternateCase : { false, true }) {
            if (!reading.ServesCase(alternateCase))
                continue;
            bool isCovered = false;
            // The own reading must have every text style of the twin's: styles 3 against 1 leave
            // bit 2, so it does not cover.
            for (const CTranslation& own : table.GetTranslations(grid)) {
                if (own.text != reading.text || !own.ServesCase(alternateCase)
                    || (reading.textStyles & ~own.textStyles) != 0)
                    continue;
                isCovered = true;
                // Own costs of 3 and 1 against the twin's 0 and 2 give 3 and -1, so the threshold
                // is 3.
                threshold = std::max(threshold, GetReadingCost(table, own, grid, alternateCase)
                                                    - GetReadingCost(table, reading, twin, alternateCase));
            }
            if (!isCovered)
                return std::nullopt;
        }
    }
    return threshold;
}

} // namespace

CTwinGraphemesTable::CTwinGraphemesTable(const CTranslationTable& source) : source_(source)
{
    for (const GridId grid : source.Graphemes())
        for (const CTranslation& translation : source.GetTranslations(grid))
            readers_[translation.text].push_back(grid);
}

std::span<const CTwinGrapheme> CTwinGraphemesTable::GetTwins(GridId grid) const
{
    if (!twins_.Has(grid))
        twins_.GetOrCreate(grid) = FindTwins(grid);
    return twins_[grid];
}

std::vector<CTwinGrapheme> CTwinGraphemesTable::FindTwins(GridId grid) const
{
    // A twin shares each of its texts with this grapheme, so looking up the grapheme's own texts
    // misses none. The set absorbs those found through several texts.
    CGridSet candidates;
    for (const CTranslation& translation : source_.GetTranslations(grid))
        for (const GridId other : readers_.at(translation.text))
            if (other != grid)
                candidates.Add(other);
    std::vector<CTwinGrapheme> twins;
    for (const GridId twin : candidates)
        if (const std::optional<int> threshold = FindTwinThreshold(source_, grid, twin))
            twins.push_back({ twin, static_cast<int16_t>(*threshold) });
    return twins;
}

} // namespace Kestrel
