// The setting up of a model, and its dealings with the language processor.
#include "Context/Models/Model.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/WordGraph/WordGLDModel.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

using Unicode::CarrySymbol;
using Unicode::NewLineSymbol;
using Unicode::UnknownSymbol;

// The language pointers are borrowed, and the first one supplies the model's language. A model
// without languages gets its own in InitializeAlphabets, from its form or from the main language.
CModel::CModel(CContextAnalyzer& analyzer, Vsk::CFlags<ModelClass> classes, std::vector<const CBaseLanguage*> languages,
               const CTrigrammChecker* trigrams)
    : analyzer_(analyzer),
      classes_(classes),
      serialNumber_(analyzer.NextModelSerialNumber()),
      languages_(std::move(languages)),
      trigrams_(trigrams)
{
    if (languages_.empty())
        return;
    languageId_ = languages_.front()->id;
    VSK_ASSERT(languages_.back()->isRightToLeft == languages_.front()->isRightToLeft);
    // Numbers run from left to right in every language.
    isRightToLeft_ = languages_.front()->isRightToLeft && !Is(ModelClass::ArabicNumber);
}

CModel::~CModel() = default;

void CModel::UpdateMainLanguage()
{
    // Reads the form, so the form must be stored first. A main language then overrides the one
    // that the form names.
    if (form_.followsMainLanguage)
        languageId_ = analyzer_.MainLanguage();
}

bool CModel::HasIdentifierLanguage() const
{
    return SingleLanguage() ? SingleLanguage()->isNatural : analyzer_.HasActiveNaturalLanguage();
}

bool CModel::ReadsThaiWords() const
{
    return Is(ModelClass::Word) && languageId_ == "Thai"_language;
}

bool CModel::HasLatinLanguage() const
{
    return std::ranges::any_of(
        analyzer_.TextLanguage().languages,
        [this](const CBaseLanguage& language) {
            return language.isRightToLeft == isRightToLeft_ && language.isNatural
                   && language.writingSystem == WritingSystem::Latin;
        });
}

// Whether the words of the model may carry the punctuation of the language.
bool CModel::IsRelevantLanguage(const CBaseLanguage& language) const
{
    // Languages are compared by address, so the pointers given to the constructor must point at
    // the text's own language objects, not at copies.
    if (std::ranges::find(languages_, &language) != languages_.end())
        return true;
    // A model with no natural language of its own, or with no language at all, borrows the
    // punctuation of every natural one; a Russian word model does not take that of English.
    return language.isNatural && std::ranges::none_of(languages_, &CBaseLanguage::isNatural);
}

void CModel::AddGuide(std::unique_ptr<CWordGLDModel> guide)
{
    guides_.push_back(std::move(guide));
}

CKnownPunctuation CModel::CollectPunctuation(bool ofAllLanguages) const
{
    CKnownPunctuation punctuation;
    const auto add = [&](const CBaseLanguage& language) {
        AddLeadingPunctuation(punctuation.leading, language);
        AddTrailingPunctuation(punctuation.trailing, language);
    };
    if (!ofAllLanguages) {
        for (const CBaseLanguage* language : languages_)
            add(*language);
        return punctuation;
    }
    std::ranges::for_each(analyzer_.TextLanguage().languages, add);
    if (analyzer_.HasActiveLanguageWithDirection(true)) {
        // After the first line leading holds both sets, so the second makes trailing equal to it.
        // With a right-to-left language active, a mark may stand on either side.
        punctuation.leading.AddAll(punctuation.trailing);
        punctuation.trailing.AddAll(punctuation.leading);
    }
    return punctuation;
}

CKnownPunctuation CModel::GetNumberPunctuation() const
{
    CKnownPunctuation punctuation = CollectPunctuation(true);
    punctuation.leading.AddAll(NumberLeadingPunctuation());
    punctuation.trailing.AddAll(NumberTrailingPunctuation());
    return punctuation;
}

// False means that the model cannot serve this text. The order matters: the dictionary must exist
// before CompleteAlphabets, which decides by it whether a word may continue on the next line, and
// OnInitialized comes last because models derive the sets of their parts from the finished body.
bool CModel::InitializeAlphabets()
{
    std::optional<CTokenForm> form = Describe();
    if (!form)
        return false;
    form_ = std::move(*form);
    if (form_.language != 0)
        languageId_ = form_.language;
    UpdateMainLanguage();
    VSK_ASSERT(Languages::IsValidId(languageId_));

    dictionary_ = CreateDictionaryRequestProcessor();
    requiresDictionary_ = SingleLanguage() && SingleLanguage()->dictionaryWordsOnly && !Is(ModelClass::RegExp);
    // Most forms can do without a dictionary, but mixed words and languages limited to dictionary
    // words cannot.
    if ((requiresDictionary_ || form_.dictionary == CTokenForm::Dictionary::MixedWords) && !dictionary_)
        return false;
    if (form_.takesLanguagePunctuation)
        AddLanguagePunctuation();
    if (!form_.acceptsAnything && !CompleteAlphabets())
        return false;
    OnInitialized();
    return true;
}

void CModel::AddLanguagePunctuation()
{
    const CTextLanguages& text = analyzer_.TextLanguage();
    Vsk::CUnicodeSet& leading = form_.alphabets.Leading();
    Vsk::CUnicodeSet& trailing = form_.alphabets.Trailing();
    leading |= text.extraLeadingPunctuation;
    trailing |= text.extraTrailingPunctuation;
    for (const CBaseLanguage& language : text.languages) {
        if (IsRelevantLanguage(language)) {
            leading |= language.leadingPunctuation;
            trailing |= language.trailingPunctuation;
        }
    }
    // Typewriters lacked parentheses, so typists made do with slashes.
    if (SingleLanguage() && SingleLanguage()->isNatural) {
        if (leading.Has(u'('))
            leading.Add(u'/');
        if (trailing.Has(u')'))
            trailing.Add(u'/');
    }
    // Punctuation set by Describe takes precedence.
    if (!form_.punctuation)
        form_.punctuation = CollectPunctuation(languages_.empty());

    // Footnote marks.
    if (analyzer_.HasActiveNaturalLanguage()) {
        form_.alphabets.Leading(ScriptPosition::Superscript).Add(u'*');
        form_.alphabets.Trailing(ScriptPosition::Superscript).Add(u"0123456789-,");
    }
    // The inner assignment runs first and merges trailing into leading; the result is then copied
    // back, leaving both equal. Coming after the footnote marks, it puts these on both sides as
    // well.
    if (analyzer_.HasActiveLanguageWithDirection(true))
        for (const ScriptPosition position : AllScriptPositions)
            form_.alphabets.Trailing(position) = form_.alphabets.Leading(position) |=
                form_.alphabets.Trailing(position);
}

// False when no letter is left that the model could read.
bool CModel::CompleteAlphabets()
{
    CAlphabets& alphabets = form_.alphabets;
    // The first and last characters are the opening and closing ones, so "()" gives one to each
    // side.
    if (!form_.brackets.empty()) {
        alphabets.Leading().Add(form_.brackets.front());
        alphabets.Trailing().Add(form_.brackets.back());
    }
    const auto addToBodies = [&](const Vsk::CUnicodeSet& characters) {
        // An empty body means that the model reads nothing at that height. Adding characters to it
        // would open the height to raised or lowered signs.
        for (const ScriptPosition position : AllScriptPositions)
            if (!alphabets.Body(position).IsEmpty())
                alphabets.Body(position) |= characters;
    };
    addToBodies(form_.extraBodyCharacters);
    for (Vsk::CUnicodeSet* punctuation : { &alphabets.Leading(), &alphabets.Trailing() })
        if (alphabets.Body().Has(UnknownSymbol) && !punctuation->IsEmpty())
            punctuation->Add(UnknownSymbol);
    // Runs after the extra characters are in, so that they are filtered too, and also cleans the
    // inner characters, so that adding these next cannot bring a prohibited one back.
    RemoveProhibitedLetters();
    addToBodies(form_.innerCharacters);
    // Follows the inner characters because they may supply the hyphen it looks for. The script
    // bodies are cleaned last, since the additions above may have put unknown or line-break
    // symbols there.
    SettleLineBreakSymbols();
    RemoveMarksFromScripts();

    // A bullet that the model can read within a word or after it is not a list marker.
    listMarkers_ = BulletCharacters();
    for (const ScriptPosition position : AllScriptPositions) {
        listMarkers_ -= alphabets.Body(position);
        listMarkers_ -= alphabets.Trailing(position);
    }
    // One height with something besides special characters is enough; an empty body does not
    // count.
    return std::ranges::any_of(AllScriptPositions, [&](ScriptPosition position) {
        return !SpecialCharacters().Contains(alphabets.Body(position));
    });
}

void CModel::RemoveProhibitedLetters()
{
    const Vsk::CUnicodeSet& prohibited = analyzer_.TextLanguage().prohibitedLetters;
    for (Vsk::CUnicodeSet& alphabet : form_.alphabets)
        alphabet -= prohibited;
    form_.innerCharacters -= prohibited;
    // A carry is a hyphen at a line's end, so it goes when the hyphen is prohibited.
    if (prohibited.Has(u'-'))
        form_.alphabets.Body().Remove(CarrySymbol);
}

// Any token may end a line, but only a dictionary can vouch for one that goes on in the next.
void CModel::SettleLineBreakSymbols()
{
    form_.alphabets.Trailing().Add(NewLineSymbol);
    Vsk::CUnicodeSet& body = form_.alphabets.Body();
    // A word can continue after a line break where it can be hyphenated. Otherwise both symbols
    // leave the body, and AcceptsFragment then rejects a break before the last letter.
    if (dictionary_ && (body.Has(CarrySymbol) || body.Has(u'-'))) {
        body.Add(NewLineSymbol);
    } else {
        body.Remove(CarrySymbol);
        body.Remove(NewLineSymbol);
    }
}

// Some marks stand high or low by nature; that does not make them superscripts or subscripts.
void CModel::RemoveMarksFromScripts()
{
    Vsk::CUnicodeSet high = "\" ' ` ~ * dg TM"_symbols;
    Vsk::CUnicodeSet low = ", . _ \""_symbols;
    if (const CBaseLanguage* language = SingleLanguage()) {
        // A language that really writes such a mark raised or lowered keeps it.
        high -= language->superscriptLetters;
        low -= language->subscriptLetters;
    }
    form_.alphabets.Body(ScriptPosition::Superscript) -= high | "UNKNOWN CARRY NewLine"_symbols;
    form_.alphabets.Body(ScriptPosition::Subscript) -= low | "UNKNOWN CARRY NewLine"_symbols;
}

bool CModel::UsesDictionary() const
{
    if (!dictionary_)
        return false;
    // Part of a broken word is normally not looked up, except in a language limited to dictionary
    // words. The fragment is dereferenced here, so a model with a dictionary must be attached
    // first.
    return (SingleLanguage() && SingleLanguage()->dictionaryWordsOnly)
           || !fragment_->flags.Has(WordFlag::PartOfBrokenWord);
}

int CModel::GetConfidence(int /*letterCount*/, bool withoutDictionary) const
{
    return !withoutDictionary && UsesDictionary() ? 100 : 0;
}

// The fragment is borrowed until Detach, and AcceptsFragment and GenerateVariants rely on it.
// Readings left from an earlier fragment are discarded.
void CModel::Attach(CContextFragment& fragment)
{
    fragment_ = &fragment;
    variants_.clear();
}

void CModel::Detach()
{
    fragment_ = nullptr;
    variants_.clear();
}

bool CModel::AcceptsFragment(const CContextVariant& variant) const
{
    // A reading that needs a dictionary is refused if the lookup is disabled for it or unavailable
    // to this model.
    if ((requiresDictionary_ || variant.Has(ReadingFlag::NeedsDictionary))
        && (variant.Has(ReadingFlag::DictionaryDisabled) || !UsesDictionary()))
        return false;

    // The phases share one position that moves forward without backtracking. A phase takes as many
    // letters as its alphabets allow at their heights, possibly none, and letters left over at the
    // end mean rejection.
    auto letter = variant.letters.begin();
    for (const WordPhase phase : AllWordPhases)
        while (letter != variant.letters.end() && letter->Offers(form_.alphabets(phase, letter->Position())))
            ++letter;
    if (letter != variant.letters.end())
        return false;
    // The last letter is exempt, since any token may end a line. The walk above would let breaks
    // through among the trailing characters.
    if (!form_.alphabets.Body().Has(NewLineSymbol)
        && AnyOffers(variant.Letters(0, variant.LetterCount() - 1), NewLineSymbol))
        return false;
    // Asks merely that an inner character be possible somewhere; whether it stands in a useful
    // place is left to FinishVariants.
    return !form_.needsInnerCharacter || AnyOffers(variant.letters, form_.innerCharacters);
}

int CModel::GenerateVariants(CContextVariant variant)
{
    variant.model = this;
    if (requiresDictionary_)
        variant.flags.Set(ReadingFlag::NeedsDictionary);
    if (!UsesDictionary())
        variant.flags.Set(ReadingFlag::DictionaryDisabled);
    // A default that must be set before FinishVariants, where models of two languages retag the
    // letters of their parts.
    for (CLetter& letter : variant.letters)
        letter.language = languageId_;

    // A separate list keeps FinishVariants from processing the readings of earlier calls again.
    // They are counted before the splice, which empties the list.
    CVariantList readings;
    readings.push_back(std::move(variant));
    FinishVariants(readings);
    const int count = static_cast<int>(readings.size());
    variants_.splice(variants_.end(), readings);
    return count;
}

void CModel::ComputeLengthWeights()
{
    for (CContextVariant& variant : variants_) {
        VSK_ASSERT(variant.WordLength() > 0);
        // Finds the shortest piece between inner characters: web-сайт has pieces of 3 and 4, so
        // the count becomes at most 3. The loop includes wordEnd so that a separator at the very
        // end counts as leaving an empty piece, which gives 0.
        for (int start = variant.wordStart; start <= variant.wordEnd;) {
            const int end = FindOffering(variant, start, variant.wordEnd, form_.innerCharacters);
            variant.builtLetterCount = std::min(variant.builtLetterCount, end - start);
            start = end + 1;
        }
        const int length = variant.WordLength();
        // The weight depends on the length of the whole word, separators included, not on the
        // shortest piece.
        variant.lengthWeight = BlendLengthWeight(GetLengthWeight(length), length, variant.lengthWeightPercent);
    }
}

} // namespace Kestrel
