// Characters: their names (data/tables/Characters.txt), their case and their other written forms.
#pragma once

#include "Platform/Languages/Languages.h"
#include "Platform/Languages/NameList.h"
#include <Kestrel/Flags.h>
#include <Kestrel/UnicodeSet.h>

#include <optional>
#include <string>
#include <string_view>

namespace Unicode {

// The four symbols that are not text.
inline constexpr char16_t UnknownSymbol = u'\uFFFD'; // "UNKNOWN": a cell that was not read
inline constexpr char16_t CarrySymbol = u'\u00AD';   // "CARRY": the hyphen of a word that goes on in the next line
inline constexpr char16_t SpaceSymbol = u' ';        // "SPACE"
inline constexpr char16_t NewLineSymbol = u'\u2028'; // "NewLine"

// A name is UTF-8. Any single character names itself; a Cyrillic letter may also be written after an underscore.
std::optional<char16_t> FindSymbol(std::string_view name);
// These three take an unknown name for an internal error. Lists are separated by blanks.
char16_t GetSymbol(std::string_view name);
Vsk::CUnicodeSet CreateSetFromNames(std::string_view names);
std::u16string CreateStringFromNames(std::string_view names);

enum class SymbolCase : std::uint8_t { None, Lower, Upper, Title };

SymbolCase GetSymbolCase(char16_t symbol);

// Where in its word a letter stands: the Greek sigma has a form of its own at the end.
enum class SymbolPosition : std::uint8_t { Inner, First, Last, Single };

inline constexpr SymbolPosition AllSymbolPositions[] = { SymbolPosition::Inner, SymbolPosition::First,
                                                         SymbolPosition::Last, SymbolPosition::Single };

constexpr SymbolPosition MakeSymbolPosition(bool isFirst, bool isLast)
{
    return static_cast<SymbolPosition>((isFirst ? 1 : 0) | (isLast ? 2 : 0));
}

// A symbol without the other case stays as it is.
char16_t ConvertToLowerCase(char16_t symbol, Languages::LanguageId language, SymbolPosition position);
char16_t ConvertToUpperCase(char16_t symbol, Languages::LanguageId language, SymbolPosition position);
bool AreCaseInsensitiveEqual(char16_t first, char16_t second, Languages::LanguageId language, SymbolPosition position);

// The position says whether the text holds the first and the last letter of its word.
std::u16string MakeLower(std::u16string_view text, Languages::LanguageId language, SymbolPosition position);
std::u16string MakeUpper(std::u16string_view text, Languages::LanguageId language, SymbolPosition position);

enum class Conversion : std::uint8_t {
    ToLower = 0x1,
    ToUpper = 0x2,           // may lengthen: ß gives SS
    SplitLigatures = 0x4,    // œ gives oe
    DropOptionalMarks = 0x8, // marks that the language's printers leave out: Russian ё gives е
};
using Conversions = Vsk::CFlags<Conversion>;

// Every combination of conversions that does not ask for both cases.
std::span<const Conversions> GetAllConversions();

std::u16string ConvertLetter(char16_t symbol, Languages::LanguageId language, Conversions conversions,
                             SymbolPosition position);

// "dg"_symbol and "- -- ."_symbols: a named character and a set of them, each looked up on first use.
inline namespace Literals {

template <Languages::NameLiteral Name>
char16_t operator""_symbol()
{
    static const char16_t symbol = GetSymbol(Name.View());
    return symbol;
}

template <Languages::NameLiteral Names>
const Vsk::CUnicodeSet& operator""_symbols()
{
    static const Vsk::CUnicodeSet symbols = CreateSetFromNames(Names.View());
    return symbols;
}

} // namespace Literals

} // namespace Unicode

// Classes of characters over the whole 16-bit range.
namespace LettersSets {

const Vsk::CUnicodeSet& Letters();
const Vsk::CUnicodeSet& LowercaseLetters();
const Vsk::CUnicodeSet& UppercaseLetters();
const Vsk::CUnicodeSet& TitlecaseLetters();
const Vsk::CUnicodeSet& UndefinedCaseCharacters();
const Vsk::CUnicodeSet& GraphicalCharacters();
const Vsk::CUnicodeSet& AssignedCharacters();

} // namespace LettersSets
