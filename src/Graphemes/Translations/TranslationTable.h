// For each grapheme, the texts that it may be read as. The global table knows them all; the context stage works with
// copies that are narrowed to its languages.
#pragma once

#include "Graphemes/Containers/GridMap.h"
#include "Graphemes/Translations/Translation.h"

#include <span>

namespace Kestrel {

class ITranslationFilter {
public:
    virtual bool Accept(GridId grid, const CTranslation& translation) const = 0;

protected:
    ~ITranslationFilter() = default;
};

class CTranslationTable {
public:
    CTranslationTable() = default;
    CTranslationTable(const CTranslationTable& source, const ITranslationFilter& filter);

    // The graphemes that have translations.
    const CGridSet& Graphemes() const { return entries_.Keys(); }

    // Good until the table changes.
    std::span<const CTranslation> GetTranslations(GridId grid) const
    {
        const Entry& entry = entries_[grid];
        return { translations_.data() + entry.first, entry.count };
    }
    // The number of characters that every reading of the grapheme has: 2 for "fi", 0 when it has no readings.
    int GetTextLength(GridId grid) const { return entries_[grid].textLength; }

    // Returns its index among the grapheme's translations; adding one twice changes nothing. Its text, geometry and
    // languages are copied to the translation pool.
    int AddTranslation(GridId grid, const CTranslation& translation);
    // The same for a translation whose parts are in the pool already, or static.
    int AddPooledTranslation(GridId grid, const CTranslation& translation);
    void RemoveGrapheme(GridId grid);
    void Reserve(std::size_t translationCount) { translations_.reserve(translationCount); }

    // The Collect functions append to the list.

    // Where the character may sit when this grapheme is read as it; it must be among the readings. With oldStyleDigits
    // a digit sits where a text figure does, whatever the grapheme.
    void CollectGeometries(CGeometryList& list, GridId grid, char16_t symbol, bool oldStyleDigits,
                           bool alternateCase) const;
    // The same for each character of the text. These three leave no repeats in the list.
    void CollectTextGeometries(CGeometryList& list, std::u16string_view text, GridId grid, bool oldStyleDigits,
                               bool alternateCase) const;
    void CollectGeometriesInSet(CGeometryList& list, GridId grid, const Vsk::CUnicodeSet& characters,
                                bool alternateCase) const;
    void CollectCharacterGeometries(CGeometryList& list, const CGridSet& grids, char16_t symbol,
                                    bool alternateCase) const;

    // The graphemes with a reading that holds one of the characters.
    CGridSet CollectGridsForCharacters(const Vsk::CUnicodeSet& characters) const;

private:
    struct Entry {
        std::uint32_t first = 0;
        std::uint16_t count = 0;
        std::uint16_t textLength = 0;
    };

    CGridMap<Entry> entries_;
    // The translations of one grapheme lie together.
    std::vector<CTranslation> translations_;
    std::size_t abandonedCount_ = 0;

    void Compact();
};

} // namespace Kestrel
