/*
 * Corrects the best readings of one line of words in place, using what their neighbours show.
 * PostCorrectLine runs a fixed sequence: East Asian marks and kana, leaders, spaces, rows of
 * fillers, closing punctuation, numerals. The steps pass their findings on through the words
 * themselves: MarkLeader puts DashWord on words of a single cell, and ExtendLeaders spreads that
 * flag to glued neighbours at the very end, after the other steps have settled the characters it
 * compares.
 */
#include "Context/Corrections/LinePostCorrections.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Corrections/CjkPunctuation.h"
#include "Context/Corrections/KanaForms.h"
#include "Context/Corrections/PunctuationCorrection.h"
#include "Context/Models/Model.h"
#include "Context/Spaces/SpacesPostCorrector.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

namespace {

using Words = std::span<CContextFragment* const>;

// A leader comes as one cell that no recognizer has seen. A short bar is just a dash.
void MarkLeader(CContextFragment& word)
{
    CLetter& letter = word.Best().letters.front();
    if (word.Best().LetterCount() != 1 || !letter.Chosen().Has(VariantFlag::Assigned))
        return;
    const bool isBar = "- --"_grids.Has(letter.grapheme);
    // With an x-height of 20, a bar 59 wide becomes a dash, while one of 60 stays a leader written
    // as a hyphen. A leader that is no bar keeps its character.
    const bool isDash = isBar && letter.cell->Box().Width() < 3 * word.XHeight();
    if (isBar)
        letter.alternatives = isDash ? u'—' : u'-';
    word.flags.Set(WordFlag::DashWord, !isDash);
}

// The dots at the ends of a leader that were read one by one belong to it.
void ExtendLeaders(Words words)
{
    const auto extend = [](const CContextFragment& leader, CContextFragment& neighbour) {
        if (leader.flags.Has(WordFlag::DashWord)
            && AllOffer(neighbour.Best().letters, leader.Best().GetSingleCharacter(0)))
            neighbour.flags.Set(WordFlag::DashWord);
    };
    // A word marked here acts as the leader for the next one, so the flag runs through a whole
    // chain of glued words.
    for (size_t i = 1; i < words.size(); ++i)
        if (words[i - 1]->IsGluedToNext())
            extend(*words[i - 1], *words[i]);
    // The way back does the same for words before a leader. When BeforeDashWord is set, words[i]
    // has met both neighbours, so its own flag is final. Starting at size() - 1 relies on the line
    // not being empty.
    for (size_t i = words.size() - 1; i > 0; --i) {
        if (words[i - 1]->IsGluedToNext())
            extend(*words[i], *words[i - 1]);
        words[i - 1]->flags.Set(WordFlag::BeforeDashWord, words[i]->flags.Has(WordFlag::DashWord));
    }
}

// Inside a sentence, "Ill" and "Il" are numerals.
bool IsMisreadNumeral(const CContextVariant& variant, bool followsWord)
{
    const auto spells = [&](std::u16string_view text) {
        return std::ranges::equal(variant.Word(), text, &CLetter::IsOnly);
    };
    // When the dictionary knows "Il", it takes marks after it, or a word before it and no leading
    // marks, to make it a numeral.
    if (spells(u"Il"))
        return !variant.IsDictionaryWord() || !variant.Trailing().empty() || (followsWord && variant.wordStart == 0);
    const auto isStick = [](const CLetter& letter) { return StickGrids().Has(letter.grapheme); };
    return spells(u"Ill") || (spells(u"Ili") && std::ranges::all_of(variant.Word(), isStick));
}

void CorrectNumerals(Words words, const CContextAnalyzer& analyzer)
{
    const Vsk::CUnicodeSet& alphabet = analyzer.Alphabets().allCharacters;
    for (size_t i = 0; i < words.size(); ++i) {
        CContextVariant& best = words[i]->Best();
        const bool followsWord =
            words.size() == 1 || (i > 0 && words[i - 1]->Best().letters.back().Offers(LettersAndDigits()));
        const bool opensSentence = words[i]->FollowsSentenceEnd() && !words[i]->EndsSentence();
        if (!IsMisreadNumeral(best, followsWord) || !best.model->HasIdentifierLanguage() || opensSentence)
            continue;
        const bool mayBeRoman = alphabet.Has(u'I') && analyzer.HasActiveModelOfClass(ModelClass::RomanNumber);
        const bool mayBeArabic = alphabet.Has(u'1') && analyzer.HasActiveModelOfClass(ModelClass::Number);
        // Neither condition depends on the word, so no later word could be corrected either.
        if (!mayBeRoman && !mayBeArabic)
            return;
        const auto count = [&](GridId grid) { return std::ranges::count(best.Word(), grid, &CLetter::grapheme); };
        // If both kinds are possible, the shapes vote: I, l, l gives 1 < 2 and becomes 111, while
        // I, I, l fails 2 < 1 and becomes III. A tie goes to the Roman numeral.
        const bool isArabic = mayBeArabic && (!mayBeRoman || count("I"_grid) < count("l"_grid) + count("1"_grid));
        for (CLetter& letter : best.Word()) {
            if (letter.IsVouchedByTextLayer())
                break;
            letter.alternatives = isArabic ? u'1' : u'I';
        }
    }
}

} // namespace

void PostCorrectLine(Words words, Vsk::rational& linePitch)
{
    if (words.empty() || words.front()->Analyzer().HasOption(ContextOption::NoCorrections))
        return;
    const CContextAnalyzer& analyzer = words.front()->Analyzer();
    if (analyzer.AllLanguages().Intersects(CjkLanguages()))
        ConvertCjkPunctuation(words);
    if (analyzer.AllLanguages().Intersects(JapaneseLanguages()))
        SettleKanaForms(words);
    for (CContextFragment* word : words)
        MarkLeader(*word);
    CorrectSpaces(words, linePitch);
    // A stray mark left in a row of dots would make the comparison in ExtendLeaders fail.
    for (CContextFragment* word : words)
        FillPunctuationRuns(word->Best());
    for (size_t i = 0; i < words.size(); ++i)
        if (!words[i]->IsGluedToNext())
            CorrectPunctuation(*words[i], i + 1 < words.size() ? words[i + 1] : nullptr);
    CorrectNumerals(words, analyzer);
    ExtendLeaders(words);
}

} // namespace Kestrel
