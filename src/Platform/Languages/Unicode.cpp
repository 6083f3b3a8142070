/*
 * Maps names to 16-bit characters, converts letters between cases and spellings, and builds
 * character sets from ICU's general categories. FindSymbol tries a literal character, then the
 * name table, then the underscore form; GetSymbol and the list functions build on it.
 * ConvertLetter chains the conversions and passes on the place in the word, on which the
 * lower-case sigma depends. The name table and the category sets are built on first use and kept.
 */
#include "Platform/Languages/Unicode.h"

#include "Platform/Vsk/Strings.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <array>
#include <unicode/uchar.h>
#include <unordered_map>

namespace Unicode {
namespace {

using Languages::LanguageId;

constexpr std::string_view Rows =
#include "Tables/Characters.inc"
    ;

// One character, or its code as U+XXXX.
std::optional<char16_t> ParseCharacter(std::string_view text)
{
    // U+00DF gives 0xDF. Text of this shape with bad digits gives no character and is not tried as
    // UTF-8.
    if (text.size() == 6 && text.starts_with("U+"))
        return Languages::TryParseNumber(text.substr(2), 16);
    const std::u16string units = Vsk::FromUtf8(text);
    // A character beyond U+FFFF takes two units and is refused, as is any longer text.
    return units.size() == 1 ? std::optional(units[0]) : std::nullopt;
}

const std::unordered_map<std::string_view, char16_t>& NamedSymbols()
{
    static const auto symbols = [] {
        std::unordered_map<std::string_view, char16_t> table(2048);
        for (Languages::CTableReader reader(Rows); reader.NextRow();) {
            const auto& cells = reader.Cells();
            // A row may hold several pairs of a name and its character. A name without a partner
            // makes at() throw, and an unreadable character makes value() throw. The keys are
            // views into Rows, which lives as long as the program.
            for (size_t i = 0; i < cells.size(); i += 2)
                VSK_ASSERT(table.emplace(cells[i], ParseCharacter(cells.at(i + 1)).value()).second);
        }
        return table;
    }();
    return symbols;
}

constexpr bool IsCyrillic(char16_t symbol)
{
    return symbol >= u'\u0400' && symbol <= u'\u04FF';
}

// Case conversion is on the hot path, so these are not looked up by name.
constexpr LanguageId Turkish = 0x041F;
constexpr LanguageId Russian = 0x0419;
constexpr LanguageId Greek = 0x0408;

// A sigma that is a word by itself has the position Single, not Last, and so becomes σ rather than
// ς.
constexpr bool IsWordEnd(SymbolPosition position)
{
    return position == SymbolPosition::Last;
}

// A letter is at the edge of the word only if it is at the edge of the text and the text reaches
// that edge. In a text of four letters with the position Last, index 3 is Last, but index 0 is
// Inner, because the word began earlier.
SymbolPosition PositionInText(size_t index, size_t length, SymbolPosition text)
{
    const bool holdsFirst = text == SymbolPosition::First || text == SymbolPosition::Single;
    const bool holdsLast = text == SymbolPosition::Last || text == SymbolPosition::Single;
    return MakeSymbolPosition(holdsFirst && index == 0, holdsLast && index + 1 == length);
}

struct Spelling {
    char16_t letter;
    std::u16string_view text;
};

// ß is not here, since ConvertLetter spells it out for upper case only.
constexpr Spelling Ligatures[] = {
    { u'Æ', u"AE" }, { u'æ', u"ae" }, { u'Œ', u"OE" }, { u'œ', u"oe" },
    { u'Ĳ', u"IJ" }, { u'ĳ', u"ij" }, { u'ﬁ', u"fi" }, { u'ﬂ', u"fl" },
};

// The two strings run in parallel: ё is at index 1 of the marked letters and gives the е at index
// 1 of the plain ones. Greek has capitals only, so a small accented letter loses its mark only
// after conversion to upper case. For other languages the marked string is empty, nothing is found
// and the letter stays.
char16_t DropOptionalMark(char16_t letter, LanguageId language)
{
    const std::u16string_view marked = language == Russian ? u"Ёё" : language == Greek ? u"ΆΈΉΊΌΎΏ" : u"";
    const std::u16string_view plain = language == Russian ? u"Ее" : u"ΑΕΗΙΟΥΩ";
    const size_t index = marked.find(letter);
    return index == marked.npos ? letter : plain[index];
}

} // namespace

std::optional<char16_t> FindSymbol(std::string_view name)
{
    if (const auto symbol = ParseCharacter(name))
        return symbol;
    if (const auto found = NamedSymbols().find(name); found != NamedSymbols().end())
        return found->second;
    // A lone underscore never gets here, as it has already named itself. After the underscore only
    // a Cyrillic letter counts, so "_a" remains unknown.
    if (name.starts_with('_')) {
        if (const auto letter = ParseCharacter(name.substr(1)); letter && IsCyrillic(*letter))
            return letter;
    }
    return std::nullopt;
}

char16_t GetSymbol(std::string_view name)
{
    const std::optional<char16_t> symbol = FindSymbol(name);
    if (!symbol)
        Languages::FailOnUnknownName("character", name);
    return *symbol;
}

Vsk::CUnicodeSet CreateSetFromNames(std::string_view names)
{
    return Vsk::CUnicodeSet(CreateStringFromNames(names));
}

std::u16string CreateStringFromNames(std::string_view names)
{
    std::u16string text;
    for (const std::string_view name : Vsk::Split(names))
        text += GetSymbol(name);
    return text;
}

SymbolCase GetSymbolCase(char16_t symbol)
{
    switch (u_charType(symbol)) {
    case U_LOWERCASE_LETTER:
        return SymbolCase::Lower;
    case U_UPPERCASE_LETTER:
        return SymbolCase::Upper;
    case U_TITLECASE_LETTER:
        return SymbolCase::Title;
    default:
        return SymbolCase::None;
    }
}

// The two exceptions must come before u_tolower, which looks at the character alone and would give
// i and σ whatever the language or the position.
char16_t ConvertToLowerCase(char16_t symbol, LanguageId language, SymbolPosition position)
{
    if (symbol == u'I' && language == Turkish)
        return u'ı';
    if (symbol == u'Σ' && IsWordEnd(position))
        return u'ς';
    return static_cast<char16_t>(u_tolower(symbol));
}

char16_t ConvertToUpperCase(char16_t symbol, LanguageId language, SymbolPosition)
{
    if (symbol == u'i' && language == Turkish)
        return u'İ';
    return static_cast<char16_t>(u_toupper(symbol));
}

bool AreCaseInsensitiveEqual(char16_t first, char16_t second, LanguageId language, SymbolPosition position)
{
    return ConvertToLowerCase(first, language, position) == ConvertToLowerCase(second, language, position);
}

std::u16string MakeLower(std::u16string_view text, LanguageId language, SymbolPosition position)
{
    std::u16string result(text);
    for (size_t i = 0; i < text.size(); ++i)
        result[i] = ConvertToLowerCase(text[i], language, PositionInText(i, text.size(), position));
    return result;
}

std::u16string MakeUpper(std::u16string_view text, LanguageId language, SymbolPosition position)
{
    std::u16string result(text);
    // This maps unit to unit and keeps the length; the longer SS for ß is made in ConvertLetter.
    for (char16_t& symbol : result)
        symbol = ConvertToUpperCase(symbol, language, position);
    return result;
}

std::span<const Conversions> GetAllConversions()
{
    static constexpr auto all = [] {
        // Four flags make 16 words, and 3, 7, 11 and 15 ask for both cases, which leaves 12. The
        // size must follow the number of flags: the loop ends only when the array is full. The
        // first entry, word 0, converts nothing.
        std::array<Conversions, 12> conversions;
        auto next = conversions.begin();
        for (Conversions::Word word = 0; next != conversions.end(); ++word)
            if (!Conversions::FromWord(word).HasAll({ Conversion::ToLower, Conversion::ToUpper }))
                *next++ = Conversions::FromWord(word);
        return conversions;
    }();
    return all;
}

std::u16string ConvertLetter(char16_t symbol, LanguageId language, Conversions conversions, SymbolPosition position)
{
    std::u16string text(1, symbol);
    // Ligatures go first, so that the case conversion sees their separate letters: œ becomes oe
    // and then OE.
    if (conversions.Has(Conversion::SplitLigatures)) {
        for (const Spelling& ligature : Ligatures)
            if (ligature.letter == symbol)
                text = ligature.text;
    }
    if (conversions.Has(Conversion::ToLower))
        text = MakeLower(text, language, position);
    if (conversions.Has(Conversion::ToUpper))
        text = symbol == u'ß' ? u"SS" : MakeUpper(text, language, position);
    // Marks go last, when the case is settled: Greek ά becomes Ά and then Α. The text holds at
    // least one unit here, so the first is there to change.
    if (conversions.Has(Conversion::DropOptionalMarks))
        text[0] = DropOptionalMark(text[0], language);
    return text;
}

} // namespace Unicode

namespace LettersSets {
namespace {

// The characters whose general category is in the mask.
Vsk::CUnicodeSet CollectCategories(uint32_t mask)
{
    struct Collector {
        uint32_t mask;
        Vsk::CUnicodeSet* set;
    };
    Vsk::CUnicodeSet set;
    const Collector collector{ mask, &set };
    // ICU calls back through a plain function pointer, so the lambda captures nothing and gets the
    // mask and the set through the context. Each run excludes its limit. A run that crosses U+FFFF
    // is cut there, since a cast to 16 bits would wrap, and returning false then ends the walk.
    u_enumCharTypes(
        [](const void* context, UChar32 first, UChar32 limit, UCharCategory category) -> UBool {
            const auto& into = *static_cast<const Collector*>(context);
            if ((U_MASK(category) & into.mask) != 0)
                into.set->AddRange(static_cast<char16_t>(first), static_cast<char16_t>(std::min(limit - 1, 0xFFFF)));
            return limit <= 0xFFFF;
        },
        &collector);
    return set;
}

// Each mask is a separate instantiation with a static set of its own, filled by the first call.
template <uint32_t Mask>
const Vsk::CUnicodeSet& Categories()
{
    static const Vsk::CUnicodeSet set = CollectCategories(Mask);
    return set;
}

} // namespace

const Vsk::CUnicodeSet& Letters()
{
    // Thai vowels and tones are combining marks to Unicode, but letters of a word to a reader.
    static const Vsk::CUnicodeSet letters = [] {
        // The two ordinal signs are letters to Unicode, so they are taken out by hand.
        Vsk::CUnicodeSet set = CollectCategories(U_GC_L_MASK) - Vsk::CUnicodeSet(u"ªº");
        set.AddRange(u'\u0E30', u'\u0E3A');
        set.AddRange(u'\u0E47', u'\u0E4E');
        return set;
    }();
    return letters;
}

const Vsk::CUnicodeSet& LowercaseLetters()
{
    return Categories<U_GC_LL_MASK>();
}

const Vsk::CUnicodeSet& UppercaseLetters()
{
    return Categories<U_GC_LU_MASK>();
}

const Vsk::CUnicodeSet& TitlecaseLetters()
{
    return Categories<U_GC_LT_MASK>();
}

// Everything assigned that is not a cased letter: digits, marks and controls as well as letters of
// scripts without case.
const Vsk::CUnicodeSet& UndefinedCaseCharacters()
{
    return Categories<~(U_GC_LC_MASK | U_GC_CN_MASK)>();
}

// Neither separators nor control and format characters are here, so of the four special symbols
// only UnknownSymbol is a member.
const Vsk::CUnicodeSet& GraphicalCharacters()
{
    return Categories<~(U_GC_C_MASK | U_GC_Z_MASK)>();
}

const Vsk::CUnicodeSet& AssignedCharacters()
{
    return Categories<~(U_GC_CN_MASK | U_GC_CS_MASK | U_GC_CO_MASK)>();
}

} // namespace LettersSets
