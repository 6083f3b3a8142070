/*
 * Stores and loads the root record of a compiled trigram file and decides whether a stored one
 * still fits the program. Write and Read both send their fields through VisitFields, so the two
 * sides share one layout. Read then compares the stored check value with a fresh one from
 * CalculateCheckValue, which runs the language's alphabet, letter forms and grapheme translations
 * through CFingerprint. A change in that data thus makes old files unfit without a new format
 * version.
 */
#include "Context/Trigramms/TrigrammHeader.h"

#include "Context/Trigramms/Representatives.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

#include <bit>

namespace Kestrel {
namespace {

constexpr uint32_t Magic = 0x4C544448; // "HDTL"
// Both numbers are mixed into the check value too, so raising either one alone changes it for
// every language.
constexpr uint32_t FormatVersion = 11;
constexpr int32_t FormatRevision = 0;

// The enum counts First as 0 and Inner as 1, but the file has Inner first. Reordering this list
// changes the layout.
constexpr TrigrammPlace StoredOrder[] = { TrigrammPlace::Inner, TrigrammPlace::First, TrigrammPlace::Last };

// The fields that follow the versions, with the reserved bytes between them.
template <class Header, class Field, class Gap>
void VisitFields(Header& header, Field field, Gap gap)
{
    // With a language id of two bytes, the fields and gaps come to 100 bytes. The 12 of magic and
    // versions bring that to the 112 of CTrigrammHeader::Size, which Save sets aside.
    for (auto& part : header.build)
        field(part);
    field(header.language);
    gap(2);
    field(header.checkValue);
    gap(4);
    field(header.classCount);
    field(header.characterClasses);
    field(header.classStrings);
    field(header.graphemeCount);
    gap(12);
    field(header.graphemeTable);
    gap(12);
    for (const TrigrammPlace place : StoredOrder)
        field(header.tables[static_cast<int>(place)]);
    gap(16);
}

class CFingerprint {
public:
    uint32_t Value() const { return value_; }

    // The rotation makes the order count: from zero, 1 then 2 gives 32 ^ 2 = 34, while 2 then 1
    // gives 64 ^ 1 = 65.
    void Mix(uint32_t word) { value_ = std::rotl(value_, 5) ^ word; }
    void MixText(std::u16string_view text)
    {
        for (const char16_t symbol : text)
            Mix(symbol);
    }

    void MixLetterForms(char16_t letter, LanguageId language)
    {
        using enum Unicode::Conversion;
        Mix(static_cast<uint32_t>(Unicode::GetSymbolCase(letter)));
        for (const Unicode::SymbolPosition position : Unicode::AllSymbolPositions) {
            Mix(Unicode::ConvertToLowerCase(letter, language, position));
            Mix(Unicode::ConvertToUpperCase(letter, language, position));
            for (const Unicode::Conversion conversion : { ToLower, ToUpper, SplitLigatures, DropOptionalMarks })
                MixText(Unicode::ConvertLetter(letter, language, conversion, position));
        }
    }

    void MixTranslations(const Vsk::CUnicodeSet& characters, LanguageId language)
    {
        const CTranslationTable& table = GetGlobalTranslationTable();
        for (const GridId grid : table.Graphemes()) {
            for (const CTranslation& translation : table.GetTranslations(grid)) {
                // User graphemes are left out here as in BuildGraphemeStrings, so they have no
                // part in whether a file is current.
                if (characters.HasOneOf(translation.text) && translation.ServesLanguage(language)
                    && !IsUserGrid(grid)) {
                    Mix(grid);
                    Mix(translation.flags.ToWord());
                    MixText(translation.text);
                }
            }
        }
    }

private:
    uint32_t value_ = 0;
};

} // namespace

CTrigrammHeader CTrigrammHeader::Read(Vsk::CArchive& archive, LanguageId language)
{
    const std::string& name = archive.Name();
    Vsk::Check(archive.Read<uint32_t>() == Magic, ERR_KS_TRIGRAMMS_INVALID_FILE, name);
    Vsk::Check(archive.Read<uint32_t>() == FormatVersion && archive.Read<int32_t>() <= FormatRevision,
               ERR_KS_TRIGRAMMS_INVALID_VERSION, name);

    CTrigrammHeader header;
    VisitFields(
        header, [&]<class T>(T& field) { field = archive.Read<T>(); }, [&](size_t size) { archive.ReadBytes(size); });

    const bool isThisRelease = header.build[0] == CurrentBuild[0] && header.build[1] == CurrentBuild[1];
    Vsk::Check(isThisRelease && header.language == language && header.checkValue == CalculateCheckValue(language),
               ERR_KS_TRIGRAMMS_INVALID_VERSION, name);
    // Zero marks a record that was not stored: Save puts the banner in first, so no record begins
    // at offset 0.
    const bool hasRecords =
        header.characterClasses != 0 && header.classStrings != 0 && std::ranges::count(header.tables, 0u) == 0;
    // There is at most one class per letter code. The count also sizes the tables: 40 classes need
    // 40 * 40 * 40 = 64000 bits, or 8000 bytes each.
    Vsk::Check(header.classCount > 0 && header.classCount <= LetterCodeLimit && hasRecords,
               ERR_KS_TRIGRAMMS_INVALID_FILE, name);
    Vsk::Check(header.graphemeCount >= 0 && header.graphemeCount < GridIdLimit && header.graphemeTable != 0,
               ERR_KS_TRIGRAMMS_INVALID_VERSION, name);
    return header;
}

void CTrigrammHeader::Write(Vsk::CArchive& archive) const
{
    // The offsets must be final by now, which is why Save writes the header last, into space it
    // allocated before the records.
    archive.Write<uint32_t>(Magic);
    archive.Write<uint32_t>(FormatVersion);
    archive.Write<int32_t>(FormatRevision);
    VisitFields(
        *this, [&]<class T>(const T& field) { archive.Write<T>(field); },
        [&](size_t size) { archive.WriteBytes(std::vector<uint8_t>(size)); });
}

uint32_t CTrigrammHeader::CalculateCheckValue(LanguageId language)
{
    const Vsk::CUnicodeSet& alphabet = Languages::GetAlphabet(language);
    const Vsk::CUnicodeSet characters = alphabet | WordJoiners() | "CARRY NewLine"_symbols;
    // Must come before MixTranslations: the table has some graphemes only once they were asked
    // for, and the value would otherwise depend on what ran earlier.
    AddCharacterGraphemes(characters);
    CFingerprint fingerprint;
    fingerprint.MixText(alphabet.ToString());
    fingerprint.MixText(characters.ToString());
    fingerprint.Mix(FormatVersion);
    fingerprint.Mix(FormatRevision);
    // Older files hold the words of these languages in the order of typing.
    if (Languages::IsRightToLeft(language))
        fingerprint.MixText(u"in order of print");
    for (const char16_t character : characters)
        fingerprint.MixLetterForms(character, language);
    fingerprint.MixTranslations(characters, language);
    return fingerprint.Value();
}

const Vsk::CUnicodeSet& WordJoiners()
{
    // The compiler builds separator trigrams from this set and the check value covers it, so an
    // edit here also puts existing files out of date.
    return "/ - -- +"_symbols;
}

} // namespace Kestrel
