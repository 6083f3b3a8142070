// The rules that RefineTypography applies, in their order. Each is in the file of its subject.
#pragma once

#include "Text/LookAlikes.h"
#include "Text/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// SharedLetters: where Greek is named too, the library takes single letters of a Russian page for it, as in "Ф.И.О.",
// "т. п." and "N 5".
void ReplaceStrayGreek(std::span<CPageBlock> blocks);

// FigureCells: tables hold figures that stand alone, where neither a word nor another figure tells them from letters.
// In a column of numbers, what looks like a figure is one: "П" is 11 there, and "I" a 1. An amount such as "7 00" gets
// the point that it has lost.
void RestoreFigureCells(CPageBlock& block);

// FigureSpaces: parts or joins the words beside a figure, as in telephone numbers and dates. The library goes by the
// words, which say nothing of numbers, nor can it trust the gaps beside a 1: in most of today's faces it is as broad as
// the other figures, most of that white.
void SettleFigureSpaces(std::span<CPageBlock> blocks);

// Dashes: print has three, which differ only in their width: the hyphen, the en dash and the em dash. The quotes of old
// black letter read as two of them. The usual width of the page's hyphens is in heights of the small letters; there is
// none on a page with hardly any.
std::optional<double> MeasureHyphens(std::span<CPageBlock> blocks);
void TellDashes(CWords& words, int xHeight, std::optional<double> hyphen);

// Signs: those of business print that the library lacks, or takes for others of their shape: · × − № º ² ³ and the
// commas of small print. Lengths are in heights of the small letters.
struct CSignMeasures {
    std::optional<double> fullStop; // its width
    double leastCommaDepth = 0;     // how far below the base line a mark must reach to be a comma
    bool isCyrillic = false;
};
CSignMeasures MeasureSigns(std::span<CPageBlock> blocks);
void TellSigns(CRecognizerTextLine& line, int xHeight, const CSignMeasures& page);

// Litres: the l of "Paint, 2.5 l" passes for an I or a 1, even within the number, and the pronoun of "at 17 I went" for
// a 1. A page that surely has litres, such as "0.75 l", may have more of them.
bool HasLitres(std::span<CPageBlock> blocks);
void TellLitres(CRecognizerTextLine& line, int xHeight, const CLookAlikes& looks, bool hasLitres);

// Amounts: the 1 and the mark of the Swiss "1'042.50" and "4'113.00" pass for a T or an F.
void RestoreApostrophes(CWords& words);
// No amount has two points, so the first of "1.234.56" may be a comma that has lost its tail. Then it still reaches
// lower than the other, which that of a version or an article number does not. The size is that of the figures.
void RestoreCommas(std::span<CTextCharacter* const> characters, int size);

// WordSpaces: parts what the library has drawn together, wherever there is room for a space.
void PartGluedWords(CWords& words, int xHeight);

// Postcodes: in the British "OX16 5TH" the place of a character tells whether it is a letter or a figure. Between two
// figures the library may lose the space, which is restored.
void TellPostcodes(CWords& words);

// Figures: tells them from the letters of their shape, by what stands beside them.
void TellFigures(CWords& words, int xHeight, const CLookAlikes& page);

// Brackets: empty ones pass for a letter.
void RestoreEmptyBrackets(CWords& words, int xHeight);

// SharedLetters: the shape of a short word does not tell its script if Latin shares its letters with Greek or Cyrillic.
// On a line of both, "a", "To", "C" or "X-200" gets the script of the words around it.
void SettleSharedLetters(CRecognizerTextLine& line);

// LetterCases: tells capitals from small letters by their height, where there is no dictionary to tell them by.
void SettleLetterCases(CWords& words, int xHeight);

// WordSpaces: the library settles spaces by the gaps of a line and by its words. Here the signs beside a gap tell
// whether it is one.
void SettleWordSpaces(CWords& words, int xHeight);

} // namespace Kestrel
