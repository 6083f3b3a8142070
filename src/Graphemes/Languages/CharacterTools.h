// Small tools and named sets over characters, as opposed to graphemes.
#pragma once

#include "Platform/Languages/Unicode.h"

namespace Kestrel {

using namespace Unicode::Literals;

constexpr bool IsDigit(char16_t symbol)
{
    return symbol >= u'0' && symbol <= u'9';
}

// Anything but a digit is an internal error.
int GetDigitValue(char16_t digit);
char16_t GetDigitCharacter(int value);

// The lowercase and uppercase forms that differ from the character itself.
std::u16string GetOtherCaseForms(char16_t symbol, Languages::LanguageId language, Unicode::SymbolPosition position);

// "UNKNOWN CARRY SPACE NewLine"
const Vsk::CUnicodeSet& SpecialCharacters();
const Vsk::CUnicodeSet& DigitCharacters();
const Vsk::CUnicodeSet& ThaiDigitCharacters();
const Vsk::CUnicodeSet& ArabicDigitCharacters();
const Vsk::CUnicodeSet& LettersAndDigits();
const Vsk::CUnicodeSet& BasicLatinLetters();
const Vsk::CUnicodeSet& BasicLatinCapitals();
const Vsk::CUnicodeSet& VowelLetters();
const Vsk::CUnicodeSet& ConsonantLetters();
// Signs and ligatures that are neither vowels nor consonants.
const Vsk::CUnicodeSet& NeutralLetters();
const Vsk::CUnicodeSet& BulletCharacters();

} // namespace Kestrel
