// The fixed grapheme and character sets of Chinese, Japanese and Korean text. Each is built on first use. They are not
// those of Shapes/NamedGridSets.h, which end in "Grids": BracketGraphemes() has the CJK brackets and no braces,
// SmallPunctuationGraphemes() quotes and CJK commas but no geometric symbols, and GeometricSymbolGraphemes() no tick.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Results/RecVariant.h"

namespace Kestrel {

const CGridSet& OpeningCornerBracketGraphemes();
const CGridSet& ClosingCornerBracketGraphemes();
const CGridSet& OpeningBracketGraphemes();
const CGridSet& ClosingBracketGraphemes();
const CGridSet& DashGraphemes();
const CGridSet& BracketGraphemes();
const CGridSet& HorizontalFormPunctuationGraphemes();
const CGridSet& VerticalOpeningCornerBracketGraphemes();
const CGridSet& VerticalClosingCornerBracketGraphemes();
const CGridSet& VerticalOpeningBracketGraphemes();
const CGridSet& VerticalClosingBracketGraphemes();
const CGridSet& VerticalDashGraphemes();
const CGridSet& VerticalBracketGraphemes();
const CGridSet& VerticalFormPunctuationGraphemes();
const CGridSet& CjkCommaGraphemes();
const CGridSet& SmallPunctuationGraphemes();
const CGridSet& SimplePunctuationGraphemes();
const CGridSet& CjkPunctuationGraphemes();
const CGridSet& ClosingPunctuationGraphemes();
const CGridSet& OpeningPunctuationGraphemes();
const CGridSet& CornerBracketGraphemes();
const CGridSet& EuropeanPunctuationGraphemes();
const CGridSet& CircledNumberGraphemes();
const CGridSet& InverseCircledNumberGraphemes();
const CGridSet& BracketedNumberGraphemes();
const CGridSet& JapaneseCircledNumberGraphemes();
const CGridSet& JapaneseBracketedNumberGraphemes();
const CGridSet& JapaneseMarkGraphemes();
const CGridSet& EnclosedSymbolGraphemes();
const CGridSet& CjkSymbolGraphemes();
const CGridSet& GeometricSymbolGraphemes();
const CGridSet& RadicalGroupAGraphemes();
const CGridSet& RadicalGroupBGraphemes();
const CGridSet& RadicalGroupCGraphemes();
const CGridSet& RadicalGraphemes();
const CGridSet& SmallGlyphGraphemes();
const CGridSet& NarrowGlyphGraphemes();
const CGridSet& GeometryGroupOneGraphemes();
const CGridSet& FlatGlyphGraphemes();
const CGridSet& GeometryGroupTwoGraphemes();
const CGridSet& GeometryGroupThreeGraphemes();
const CGridSet& GeometryGroupFourGraphemes();
const CGridSet& SmallFormKanaGraphemes();
const CGridSet& EuropeanPunctuationAndGeometricGraphemes();
const CGridSet& EuropeanLookingCjkGraphemes();
const CGridSet& AmbiguousPunctuationGraphemes();
const CGridSet& CjkEuropeanAmbiguousGraphemes();
const CGridSet& UnicodeCharacterGraphemes();
const CGridSet& CjkGraphemes();
const CGridSet& CjkIdeographGraphemes();
const CGridSet& KanaGraphemes();
const CGridSet& KoreanGraphemes();
const CGridSet& HangulJamoGraphemes();
const CGridSet& CjkNonSquareGraphemes();
const CGridSet& CjkOtherSpecialGraphemes();
const CGridSet& DoubleDashGraphemes();

const Vsk::CUnicodeSet& FullWidthPunctuationChars();
const Vsk::CUnicodeSet& CjkSymbolChars();
const Vsk::CUnicodeSet& CjkScriptChars();
const Vsk::CUnicodeSet& CjkIdeographChars();
const Vsk::CUnicodeSet& ChineseChars();
const Vsk::CUnicodeSet& KanaChars();
const Vsk::CUnicodeSet& KoreanChars();

// The canonical ids of the graphemes whose text is one character of the set.
CGridSet GetGraphemesOfUnicodeSet(const Vsk::CUnicodeSet& characters);

// A CJK grapheme that is neither European punctuation nor a geometric symbol.
bool IsCjkNonPunctuationGrapheme(GridId grid);
// One of those that cannot be taken for a European letter or mark.
bool IsCjkUnambiguousGrapheme(GridId grid);
// One of those with the ordinary square shape and size.
bool IsCjkRegularGrapheme(GridId grid);
bool IsCjkClassifierVariant(const CRecVariant& variant);

// Everything that the CJK recognizers can read of the language; null for other languages.
const Vsk::CUnicodeSet* GetCjkAlphabet(LanguageId language);
// The same, but null also unless the settings ask for more than the alphabet that the host gave.
const Vsk::CUnicodeSet* GetExtendedCjkAlphabet(LanguageId language);
// The alphabet is the one that the host gave the language.
bool IsCjkLanguage(LanguageId language, const Vsk::CUnicodeSet& alphabet);

} // namespace Kestrel
