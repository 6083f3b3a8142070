/*
 * Takes a page through the rules in a fixed sequence. Words without characters go first, then come
 * the repairs that need a whole page or block, and after them the measures that the line rules
 * share. RefineLines sends each line with words to the CJK rules, and to the European ones if
 * those decline it. Low quotes are closed last, over the finished lines.
 */
#include "Text/Typography.h"

#include "Text/Cjk/CjkRules.h"
#include "Text/TypographyRules.h"

namespace Kestrel {
namespace {

struct CPageMeasures {
    std::optional<double> hyphen;
    CSignMeasures signs;
    bool hasLitres;
    // A reference to the local of RefineTypography, so the measures must not outlive that call.
    const CLookAlikes& looks;
};

// The order matters: a minus sign is told from the dashes, and a space by the signs and letters beside it.
void RefineEuropeanLine(CRecognizerTextLine& line, const CPageMeasures& page)
{
    CWords& words = line.words;
    const int xHeight = GetXHeight(line);
    TellDashes(words, xHeight, page.hyphen);
    TellSigns(line, xHeight, page.signs);
    TellLitres(line, xHeight, page.looks, page.hasLitres);
    RestoreApostrophes(words);
    // The list points into the words, so it serves this call alone: PartGluedWords erases
    // characters, and the pointers would no longer hold.
    RestoreCommas(ListCharacters(line), xHeight);
    PartGluedWords(words, xHeight);
    TellPostcodes(words);
    TellFigures(words, xHeight, page.looks);
    RestoreEmptyBrackets(words, xHeight);
    SettleSharedLetters(line);
    SettleLetterCases(words, xHeight);
    SettleWordSpaces(words, xHeight);
}

void RefineLines(CPageBlock& block, const CPageMeasures& page)
{
    const bool isColumn = block.flags.Has(BlockFlag::Vertical);
    const CRecognizerTextLine* before = nullptr;
    for (CRecognizerTextLine& line : block.text.lines) {
        // An empty line must not reach the European rules, as RestoreSpaces steps past the first
        // word without asking whether there is one.
        if (!line.words.empty() && !RefineCjkLine(line, isColumn))
            RefineEuropeanLine(line, page);
        else if (before != nullptr && !isColumn)
            JoinBrokenKatakana(*before, line);
        before = &line;
    }
}

} // namespace

void RefineTypography(std::span<CPageBlock> blocks)
{
    // The rules look at the ends of every word.
    for (CRecognizerTextLine& line : LinesOf(blocks))
        line.words.remove_if([](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
    ReplaceStrayGreek(blocks);
    for (CPageBlock& block : blocks)
        if (!block.flags.Has(BlockFlag::Vertical))
            RestoreFigureCells(block);
    const CLookAlikes looks(blocks);
    SettleFigureSpaces(blocks);
    SettleHangulSpaces(blocks);
    const CPageMeasures page{ MeasureHyphens(blocks), MeasureSigns(blocks), HasLitres(blocks), looks };
    for (CPageBlock& block : blocks)
        RefineLines(block, page);
    CloseLowQuotes(blocks);
}

} // namespace Kestrel
