// The root record of a compiled trigram file; docs/formats.md has the layout.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Platform/Vsk/Archive.h"

#include <array>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_TRIGRAMMS_INVALID_FILE{ "ERR_KS_TRIGRAMMS_INVALID_FILE",
                                                            "%0: not a trigram file, or a damaged one" };
inline constexpr Vsk::CError ERR_KS_TRIGRAMMS_INVALID_VERSION{ "ERR_KS_TRIGRAMMS_INVALID_VERSION",
                                                               "%0: the trigram file is out of date" };

// Where in a word a trigram stands. Any trigram of a word, its first and last included, is an Inner one.
enum class TrigrammPlace { First, Inner, Last };
inline constexpr int TrigrammPlaceCount = 3;

struct CTrigrammHeader {
    static constexpr size_t Size = 112;
    static constexpr size_t CharacterCount = 0x10000;
    static constexpr std::array<uint32_t, 4> CurrentBuild{ 9, 0, 5, 67 };
    // In the table of graphemes: the grapheme reads as nothing that the language writes.
    static constexpr uint16_t NoClassString = 0xFFFF;

    std::array<uint32_t, 4> build = CurrentBuild;
    LanguageId language = 0;
    uint32_t checkValue = 0;
    int32_t classCount = 0;
    int32_t graphemeCount = 0;

    // Offsets of records.
    uint32_t characterClasses = 0;
    uint32_t classStrings = 0;
    uint32_t graphemeTable = 0;
    std::array<uint32_t, TrigrammPlaceCount> tables{};

    size_t GetTableSize() const { return (static_cast<size_t>(classCount) * classCount * classCount + 7) / 8; }

    // Refuses a header that was not made for this language by these tables and this release.
    static CTrigrammHeader Read(Vsk::CArchive& archive, LanguageId language);
    void Write(Vsk::CArchive& archive) const;

    // A fingerprint of what a file is compiled from besides its words: the alphabet, its case forms and translations.
    static uint32_t CalculateCheckValue(LanguageId language);
};

// The marks that join the parts of a compound.
const Vsk::CUnicodeSet& WordJoiners();

} // namespace Kestrel
