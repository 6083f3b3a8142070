/*
 * Reads words whose two parts, joined by a separator, draw on different character sets. A concrete
 * model fills parts_ in Describe, and the shared base widens those sets once the alphabet is
 * complete. For a fragment that passes, the base tries the possible separators in both part orders
 * and lets the concrete model turn a split into readings narrowed to their parts. These replace
 * the original reading, so one that cannot be split disappears.
 */
#include "Context/Models/Mixed/MixedWordModels.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

// Counts the positions that yielded something, not the readings: a separator that works in both
// orders uses up one of the four.
constexpr int MaxSplitsOfReading = 4;

// Holds the endings both as listed and in an upper-case form. Their sorted order is also the order
// in which AddSplitReadings appends its readings.
std::vector<std::u16string> GetRussianCaseEndings()
{
    std::vector<std::u16string> endings;
    for (const std::u16string_view ending :
         Vsk::Split(u"а е и м у ы ю я ам ах ая ев ей ем ею ие ий им их ов ое ой ом ою ые ый ым ых ям ях "
                    u"ами его ная нее ней ное ной ном ною ную ные ный ным ных")) {
        endings.emplace_back(ending);
        endings.push_back(Unicode::MakeUpper(ending, "Russian"_language, Unicode::SymbolPosition::Last));
    }
    std::ranges::sort(endings);
    return endings;
}

} // namespace

void TagLetterLanguages(CContextVariant& variant, int boundary, LanguageId before, LanguageId after)
{
    // Punctuation around the word is tagged too, and the letter at the boundary itself gets the
    // second language.
    for (int i = 0; i < variant.LetterCount(); ++i)
        variant.letters[i].language = i < boundary ? before : after;
}

CTokenForm CMixedWordModel::DescribeParts() const
{
    CTokenForm form{ .needsInnerCharacter = true, .takesLanguagePunctuation = true };
    form.alphabets.Body() = parts_[0] | parts_[1] | "UNKNOWN"_symbols;
    return form;
}

void CMixedWordModel::OnInitialized()
{
    // What belongs to neither part, such as the unknown character, is allowed in both. Inner
    // characters are added back explicitly because a part may own one: the period is in the number
    // part of CLangDigitWordModel and would be subtracted, while the comma stays with the number.
    // As parts may now contain separators, a-b-c can divide at either hyphen.
    const Vsk::CUnicodeSet shared = (Alphabets().Body() - parts_[0] - parts_[1]) | InnerCharacters();
    for (Vsk::CUnicodeSet& part : parts_)
        part |= shared;
}

void CMixedWordModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, [this](const CContextVariant& variant, CVariantList& result) {
        int splitCount = 0;
        for (int i = variant.wordStart; i < variant.wordEnd && splitCount < MaxSplitsOfReading; ++i) {
            if (!variant.letters[i].Offers(InnerCharacters()))
                continue;
            const size_t sizeBefore = result.size();
            AddSplitReadings(variant, { i, 0, 1 }, result);
            AddSplitReadings(variant, { i, 1, 0 }, result);
            splitCount += result.size() > sizeBefore;
        }
    });
}

std::optional<CContextVariant> CMixedWordModel::SplitAtSeparator(const CContextVariant& variant, CSplit split) const
{
    // Both sides are checked before the reading is copied, so the narrowing below cannot leave a
    // letter without alternatives.
    if (!AllOffer(variant.Letters(variant.wordStart, split.separator), parts_[split.before])
        || !AllOffer(variant.Letters(split.separator + 1, variant.wordEnd), parts_[split.after]))
        return std::nullopt;
    CContextVariant copy = variant;
    Keep(copy.Letters(copy.wordStart, split.separator), parts_[split.before]);
    Keep(copy.letters[split.separator], InnerCharacters());
    Keep(copy.Letters(split.separator + 1, copy.wordEnd), parts_[split.after]);
    return copy;
}

std::optional<CTokenForm> CDualLangWordModel::Describe()
{
    for (const int part : { 0, 1 })
        parts_[part] = Languages()[part]->letters;
    CTokenForm form = DescribeParts();
    form.alphabets.Body().Add(Unicode::CarrySymbol);
    form.innerCharacters = CharacterSets::Separators();
    for (const int part : { 0, 1 }) {
        const CBaseLanguage& language = *Languages()[part];
        form.extraBodyCharacters |= language.ignorableLetters;
        // The other languages keep an empty list of endings, so an apostrophe before a part in one
        // of them yields no reading.
        if (language.isNatural && language.id == "Russian"_language) {
            endings_[part] = GetRussianCaseEndings();
            form.innerCharacters.Add(u'\'');
        }
    }
    form.dictionary = CTokenForm::Dictionary::Words;
    // It is the Latin part that is foreign to the text.
    const bool isFirstNative =
        Languages()[1]->writingSystem == WritingSystem::Latin && Languages()[0]->writingSystem != WritingSystem::Latin;
    // A non-Latin first language wins over a Latin second one; in all other pairings the second is
    // taken. Russian and English thus give Russian in whichever order they are passed.
    form.language = Languages()[isFirstNative ? 0 : 1]->id;
    return form;
}

void CDualLangWordModel::AddSplitReadings(const CContextVariant& variant, CSplit split, CVariantList& result) const
{
    std::optional<CContextVariant> reading = SplitAtSeparator(variant, split);
    if (!reading)
        return;
    TagLetterLanguages(*reading, split.separator, Languages()[split.before]->id, Languages()[split.after]->id);
    // A separator that may be an apostrophe must be followed by a known ending of exactly the
    // remaining length. In Windows'ом the separator is at 7 and two letters remain, so ом fits.
    // The apostrophe and ending are then written as single alternatives, and an ambiguous tail
    // gives one reading for each ending that fits.
    if (!variant.letters[split.separator].Offers(u'\'')) {
        result.push_back(std::move(*reading));
        return;
    }
    const std::span<const CLetter> tail = variant.Letters(split.separator + 1, variant.wordEnd);
    for (const std::u16string& ending : endings_[split.after])
        if (ending.size() == tail.size() && CanStartWith(tail, ending))
            Write(result.emplace_back(*reading), split.separator, u'\'' + ending);
}

void CDualLangWordModel::MarkSuspiciousVariants(CVariantList& variants) const
{
    MarkSuspiciousPeriods(variants);
    CModel::MarkSuspiciousVariants(variants);
}

std::optional<CTokenForm> CLangDigitWordModel::Describe()
{
    parts_[LetterPart] = SingleLanguage()->letters | "CARRY"_symbols;
    parts_[NumberPart] = DigitCharacters() | ". , %"_symbols;
    CTokenForm form = DescribeParts();
    form.innerCharacters = CharacterSets::Separators() | "' ."_symbols;
    form.dictionary = CTokenForm::Dictionary::WordsAndNumbers;
    form.speaksForLanguage = true;
    return form;
}

bool CLangDigitWordModel::AcceptsFragment(const CContextVariant& variant) const
{
    // At least one character must be a letter that cannot also be a digit. Otherwise an ambiguous
    // O that may be 0 would let a mere number such as 1O-20 pass as a word with a number.
    return CModel::AcceptsFragment(variant)
           && std::ranges::any_of(
               variant.letters,
               [](const CLetter& letter) {
                   return letter.Offers(LettersSets::Letters()) && !letter.Offers(DigitCharacters());
               });
}

// The number-first order is refused as soon as the separator may be a period, even if it may also
// be a hyphen; the letter-first order is still tried.
void CLangDigitWordModel::AddSplitReadings(const CContextVariant& variant, CSplit split, CVariantList& result) const
{
    // Only Latvian writes an ordinal number and its noun without a space.
    if (split.before == NumberPart && variant.letters[split.separator].Offers(u'.')
        && GetLanguageId() != "Latvian"_language)
        return;
    if (std::optional<CContextVariant> reading = SplitAtSeparator(variant, split))
        result.push_back(std::move(*reading));
}

} // namespace Kestrel
