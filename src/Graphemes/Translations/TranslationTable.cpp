/*
 * Keeps the translations of all graphemes in one vector, with an entry per grapheme that gives the
 * start and length of its run. A run that must grow but does not lie at the end is copied there,
 * and the slots left behind are counted until a removal finds that they fill more than half of the
 * vector and repacks it. Lookups hand out spans into the vector, so additions and removals can
 * invalidate them. The collecting functions append pooled geometry pointers, which is why repeats
 * can be found by address.
 */
#include "Graphemes/Translations/TranslationTable.h"

#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Translations/TranslationPool.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace Kestrel {
namespace {

// Run lengths and text lengths are stored in 16 bits; staying below this limit keeps both casts
// lossless.
constexpr size_t MaxEntryField = std::numeric_limits<int16_t>::max();

// Text figures: 0, 1 and 2 are as small as an x, 6 and 8 rise, and the others descend.
const CGeometryRecord* GetOldStyleDigitGeometry(char16_t digit)
{
    using namespace Geometry;
    static const CGeometryRecord* const small =
        TranslationPool::InternGeometry({ SmallTop, AnyTop, BaseLineBottom, AnyBottom });
    static const CGeometryRecord* const rising =
        TranslationPool::InternGeometry({ CapitalTop, AnyTop, BaseLineBottom, AnyBottom });
    static const CGeometryRecord* const descending =
        TranslationPool::InternGeometry({ SmallTop, AnyTop, DescendingBottom, AnyBottom });
    return digit <= u'2' ? small : digit == u'6' || digit == u'8' ? rising : descending;
}

// Keeps the first of each address, in order: A, B, A becomes A, B. The write position never passes
// the element being read. Geometries that the caller already had in the list take part too.
void RemoveRepeats(CGeometryList& list)
{
    auto keptEnd = list.begin();
    for (const CGeometryRecord* geometry : list)
        if (std::find(list.begin(), keptEnd, geometry) == keptEnd)
            *keptEnd++ = geometry;
    list.erase(keptEnd, list.end());
}

} // namespace

CTranslationTable::CTranslationTable(const CTranslationTable& source, const ITranslationFilter& filter)
{
    for (const GridId grid : source.Graphemes()) {
        const size_t first = translations_.size();
        for (const CTranslation& translation : source.GetTranslations(grid))
            if (filter.Accept(grid, translation))
                translations_.push_back(translation);
        // A grapheme whose translations were all rejected gets no entry, so Graphemes() does not
        // list it.
        if (translations_.size() > first) {
            entries_.GetOrCreate(grid) = { static_cast<uint32_t>(first),
                                           static_cast<uint16_t>(translations_.size() - first),
                                           source.entries_[grid].textLength };
        }
    }
}

int CTranslationTable::AddTranslation(GridId grid, const CTranslation& translation)
{
    return AddPooledTranslation(grid, TranslationPool::InternTranslation(translation));
}

int CTranslationTable::AddPooledTranslation(GridId grid, const CTranslation& translation)
{
    const auto present = GetTranslations(grid);
    if (const auto found = std::ranges::find(present, translation); found != present.end())
        return static_cast<int>(found - present.begin());

    const size_t length = translation.text.size();
    const bool hasCommonLength = !translation.flags.Has(TranslationFlag::TextLayerOnly);
    VSK_ASSERT(length > 0 && length < MaxEntryField && present.size() < MaxEntryField);
    // A stored length of 0 means that none is set yet. Text-layer translations neither set it nor
    // have to match it.
    VSK_ASSERT(!hasCommonLength || entries_[grid].textLength == 0 || entries_[grid].textLength == length);

    // The argument may refer to an element of translations_, which the insertions below can
    // reallocate.
    const CTranslation added = translation;
    Entry& entry = entries_.GetOrCreate(grid);
    if (hasCommonLength)
        entry.textLength = static_cast<uint16_t>(length);
    // Only the last run can grow where it is.
    if (entry.first + entry.count != translations_.size()) {
        // With 10 slots in use, a run of 2 at 3 moves to 10 and 11, the new translation lands at
        // 12, and 2 slots are abandoned. A new entry has nothing to copy and just starts at the
        // end.
        const uint32_t oldFirst = std::exchange(entry.first, static_cast<uint32_t>(translations_.size()));
        for (uint32_t i = 0; i < entry.count; ++i)
            translations_.push_back(translations_[oldFirst + i]);
        abandonedCount_ += entry.count;
    }
    translations_.push_back(added);
    return entry.count++;
}

void CTranslationTable::RemoveGrapheme(GridId grid)
{
    // The count must be read before the entry goes. Of 10 slots, 5 abandoned ones are tolerated; 6
    // cause repacking.
    abandonedCount_ += entries_[grid].count;
    entries_.Remove(grid);
    if (abandonedCount_ > translations_.size() / 2)
        Compact();
}

void CTranslationTable::Compact()
{
    std::vector<CTranslation> live;
    for (const GridId grid : Graphemes()) {
        // Taken before the entry's start is overwritten, since the span is computed from it.
        const auto translations = GetTranslations(grid);
        entries_.GetOrCreate(grid).first = static_cast<uint32_t>(live.size());
        live.insert(live.end(), translations.begin(), translations.end());
    }
    translations_ = std::move(live);
    abandonedCount_ = 0;
}

void CTranslationTable::CollectGeometries(CGeometryList& list, GridId grid, char16_t symbol, bool oldStyleDigits,
                                          bool alternateCase) const
{
    if (grid == UnknownGrid || symbol == Unicode::UnknownSymbol) {
        list.push_back(&Geometry::Unconstrained);
    } else if (oldStyleDigits && IsDigit(symbol)) {
        list.push_back(GetOldStyleDigitGeometry(symbol));
    } else {
        const size_t sizeBefore = list.size();
        for (const CTranslation& translation : GetTranslations(grid))
            if (translation.Holds(symbol) && translation.ServesCase(alternateCase))
                list.push_back(translation.geometry);
        // The character must be a reading of the grapheme in the requested case; finding none is
        // an error, not an empty answer.
        VSK_ASSERT(list.size() > sizeBefore);
    }
}

void CTranslationTable::CollectTextGeometries(CGeometryList& list, std::u16string_view text, GridId grid,
                                              bool oldStyleDigits, bool alternateCase) const
{
    for (const char16_t symbol : text)
        CollectGeometries(list, grid, symbol, oldStyleDigits, alternateCase);
    // Two characters can match the same translation, whose geometry is then in the list twice.
    RemoveRepeats(list);
}

void CTranslationTable::CollectGeometriesInSet(CGeometryList& list, GridId grid, const Vsk::CUnicodeSet& characters,
                                               bool alternateCase) const
{
    for (const CTranslation& translation : GetTranslations(grid))
        if (translation.ServesCase(alternateCase) && translation.LiesIn(characters))
            list.push_back(translation.geometry);
    RemoveRepeats(list);
}

void CTranslationTable::CollectCharacterGeometries(CGeometryList& list, const CGridSet& grids, char16_t symbol,
                                                   bool alternateCase) const
{
    for (const GridId grid : grids) {
        // This also passes over graphemes without readings, whose length is 0.
        if (GetTextLength(grid) != 1)
            continue;
        for (const CTranslation& translation : GetTranslations(grid))
            if (translation.text[0] == symbol && translation.ServesCase(alternateCase))
                list.push_back(translation.geometry);
    }
    RemoveRepeats(list);
}

CGridSet CTranslationTable::CollectGridsForCharacters(const Vsk::CUnicodeSet& characters) const
{
    CGridSet grids;
    for (const GridId grid : Graphemes())
        if (std::ranges::any_of(GetTranslations(grid),
                                [&](const CTranslation& translation) { return characters.HasOneOf(translation.text); }))
            grids.Add(grid);
    return grids;
}

} // namespace Kestrel
