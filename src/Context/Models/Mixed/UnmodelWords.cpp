/*
 * Handles tokens too irregular for the other word models, in three degrees of tolerance. The first
 * two describe wide alphabets, let the base class filter fragments, and then prune or mark the
 * results: one drops what is plainly an ordinary word, the other drops what a single language
 * could spell and later whatever the dictionaries did not confirm. The emergency model bypasses
 * the usual generation and keeps the reading unchanged, so that a fragment with any content gets a
 * result.
 */
#include "Context/Models/Mixed/UnmodelWords.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

namespace {

// Specks and pieces of letters are easily taken for small raised or lowered signs of these simple shapes.
bool IsConvincingScript(const CLetter& letter)
{
    // Lowered and raised signs are judged by different sets of shapes. A raised 1 is among the
    // doubtful ones unless its cell carries the Helvetica flag.
    if (letter.Position() == ScriptPosition::Subscript)
        return !URLConfusableGrids().Has(letter.grapheme);
    return !StickAndDelimiterGrids().Has(letter.grapheme)
           || (letter.grapheme == "1"_grid && letter.cell->Has(CellFlag::HelveticaOne));
}

bool HasDoubtfulScriptRun(const CContextVariant& variant)
{
    // Walks over maximal runs of letters at the same height. One convincing letter is enough to
    // clear a raised or lowered run of the shape test, but not of the ink test. A run holds at
    // least its first letter, so the loop advances.
    for (auto start = variant.letters.begin(); start != variant.letters.end();) {
        const ScriptPosition position = start->Position();
        const auto end = std::find_if(start, variant.letters.end(),
                                      [=](const CLetter& letter) { return letter.Position() != position; });
        if (position != ScriptPosition::Normal
            && (start->cell->Has(CellFlag::InkAtStart) || start->cell->Has(CellFlag::InkAtEnd)
                || std::none_of(start, end, IsConvincingScript)))
            return true;
        start = end;
    }
    return false;
}

bool CanBeWordOf(const CContextVariant& variant, const CBaseLanguage& language)
{
    return std::ranges::all_of(
        variant.Word(),
        [&](const CLetter& letter) {
            // The shape of 1 does not count as a letter even when it offers one, such as l, so a
            // token with a real digit 1 is not mistaken for a word.
            return (letter.Offers(language.letters) && letter.grapheme != "1"_grid)
                   || letter.Offers("/ - + & CARRY NewLine"_symbols);
        });
}

} // namespace

std::optional<CTokenForm> CUnmodelWord::Describe()
{
    const CBaseLanguage& language = *SingleLanguage();
    const CTextLanguages& text = Analyzer().TextLanguage();
    const Vsk::CUnicodeSet signs = language.leadingPunctuation | language.trailingPunctuation
                                   | text.extraLeadingPunctuation | text.extraTrailingPunctuation
                                   | text.interwordPunctuation | "# @ \\ ~ +- | UNKNOWN"_symbols;
    // Letters are taken out of the signs before the language's own are added, so a foreign letter
    // listed among the punctuation does not slip into the body.
    Vsk::CUnicodeSet body = (signs - BulletCharacters() - LettersSets::Letters()) | language.letters | CollectDigits();
    if (language.writingSystem == WritingSystem::Latin)
        body |= BasicLatinLetters();
    CTokenForm form{ .extraBodyCharacters = language.ignorableLetters,
                     .takesLanguagePunctuation = true,
                     .speaksForLanguage = true };
    form.alphabets.Body() = body;
    form.alphabets.Body(ScriptPosition::Subscript) = body | language.subscriptLetters;
    form.alphabets.Body(ScriptPosition::Superscript) = body | language.superscriptLetters;
    return form;
}

Vsk::CUnicodeSet CUnmodelWord::CollectDigits() const
{
    Vsk::CUnicodeSet digits;
    // Without an active natural language, digits are admitted just as far as the text's languages
    // list them among their letters.
    for (const CBaseLanguage& language : Analyzer().TextLanguage().languages)
        digits |= Analyzer().HasActiveNaturalLanguage() ? DigitCharacters() : DigitCharacters() & language.letters;
    return GetLanguageId() == "Thai"_language ? digits | ThaiDigitCharacters() : digits;
}

void CUnmodelWord::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    // The word model has made this reading already.
    const auto plain =
        std::ranges::find_if(variants, [this](const CContextVariant& variant) { return IsPlainWord(variant); });
    if (plain != variants.end())
        variants.erase(plain);
    // Doubtful scripts are marked rather than deleted, so the reading can still be chosen.
    for (CContextVariant& variant : variants)
        if (HasDoubtfulScriptRun(variant))
            variant.flags.Set(ReadingFlag::Suspicious);
}

bool CUnmodelWord::IsPlainWord(const CContextVariant& variant) const
{
    // Height is checked for the punctuation too, content for the word alone. Confinement means
    // that all alternatives must be letters of the language: an O that may also be 0 keeps the
    // reading from being plain.
    return AllStandAt(variant.letters, ScriptPosition::Normal)
           && std::ranges::all_of(
               variant.Word(),
               [this](const CLetter& letter) {
                   return letter.IsConfinedTo(SingleLanguage()->letters) && letter.IsConfinedTo(LettersSets::Letters());
               });
}

std::optional<CTokenForm> CMixedUnmodelWord::Describe()
{
    CTokenForm form{ .takesLanguagePunctuation = true,
                     .dictionary = CTokenForm::Dictionary::MixedWords,
                     .followsMainLanguage = true };
    Vsk::CUnicodeSet& body = form.alphabets.Body();
    for (const CBaseLanguage& language : Analyzer().TextLanguage().languages) {
        // A token runs in one direction, so the languages written the other way contribute
        // nothing.
        if (language.isRightToLeft != IsRightToLeft())
            continue;
        body |= language.letters;
        if (language.writingSystem == WritingSystem::Latin)
            body |= BasicLatinLetters();
    }
    // Must be tested before the signs and digits are added, after which the body would not be
    // empty even without any letters.
    if (body.IsEmpty())
        return std::nullopt;
    body |= "CARRY / - % & + : dg"_symbols;
    if (Analyzer().HasActiveNaturalLanguage())
        body |= DigitCharacters();
    if (Analyzer().MainLanguage() == "Thai"_language)
        body |= ThaiDigitCharacters();
    return form;
}

bool CMixedUnmodelWord::AcceptsFragment(const CContextVariant& variant) const
{
    return !Analyzer().HasOption(ContextOption::NoMixedWordDictionary) && CModel::AcceptsFragment(variant);
}

// A plain word is left to the model of its language. Read here, it would belong to none: it would escape the penalty
// for a foreign word, and so keep the line from ever changing its language.
void CMixedUnmodelWord::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    // AT&T is dropped where a language has A and T, since the ampersand is allowed in its words.
    // H2O stays as long as its 2 offers no letter.
    KeepIf(variants, [this](const CContextVariant& variant) {
        return std::ranges::none_of(Analyzer().TextLanguage().languages,
                                    [&](const CBaseLanguage& language) { return CanBeWordOf(variant, language); });
    });
}

void CMixedUnmodelWord::MarkSuspiciousVariants(CVariantList& variants) const
{
    // Readings not backed by a dictionary in use are deleted here, not just marked, and this comes
    // first so that the base class judges the survivors alone.
    KeepIf(variants, [this](const CContextVariant& variant) {
        return variant.IsRegularWord() && Analyzer().DictionaryLanguages().Has(variant.sourceTag);
    });
    CModel::MarkSuspiciousVariants(variants);
}

std::optional<CTokenForm> CEmergencyModel::Describe()
{
    CTokenForm form{ .isFixedToMainLanguage = true, .followsMainLanguage = true, .acceptsAnything = true };
    Vsk::CUnicodeSet everything;
    // Zero is left out; the range otherwise spans the 16-bit characters.
    everything.AddRange(1, 0xFFFF);
    everything -= "NewLine CARRY"_symbols;
    for (const ScriptPosition position : AllScriptPositions)
        form.alphabets.Body(position) = everything;
    // The base class adds this symbol in CompleteAlphabets, which is skipped for a model that
    // accepts anything.
    form.alphabets.Trailing().Add(Unicode::NewLineSymbol);
    return form;
}

void CEmergencyModel::OnInitialized()
{
    AddGuide(std::make_unique<CEmergencyWordGLDModel>(*this));
}

int CEmergencyModel::GenerateVariants(CContextVariant variant)
{
    // The word is everything up to the line breaks at the end. A fragment of nothing but line
    // breaks yields no reading, as ComputeLengthWeights requires a word of at least one letter.
    variant.wordEnd = variant.LetterCount();
    while (variant.wordEnd > 0 && variant.letters[variant.wordEnd - 1].Offers(Unicode::NewLineSymbol))
        --variant.wordEnd;
    if (variant.wordEnd == 0)
        return 0;
    variant.model = this;
    for (CLetter& letter : variant.letters)
        letter.language = GetLanguageId();
    // Neither FinishVariants nor the dictionary flags are applied, so the alternatives of the
    // letters stay as they came.
    variants_.push_back(std::move(variant));
    return 1;
}

void CEmergencyModel::CollectVariants(CVariantList& result)
{
    // Has to come before the splice, which empties variants_. It is needed although the weight is
    // zero, because it also sets the built letter count.
    ComputeLengthWeights();
    result.splice(result.end(), variants_);
}

} // namespace Kestrel
