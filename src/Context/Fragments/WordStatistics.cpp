/*
 * Turns one reading of a word into quality figures, italic counts and a verdict on whether the
 * word holds together. The figures and the counts come from separate walks over the letters, group
 * by group. The verdict leans instead on the gaps between neighbouring cells, on the model that
 * accepted the reading and on its punctuation. It also has a side effect: a wide gap beside the
 * punctuation of a dictionary word may be written into the start vertex as a split point.
 */
#include "Context/Fragments/WordStatistics.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Models/Model.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/LineFragment.h"
#include "Patterns/NormalizedWeight.h"

#include <limits>

namespace Kestrel {

namespace {

constexpr int UnreadQuality = 10;
constexpr int PoorQuality = 20;
constexpr int FirmQuality = 45;
constexpr int GoodQuality = 50;

// The soft sign before three stems is more likely a wrongly cut Cyrillic yery and two.
bool MayBeCutYery(const CContextVariant& variant, int index)
{
    const int next = variant.NextGroup(index);
    return variant.letters[index].grapheme == "ь"_grid && next < variant.LetterCount()
           && "||| m Ш Щ Ы"_grids.Has(variant.letters[next].grapheme);
}

// Glued from pieces into something wider than any letter.
bool IsOversizedMerge(const CLetter& letter)
{
    // The line's small-letter height stands in for the height of a flat shape. With a height of 3
    // and an x-height of 20, a merged cell must be wider than 46, as 10 * 47 exceeds 23 * 20; by
    // its own height alone 7 would be enough.
    const CRect& box = letter.cell->Box();
    return letter.Chosen().Has(VariantFlag::Merged)
           && 10 * box.Width() > 23 * std::max(box.Height(), letter.cell->Line().XHeight());
}

// The "has" flags can only be raised here and the "isAll" flags only cleared, so the order of the
// letters does not matter and one bad cell decides for the word.
void JudgeCell(const CContextVariant& variant, int index, CWordStatistics& statistics)
{
    const CLetter& letter = variant.letters[index];
    const CImageRecognizer& cell = *letter.cell;
    const bool isUnknown = letter.Offers(Unicode::UnknownSymbol);
    // An unread cell cannot score above 10, whatever quality the letter reports. At exactly 10 it
    // would slip past the comparison with UnreadQuality below, which is why isUnknown is tested
    // there as well.
    const int quality = isUnknown ? std::min(letter.Quality(), UnreadQuality) : letter.Quality();
    const bool isPlain = !IsSecondChoice(letter) && !MayBeCutYery(variant, index);

    statistics.hasUnreadLetter |= isUnknown || quality < UnreadQuality;
    statistics.minimumConfidence = std::min(statistics.minimumConfidence, quality);
    statistics.isAllSure &= isPlain && cell.Has(CellFlag::Sure);
    statistics.isAllSureOrGood &= isPlain && (cell.Has(CellFlag::Sure) || quality >= GoodQuality);
    // From 45 to 50 a letter needs support, from the cache quality or from being a CJK character:
    // a Latin letter of 48 with a cache quality of 40 clears the flag, while 51 stands by itself.
    statistics.isAllFirm &= quality >= FirmQuality
                            && (quality > GoodQuality || cell.Summary().cacheQuality >= FirmQuality
                                || IsCjkNonPunctuationGrapheme(letter.grapheme));
    if (cell.HasInkCut()) {
        // The limit is inclusive on both sides: a cut letter of exactly 50 is good enough for
        // isAllSureOrGood and still counts as poorly cut.
        statistics.hasPoorCutLetter |= quality <= GoodQuality && !SideBySideGrids().Has(letter.grapheme);
        statistics.hasSlantedShape |= SlashBracketGrids().Has(letter.grapheme)
                                      || letter.Position() != ScriptPosition::Normal
                                      || (SlashGrids().Has(letter.grapheme) && variant.model->Is(ModelClass::Word));
    }
}

void CountCell(const CContextVariant& variant, int index, CWordStatistics& statistics)
{
    constexpr int ConfidentCacheQuality = 30;
    const CLetter& letter = variant.letters[index];
    const CRecVariant& chosen = letter.Chosen();
    statistics.hasOversizedMerge |= IsOversizedMerge(letter);
    ++statistics.cellCount;
    // The floor of 20 keeps a read letter above an unread one in the sum: a letter of quality 5
    // adds 20, an unknown one 10.
    statistics.confidenceSum +=
        letter.Offers(Unicode::UnknownSymbol) ? UnreadQuality : std::max(letter.Quality(), PoorQuality);
    // A cell can count twice, once for its cache quality and once for the text layer, so
    // confidentCells may exceed cellCount.
    statistics.confidentCells += letter.cell->Summary().cacheQuality >= ConfidentCacheQuality;
    statistics.confidentCells += letter.IsVouchedByTextLayer();
    if (chosen.Has(VariantFlag::Omnifont)) {
        statistics.secondarySum += chosen.omnifont.confidence;
        ++statistics.secondaryCount;
    }
    // One letter without a fitting translation marks its whole group, which then adds 1 and not
    // the number of its letters.
    bool isBroken = false;
    for (int i = index; i < variant.NextGroup(index); ++i)
        isBroken |= !variant.LetterCharactersAreTranslations(i);
    statistics.brokenLetters += isBroken;
}

// The white before letter `index`; nothing where a gap says nothing, as beside a hyphen.
std::optional<int> JointBefore(const CContextVariant& variant, int index)
{
    // Needs an index of at least 1. The result is negative where the boxes overlap.
    const CLetter& left = variant.letters[index - 1];
    const CLetter& right = variant.letters[index];
    const Vsk::CUnicodeSet& joiners = "/ - -- + CARRY"_symbols;
    if (left.cell == right.cell || !left.cell->Has(CellFlag::HasImage) || !right.cell->Has(CellFlag::HasImage)
        || left.cell->Has(CellFlag::DropCapital) || left.Offers(joiners) || right.Offers(joiners))
        return std::nullopt;
    return right.cell->Box().left - left.cell->Box().right;
}

// The first space between the word and its punctuation, or within that, which is wider than `limit`.
const CImageSplitter* FindSpaceInPunctuation(const CContextVariant& variant, int limit)
{
    // The joint before letter i touches punctuation up to i == wordStart and again from i ==
    // wordEnd: in "(ab)", with wordStart 1 and wordEnd 3, joints 1 and 3 are tested and 2 is not.
    // An empty joint compares as less than the limit, so it is not taken for a space.
    for (int i = 1; i < variant.LetterCount(); ++i) {
        const CImageSplitter& cut = variant.letters[i].cell->StartCut();
        if ((i <= variant.wordStart || i >= variant.wordEnd) && cut.space.isSure && JointBefore(variant, i) > limit)
            return &cut;
    }
    return nullptr;
}

// As far as the text layer knows.
std::optional<bool> IsInSlantedFont(const CImageRecognizer& cell)
{
    return cell.layerGlyph ? cell.Line().Layer()->IsFontSlanted(*cell.layerGlyph) : std::nullopt;
}

bool IsBetweenSureSpaces(const CContextFragment& word)
{
    return word.Start().isSureSpace && word.End().isSureSpace;
}

// Doubtful punctuation rejects the reading before the model is asked. A dictionary match counts by
// itself from three letters up.
bool IsConvincing(const CContextFragment& word)
{
    const CContextVariant& best = word.Best();
    const CModel& model = *best.model;
    if (!HasCrediblePunctuation(best))
        return false;
    if (best.IsRegularWord() || (best.IsDictionaryWord() && best.WordLength() > 2) || model.Is(ModelClass::RegExp))
        return true;
    if (model.IsAny({ ModelClass::URL, ModelClass::FilePath }))
        return best.lengthWeightPercent != 0;
    // A format reading of a single character says little, so it needs sure spaces on both sides or
    // a character from the safe digits.
    return model.IsFormatModel()
           && (best.WordLength() > 1 || IsBetweenSureSpaces(word)
               || AllOffer(best.Word(), word.Analyzer().Alphabets().safeDigits));
}

} // namespace

CWordCounters& CWordCounters::operator+=(const CWordCounters& other)
{
    cells += other.cells;
    uprightLetters += other.uprightLetters;
    italicLetters += other.italicLetters;
    undecidedLetters += other.undecidedLetters;
    lettersDecidedByPage += other.lettersDecidedByPage;
    return *this;
}

// Mixed stands for every outcome in which neither count prevails, not just for words that hold
// both kinds.
ItalicClass CWordCounters::Class() const
{
    switch (CompareCountsWithMargin(uprightLetters, italicLetters, undecidedLetters)) {
    case CountComparison::FirstPrevails:
        return ItalicClass::Upright;
    case CountComparison::SecondPrevails:
        return ItalicClass::Italic;
    default:
        return ItalicClass::Mixed;
    }
}

// Marks and brackets are judged but not counted: a doubtful bracket can clear isAllSure, yet it
// leaves the sums and cellCount alone.
CWordStatistics MeasureReading(const CContextVariant& variant)
{
    CWordStatistics statistics;
    // Near a doubtful cut both flags start out false, and as JudgeCell only narrows them, no
    // letter can bring them back.
    statistics.isAllSure = statistics.isAllSureOrGood = !variant.Has(ReadingFlag::NearDoubtfulCut);
    for (int i = 0; i < variant.LetterCount(); i = variant.NextGroup(i)) {
        JudgeCell(variant, i, statistics);
        if (!MarkOrBracketGrids().Has(variant.letters[i].grapheme))
            CountCell(variant, i, statistics);
    }
    return statistics;
}

// What the text layer knows of the font goes before the look of the letter, which is asked only
// where the layer is silent and the letter is clear enough. With detection switched off neither is
// asked and the letters come out undecided.
CWordCounters CountItalicLetters(const CContextVariant& variant)
{
    const bool detectsItalics = !variant.Analyzer().HasOption(ContextOption::NoItalicDetection);
    CWordCounters counters;
    for (int i = 0; i < variant.LetterCount(); i = variant.NextGroup(i)) {
        const CLetter& letter = variant.letters[i];
        const bool isTelling = detectsItalics && letter.Position() == ScriptPosition::Normal
                               && letter.Quality() > FirmQuality && letter.cell->Has(CellFlag::HasImage);
        const std::optional<bool> byFont = detectsItalics ? IsInSlantedFont(*letter.cell) : std::nullopt;
        const std::optional<bool> isItalic = !byFont && isTelling ? LooksItalic(letter) : byFont;
        // These letters are also in the italic or upright count, so this is no fourth class; cells
        // is the sum of the other three.
        counters.lettersDecidedByPage += byFont.has_value();
        ++counters.cells;
        ++(!isItalic ? counters.undecidedLetters : *isItalic ? counters.italicLetters : counters.uprightLetters);
    }
    return counters;
}

// Each side is judged by itself, and an empty side passes. A single second choice of quality 20 is
// tolerated while one of 19 is not; a first choice passes at any quality.
bool HasCrediblePunctuation(const CContextVariant& variant)
{
    const auto isCredible = [](std::span<const CLetter> marks) {
        return std::ranges::count_if(marks, IsSecondChoice) < 2 && std::ranges::none_of(marks, [](const CLetter& mark) {
                   return IsSecondChoice(mark) && mark.Quality() < PoorQuality;
               });
    };
    return isCredible(variant.Leading()) && isCredible(variant.Trailing());
}

// The order of the tests matters: a forced word holds whatever its reading, a punctuation string
// is settled by its own rule, and a reading split at a space is refused before gaps are measured.
bool DecideJoinable(const CContextFragment& word)
{
    const CContextVariant& best = word.Best();
    if (word.flags.Has(WordFlag::Forced))
        return true;
    if (best.model->Is(ModelClass::PunctString)) {
        return best.WordLength() > 5 || (best.IsRegularWord() && IsBetweenSureSpaces(word))
               || (best.IsDictionaryWord() && best.LetterCount() == 1 && best.Offers("f1"_symbol));
    }
    if (best.Has(ReadingFlag::SplitAtSpace))
        return false;

    const int limit = best.letters.front().cell->Line().SpaceThresholds().upper;
    // The extremes start inverted, so a word without a measurable joint leaves widest below the
    // limit and is treated as having no wide gap.
    int narrowest = std::numeric_limits<int>::max();
    int widest = std::numeric_limits<int>::min();
    // Joints beside the punctuation are left to FindSpaceInPunctuation. After a wide joint the
    // narrowest must reach two thirds of the limit: with a limit of 12, gaps of 8 and 15 still
    // make a spaced-out word, 7 and 15 do not.
    for (int i = best.wordStart + 1; i < best.wordEnd; ++i) {
        if (const std::optional<int> joint = JointBefore(best, i)) {
            narrowest = std::min(narrowest, *joint);
            widest = std::max(widest, *joint);
        }
    }
    // Wide gaps are no spaces when the whole word is spaced out.
    if (widest > limit)
        return 3 * narrowest >= 2 * limit && IsConvincing(word);

    if (const CImageSplitter* space = FindSpaceInPunctuation(best, limit)) {
        // The word is refused either way; the split point records where a shorter word from the
        // same start deserves a try.
        if (best.IsDictionaryWord() && !best.model->IsFormatModel())
            word.Start().splitPoints.push_back(space->number);
        return false;
    }
    return IsConvincing(word);
}

} // namespace Kestrel
