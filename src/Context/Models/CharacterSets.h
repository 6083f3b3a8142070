// The fixed sets of characters that the word models and the rules of the context stage speak of.
#pragma once

#include <Kestrel/UnicodeSet.h>

namespace Kestrel::CharacterSets {

// The stand-ins for an unreadable letter, a hyphenation mark, a space and a line break.
const Vsk::CUnicodeSet& SpecialSymbols();

const Vsk::CUnicodeSet& Digits();
const Vsk::CUnicodeSet& ThaiDigits();
const Vsk::CUnicodeSet& ArabicDigits();
// The digits whose old-style forms differ in height from the lining ones: all but 6 and 8.
const Vsk::CUnicodeSet& OldStyleDigits();
// What may stand between the digits of a number.
const Vsk::CUnicodeSet& NumberPunctuation();

const Vsk::CUnicodeSet& LettersAndDigits();
const Vsk::CUnicodeSet& LatinLetters();
const Vsk::CUnicodeSet& LatinCapitals();
// Of the Latin, Cyrillic, Greek, Armenian and Hebrew alphabets. Signs such as the soft sign are in neither.
const Vsk::CUnicodeSet& Vowels();
const Vsk::CUnicodeSet& Consonants();
// The Latin letter and its Cyrillic twin.
const Vsk::CUnicodeSet& SmallE();
const Vsk::CUnicodeSet& SmallC();

// What joins the parts of a compound: slash, hyphen, dash and plus.
const Vsk::CUnicodeSet& Separators();
// The markers of list items.
const Vsk::CUnicodeSet& Bullets();
// What leaders and rules are made of.
const Vsk::CUnicodeSet& Fillers();
// Marks that stand high or low by nature, so that their place says nothing of a superscript or subscript.
const Vsk::CUnicodeSet& HighMarks();
const Vsk::CUnicodeSet& LowMarks();

} // namespace Kestrel::CharacterSets
