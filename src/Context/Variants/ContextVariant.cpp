/*
 * Builds candidate readings of a word from recognized cells, narrows the characters that each
 * letter may stand for, and ranks the results. Both factory functions pass every cell through
 * TakeCell, which charges its cost and updates the counts and flags, and then add one letter per
 * character. Filters shrink the alternatives in place, and Compare orders finished readings by
 * score and then by a chain of tie-breakers. A reading built by CreateFromCells has no model yet;
 * one must be set before anything that goes through Analyzer() or compares models.
 */
#include "Context/Variants/ContextVariant.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LeftContextTranslationsTable.h"
#include "Context/Models/Model.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/ImageSplitter.h"

namespace Kestrel {

namespace {

// A cell known only as two or three stems stands for one of the letters that this reading displaced.
template <class Predicate>
GridId ResolveStems(const CPathStep& step, Predicate fits)
{
    if (StemRunGrids().Has(step.grapheme)) {
        // The first displaced variant that fits wins, in the order of the cell's results. If none
        // fits, the stems stay as they are.
        for (const CRecVariant& variant : step.cell->result)
            if (variant.dominatedMark != 0 && fits(variant.grid))
                return variant.grid;
    }
    return step.grapheme;
}

bool IsNearDoubtfulCut(const CImageRecognizer& cell, GridId grapheme)
{
    return cell.Has(CellFlag::DropCapital) || cell.StartCut().HasAbsorbed() || cell.EndCut().HasAbsorbed()
           || (SmallPunctuationGrids().Has(grapheme) && cell.HasInkCut());
}

// Charges the variant for one cell and returns the cell's letter, as yet without characters.
CLetter TakeCell(CContextVariant& variant, const CPathStep& step, GridId grapheme)
{
    // The variant index remains that of the path even if `grapheme` was resolved to another grid,
    // so Quality() and the cost are still those of the stems.
    CLetter letter{ .cell = step.cell, .variantIndex = step.variantIndex, .grapheme = grapheme };
    letter.flags.Set(LetterFlag::SpaceCandidateBefore, step.cell->StartCut().space.isPossible);
    variant.estimate -= LetterCost(letter.Quality(), *step.cell);
    variant.unknownCount += step.grapheme == UnknownGrid;
    variant.cjkLetterCount += IsCjkNonPunctuationGrapheme(step.grapheme);
    // This tests the resolved grapheme, so stems that gave way to a letter do not raise the flag.
    // The unknown and CJK counts above go by the path's own grapheme.
    if (StemRunGrids().Has(grapheme))
        variant.flags.Set(ReadingFlag::HasStrokeGrapheme);
    // The flag is set in a new variant, and a single cell read otherwise than by its first result
    // clears it for good.
    if (step.variantIndex > 0)
        variant.flags.Clear(ReadingFlag::AllFirstVariants);
    if (IsNearDoubtfulCut(*step.cell, grapheme))
        variant.flags.Set(ReadingFlag::NearDoubtfulCut);
    return letter;
}

template <class Test>
void FilterAlternatives(CContextVariant& variant, int index, bool exactOnly, bool allowCe, Test passes)
{
    CLetter& letter = variant.letters[index];
    // A letter with one alternative is left alone even if that character would fail the test.
    if (!letter.IsAmbiguous())
        return;
    // A character is also kept for another case form of it that the letter offers and that passes:
    // if S passes and is offered, s may stay beside it.
    const auto passesInOtherCase = [&](char16_t c) {
        return std::ranges::any_of(GetOtherCaseForms(c, letter.language, variant.PositionInWord(index)),
                                   [&](char16_t form) { return letter.Offers(form) && passes(form); });
    };
    // The survivors are gathered apart because the tests still read the letter's full list while
    // the loop runs. They keep their order, so the likeliest stays first.
    std::u16string kept;
    for (const char16_t c : letter.alternatives)
        if (passes(c) || (allowCe && letter.grapheme == "C"_grid && CharacterSets::SmallE().Has(c))
            || (!exactOnly && passesInOtherCase(c)))
            kept += c;
    // When nothing passes, the old list stays, so filtering cannot leave the letter without
    // alternatives.
    if (!kept.empty())
        letter.alternatives = std::move(kept);
}

int CompareLetters(const CLetter& x, const CLetter& y)
{
    // Each difference is positive when `x` is to be preferred, so the lower cut number, serial
    // number, grid or variant index wins. The first one that is not zero decides.
    for (const int difference :
         { y.cell->StartCut().number - x.cell->StartCut().number, y.cell->SerialNumber() - x.cell->SerialNumber(),
           y.grapheme - x.grapheme, y.variantIndex - x.variantIndex, y.alternatives.compare(x.alternatives),
           y.language - x.language, y.flags.ToWord() - x.flags.ToWord() })
        if (difference != 0)
            return difference;
    return 0;
}

} // namespace

int LetterCost(int quality, const CImageRecognizer& cell)
{
    // The shortfall from perfect quality is scaled by width: a shortfall of 10 costs 10 at unit
    // width and 20 at twice that.
    return Vsk::RoundDivideAwayFromZero((CellQuality::Perfect - quality) * cell.WidthFactor(),
                                        CImageRecognizer::UnitWidth);
}

int ConfirmedLengthWeight(int letterCount)
{
    // Indexed by the number of letters, which must not be negative. Four letters give 18; beyond
    // six, each further letter adds 10, so eight give 35 + 20 = 55.
    constexpr int Weights[] = { 0, 3, 6, 13, 18, 25, 35 };
    constexpr int LongestListed = std::ssize(Weights) - 1;
    return Weights[std::min(letterCount, LongestListed)] + 10 * std::max(letterCount - LongestListed, 0);
}

int BlendLengthWeight(int modelWeight, int letterCount, int percent)
{
    // With a model weight of 8, four letters and 50 percent, the confirmed weight is 18 and the
    // result 8 + 10 * 50 / 100 = 13. Zero percent keeps the model's weight, and 100 gives the
    // confirmed one.
    return modelWeight
           + Vsk::RoundDivideAwayFromZero((ConfirmedLengthWeight(letterCount) - modelWeight) * percent, 100);
}

bool IsProperTranslation(const CTranslationTable& table, GridId grapheme, char16_t c, bool isSmallCaps)
{
    return std::ranges::any_of(
        table.GetTranslations(grapheme),
        [&](const CTranslation& translation) {
            // One and the same translation must meet all three conditions.
            return translation.IsProper() && translation.ServesCase(isSmallCaps) && translation.Holds(c);
        });
}

bool IsTranslationOfOtherAccent(const CTranslationTable& table, GridId grapheme, char16_t c, bool isSmallCaps)
{
    const CLetterAccentTable& accents = GetLetterAccentTable();
    // A grapheme whose only proper translation is é answers true for e, which shares its base
    // letter, but false for é itself.
    return !IsProperTranslation(table, grapheme, c, isSmallCaps)
           && std::ranges::any_of(table.GetTranslations(grapheme), [&](const CTranslation& translation) {
                  return translation.IsProper() && translation.ServesCase(isSmallCaps)
                         && std::ranges::any_of(translation.text, [&](char16_t other) {
                                return accents.GetBase(other) == accents.GetBase(c);
                            });
              });
}

bool CLetter::IsLigature() const
{
    // This asks the global table and not the model's own, so it works before a model is set.
    return GetGlobalTranslationTable().GetTextLength(grapheme) > 1;
}

Unicode::SymbolCase CLetter::CachedCase() const
{
    return Chosen().flags.HasAny({ VariantFlag::Cache, VariantFlag::Trained }) ? Chosen().letterCase
                                                                               : Unicode::SymbolCase::None;
}

char16_t CLetter::Character() const
{
    VSK_ASSERT(alternatives.size() == 1);
    return alternatives.front();
}

void CLetter::RestrictTo(const Vsk::CUnicodeSet& set)
{
    std::erase_if(
        alternatives, [&](char16_t c) { return !set.Has(c); });
}

void CLetter::Remove(const Vsk::CUnicodeSet& set)
{
    std::erase_if(
        alternatives, [&](char16_t c) { return set.Has(c); });
}

std::optional<CContextVariant> CContextVariant::CreateFromCells(std::span<const CPathStep> path,
                                                                const CTranslationTable& table, int usage,
                                                                CContextFragment* fragment)
{
    CContextVariant variant;
    variant.fragment = fragment;
    variant.letters.reserve(path.size());
    for (const CPathStep& step : path) {
        const GridId grapheme = ResolveStems(step, [&](GridId grid) { return table.Graphemes().Has(grid); });
        const CLetter blank = TakeCell(variant, step, grapheme);
        const int length = table.GetTextLength(blank.Chosen().grid);
        if (length == 0)
            return std::nullopt;
        // A ligature becomes several letters copied from one blank. They share its cell, whose
        // cost has been charged once, before this loop.
        for (int position = 0; position < length; ++position) {
            CLetter& letter = variant.letters.emplace_back(blank);
            // Different translations may give the same character at this position, and the
            // Offers() test keeps the list free of duplicates. Each text must be at least `length`
            // characters long.
            for (const CTranslation& translation : table.GetTranslations(blank.Chosen().grid))
                if (translation.ServesTextStyle(usage) && !letter.Offers(translation.text[position]))
                    letter.alternatives += translation.text[position];
            // One position that no translation serves in this text style rejects the whole path.
            if (letter.alternatives.empty())
                return std::nullopt;
        }
    }
    // As wordStart is still 0, the whole path counts as the word at first, with no punctuation on
    // either side.
    variant.wordEnd = variant.builtLetterCount = variant.LetterCount();
    return variant;
}

CContextVariant CContextVariant::CreateFromWordReading(const CWordReading& reading, CContextFragment* fragment)
{
    CContextVariant variant;
    variant.model = reading.model;
    variant.fragment = fragment;
    variant.wordStart = reading.wordStart;
    variant.wordEnd = reading.wordEnd;
    variant.lengthWeightPercent = reading.lengthWeightPercent;
    variant.sourceTag = reading.dictionaryLanguage;
    if (reading.isDictionaryWord) {
        variant.flags.Set(ReadingFlag::DictionaryWord);
        // A dictionary word counts as having no unknown trigrams. For other readings the value
        // stays empty, meaning that it was not asked.
        variant.unknownTrigrams = 0;
    }

    // The table is reached through the model, which therefore has to be assigned first.
    const CTranslationTable& table = variant.Analyzer().TranslationTable();
    for (const CWordReading::CItem& item : reading.items) {
        // Stems may give way only to a displaced grid that has a translation equal to the item's
        // full text.
        const auto readsAsItem = [&](GridId grid) {
            return std::ranges::count(table.GetTranslations(grid), item.characters, &CTranslation::text) > 0;
        };
        // Called once per item, so an item of several characters pays for its cell once while the
        // loop below adds a letter for each character.
        CLetter letter = TakeCell(variant, item.step, ResolveStems(item.step, readsAsItem));
        letter.language = reading.model->GetLanguageId();
        for (const char16_t c : item.characters) {
            letter.alternatives = c;
            variant.letters.push_back(letter);
        }
    }
    variant.builtLetterCount = variant.LetterCount();
    const int length = variant.WordLength();
    // Only the word proper earns length weight, while builtLetterCount above takes in the
    // punctuation too.
    variant.lengthWeight =
        BlendLengthWeight(reading.model->GetLengthWeight(length), length, reading.lengthWeightPercent);
    return variant;
}

bool CContextVariant::IsInLanguage(LanguageId id) const
{
    const CBaseLanguage* language = model->SingleLanguage();
    return language != nullptr && Languages::GetPrimaryLanguage(language->id) == Languages::GetPrimaryLanguage(id);
}

int CContextVariant::NextGroup(int index) const
{
    // The index moves on before the test, so a letter that itself starts a group is passed over.
    // With letters on cells A, A, B, index 0 leads to 2, and index 2 to 3, the letter count.
    do {
        ++index;
    } while (index < LetterCount() && !StartsGroup(index));
    return index;
}

bool CContextVariant::Offers(char16_t c) const
{
    return std::ranges::any_of(
        letters, [c](const CLetter& letter) { return letter.Offers(c); });
}

bool CContextVariant::HasAmbiguousLetter() const
{
    return std::ranges::any_of(letters, &CLetter::IsAmbiguous);
}

std::u16string CContextVariant::Text() const
{
    std::u16string text;
    // Every letter needs at least one alternative here, which RestrictTo() and Remove() do not
    // guarantee.
    for (const CLetter& letter : letters)
        text += letter.alternatives.front();
    return text;
}

const CContextAnalyzer& CContextVariant::Analyzer() const
{
    return model->Analyzer();
}

void CContextVariant::SetLetterAlternatives(int index, std::u16string_view text)
{
    // Only the length is checked; whether the new characters were among the old ones is up to the
    // caller.
    VSK_ASSERT(!text.empty() && text.size() <= letters[index].alternatives.size());
    letters[index].alternatives = text;
}

bool CContextVariant::LetterCharactersAreTranslations(int index) const
{
    const CTranslationTable& table = Analyzer().TranslationTable();
    const CLetter& letter = letters[index];
    return std::ranges::all_of(
        letter.alternatives, [&](char16_t c) { return IsProperTranslation(table, letter.grapheme, c, IsSmallCaps()); });
}

char16_t CContextVariant::FindCommonCharacter(int from, int to, const Vsk::CUnicodeSet& set) const
{
    // Over an empty range every member of the set would do, so the first is returned, or 0 if the
    // set is empty.
    if (from == to)
        return set.IsEmpty() ? 0 : *set.begin();
    // Candidates come from the first letter in its own order, so among several common characters
    // its likeliest wins.
    for (const char16_t c : letters[from].alternatives)
        if (set.Has(c) && AllOffer(Letters(from + 1, to), c))
            return c;
    return 0;
}

void CContextVariant::FilterLetterAlternatives(int index, bool exactOnly, bool allowCe)
{
    const CTranslationTable& table = Analyzer().TranslationTable();
    FilterAlternatives(*this, index, exactOnly, allowCe, [&](char16_t c) {
        return IsProperTranslation(table, letters[index].grapheme, c, IsSmallCaps());
    });
}

void CContextVariant::FilterLetterAlternativesByLeftContext(int index, const CLeftContextTranslationsTable& table,
                                                            bool exactOnly, bool allowCe)
{
    FilterAlternatives(
        *this, index, exactOnly, allowCe, [&](char16_t c) { return !table.IsContradicted(index, *this, c); });
}

int CContextVariant::Compare(const CContextVariant& x, const CContextVariant& y)
{
    if (x.Score() != y.Score())
        return x.Score() - y.Score();
    // Gives 1 if only `x` has the flag, -1 if only `y` has it, and 0 otherwise. A minus sign in
    // the list below makes the flag count against its owner.
    const auto onlyX = [&](ReadingFlag flag) { return x.Has(flag) - y.Has(flag); };
    // The geometry estimates are compared only when both readings have one; otherwise this step
    // decides nothing.
    const bool haveGeometry = x.geometryEstimate && y.geometryEstimate;
    // At equal scores the lower estimate wins: -10 with a length weight of 5 beats -8 with 3, as
    // the first difference is -8 + 10 = 2.
    for (const int difference :
         { y.estimate - x.estimate, y.bonus - x.bonus, haveGeometry ? *y.geometryEstimate - *x.geometryEstimate : 0,
           y.model->SerialNumber() - x.model->SerialNumber(), -onlyX(ReadingFlag::AllFirstVariants),
           y.LetterCount() - x.LetterCount(), y.wordStart - x.wordStart, y.wordEnd - x.wordEnd,
           onlyX(ReadingFlag::DictionaryWord), x.sourceTag - y.sourceTag, -onlyX(ReadingFlag::IrregularWord),
           -onlyX(ReadingFlag::SplitAtSpace), -onlyX(ReadingFlag::AlternateCase), -onlyX(ReadingFlag::OldStyleDigits),
           onlyX(ReadingFlag::Abbreviation), onlyX(ReadingFlag::MarkedDictionaryWord) })
        if (difference != 0)
            return difference;
    // The letter counts are equal by now, or the list above would have decided, so `y` has a
    // letter for each index of `x`.
    for (int i = 0; i < x.LetterCount(); ++i)
        if (const int difference = CompareLetters(x.letters[i], y.letters[i]))
            return difference;
    return 0;
}

void DropSuspiciousReadings(CVariantList& variants, bool sparesWords)
{
    std::optional<int> fewestUnknown;
    for (const CContextVariant& variant : variants)
        if (!variant.Has(ReadingFlag::Suspicious))
            fewestUnknown = std::min(variant.unknownCount, fewestUnknown.value_or(variant.unknownCount));
    // Every reading is suspicious, or there is none at all, so nothing is deleted.
    if (!fewestUnknown)
        return;
    std::erase_if(variants, [&](const CContextVariant& variant) {
        // The comparison is strict: if the best of the others has two unread letters, a suspicious
        // word with one stays and a word with two goes.
        const bool isSpared =
            sparesWords && variant.model->Is(ModelClass::Word) && variant.unknownCount < *fewestUnknown;
        return variant.Has(ReadingFlag::Suspicious) && !isSpared;
    });
}

} // namespace Kestrel
