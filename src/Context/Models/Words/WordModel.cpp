#include "Context/Models/Words/WordModel.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/WordGraph/DictionaryWordGLDModels.h"
#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Context/Variants/LetterCaseSets.h"

namespace Kestrel {

namespace {

bool MayBeSmallLOrCapitalI(const CLetter& letter)
{
    return letter.Offers(u'l') && letter.Offers(u'I');
}

void PreferCharacter(CLetter& letter, char16_t c)
{
    // A character that the letter does not offer is never forced on it.
    if (letter.Offers(c))
        letter.alternatives = c;
}

bool IsShapeApproved(const CLetter& letter, GridId grapheme)
{
    // The index is negative when the cell has no such variant, and then there is no verdict to ask
    // for.
    const int index = letter.cell->result.FindGraphemeIndex(grapheme);
    return index >= 0 && letter.cell->GetVariantStructuralVerdict(index) == StructuralVerdict::Approved;
}

void ResolveFirstLetterByStructure(CLetter& letter)
{
    if (!letter.Offers(u'l') || !letter.Offers("I i"_symbols))
        return;
    const bool isCapitalI = IsShapeApproved(letter, "I"_grid);
    const bool isSmallI = IsShapeApproved(letter, "i"_grid);
    if (IsShapeApproved(letter, "l"_grid)) {
        if (!isCapitalI)
            Drop(letter, u'I');
        if (!isSmallI)
            Drop(letter, u'i');
    } else if (isCapitalI || isSmallI) {
        Drop(letter, u'l');
    }
}

// Words begin with an l before a vowel, and with an I before a consonant.
void ResolveFirstLetterBySecond(std::span<CLetter> word)
{
    if (word.size() < 2 || !MayBeSmallLOrCapitalI(word[0]))
        return;
    const bool beforeVowel = word[1].Offers(VowelLetters());
    const bool beforeConsonant = word[1].Offers(ConsonantLetters());
    // A second letter that may be either a vowel or a consonant decides nothing. Before a vowel
    // the l becomes the sole alternative; before a consonant only the l goes, so an i may remain.
    if (beforeVowel && !beforeConsonant)
        word[0].alternatives = u'l';
    else if (beforeConsonant && !beforeVowel)
        Drop(word[0], u'l');
}

bool IsLowercaseContext(std::span<const CLetter> word, size_t index)
{
    // The index must be at least 1, since the letter before is read.
    if (word[index - 1].IsConfinedTo(LetterCaseSet(CaseMask::LowerOrTitle)))
        return true;
    // After an initial capital, the rest of the word tells.
    if (index != 1 || word.size() < 3)
        return false;
    const std::span<const CLetter> rest = word.subspan(index);
    // A next letter that can only be lowercase settles it. Otherwise the rest must be readable as
    // lowercase but not as uppercase: after A and an l or I, the letters o/O and e pass, while o/O
    // and s/S fit both cases and decide nothing.
    return word[index + 1].IsConfinedTo(LettersSets::LowercaseLetters())
           || (AllOffer(rest, LetterCaseSet(CaseMask::LowerOrCaseless))
               && !AllOffer(rest, LetterCaseSet(CaseMask::UpperOrCaseless)));
}

void ResolveInnerLetters(std::span<CLetter> word)
{
    // Goes from left to right, so a letter reduced to l counts as lowercase context for the next
    // one.
    for (size_t i = 1; i < word.size(); ++i)
        if (MayBeSmallLOrCapitalI(word[i]) && IsLowercaseContext(word, i))
            Drop(word[i], u'I');
}

bool HasMisplacedSigns(std::span<const CLetter> word)
{
    const auto repeatSign = [](const CLetter& left, const CLetter& right) {
        return (left.Offers(u'.') && right.Offers(u'.')) || (left.Offers(u'\'') && right.Offers(u'\''));
    };
    const auto isGuessedAmpersand = [](const CLetter& letter) {
        return letter.variantIndex > 0 && letter.Offers(u'&');
    };
    // The word must not be empty. It is rejected for a lone apostrophe, a full stop at either end,
    // two stops or two apostrophes in a row, or an ampersand that is not the first variant of its
    // letter.
    return (word.size() == 1 && word.front().Offers(u'\'')) || word.front().Offers(u'.') || word.back().Offers(u'.')
           || std::ranges::adjacent_find(word, repeatSign) != word.end()
           || std::ranges::any_of(word, isGuessedAmpersand);
}

} // namespace

std::optional<CTokenForm> CWordModel::Describe()
{
    const CBaseLanguage& language = *SingleLanguage();
    CTokenForm form{ .extraBodyCharacters = language.ignorableLetters,
                     .takesLanguagePunctuation = true,
                     .dictionary = CTokenForm::Dictionary::Words,
                     .speaksForLanguage = true };
    if (language.isNatural)
        form.innerCharacters = CharacterSets::Separators() | "&"_symbols;
    form.alphabets.Body() = language.letters | "UNKNOWN CARRY"_symbols;
    form.alphabets.Body(ScriptPosition::Subscript) = language.subscriptLetters;
    form.alphabets.Body(ScriptPosition::Superscript) = language.superscriptLetters;
    // IsFormatModel and MarkSuspiciousVariants rely on this flag, which stays false until the form
    // has been described.
    isDigitLanguage_ = (DigitCharacters() | CharacterSets::NumberPunctuation()).Contains(language.letters);
    if (isDigitLanguage_)
        form.punctuation = { NumberLeadingPunctuation(), NumberTrailingPunctuation() };
    return form;
}

void CWordModel::OnInitialized()
{
    if (!ThaiAndCjkLanguages().Has(GetLanguageId())) {
        AddGuide(std::make_unique<CEuropeWordGLDModel>(*this));
        return;
    }
    const bool isThai = GetLanguageId() == "Thai"_language;
    // Without a processor or a machine there is no dictionary guide, but Thai still gets its
    // short-run guide below.
    if (const auto machine = DictionaryRequestProcessor() ? DictionaryRequestProcessor()->CreateMachine() : nullptr) {
        if (JapaneseLanguages().Has(GetLanguageId()))
            AddGuide(std::make_unique<CCjkDictWordGLDModel>(*this, machine));
        else if (isThai)
            AddGuide(std::make_unique<CThaiDictWordGLDModel>(*this, machine));
        else
            AddGuide(std::make_unique<CDictionaryWordGLDModel>(*this, machine));
    }
    if (isThai)
        AddGuide(std::make_unique<CThaiWordGLDModel>(*this));
}

void CWordModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    if (SingleLanguage()->isNatural)
        KeepIf(variants, [](const CContextVariant& variant) { return !HasMisplacedSigns(variant.Word()); });
}

void CWordModel::ProcessDictionaryCandidates(CVariantList& variants) const
{
    if (!HasIdentifierLanguage())
        return;
    for (CContextVariant& variant : variants) {
        if (variant.IsDictionaryWord() || variant.IsSmallCaps())
            continue;
        const std::span<CLetter> word = variant.Word();
        // Shape goes first. Once it has removed l or I, the letter is no longer ambiguous and the
        // rule of the second letter leaves it alone.
        ResolveFirstLetterByStructure(word.front());
        ResolveFirstLetterBySecond(word);
        ResolveInnerLetters(word);
        // The length is checked because the letter after the apostrophe is passed on too. In the
        // base class the call does nothing.
        if (word.size() >= 3 && word[1].Offers(u'\''))
            ResolveAroundApostrophe(word[0], word[2]);
    }
}

void CWordModel::MarkSuspiciousVariants(CVariantList& variants) const
{
    // In a language of digits, full stops are ordinary separators.
    if (!isDigitLanguage_)
        MarkSuspiciousPeriods(variants);
    CModel::MarkSuspiciousVariants(variants);
}

bool CWordModel::AllowsSplitCopies(const CContextVariant& variant) const
{
    // With no dictionary at all, split copies are allowed without asking the base class.
    return !DictionaryRequestProcessor() || CModel::AllowsSplitCopies(variant);
}

void CEnglishWordModel::ResolveAroundApostrophe(CLetter& before, CLetter& after) const
{
    PreferCharacter(before, u'I');
    PreferCharacter(after, u'l');
}

void CRomanicWordModel::ResolveAroundApostrophe(CLetter& before, CLetter& after) const
{
    PreferCharacter(before, u'l');
    if (MayBeSmallLOrCapitalI(after))
        Drop(after, u'l');
}

} // namespace Kestrel
