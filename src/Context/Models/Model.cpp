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
    isRightToLeft_ = languages_.front()->isRightToLeft;
    VSK_ASSERT(languages_.back()->isRightToLeft == isRightToLeft_);
}

CModel::~CModel() = default;

void CModel::FollowMainLanguage()
{
    followsMainLanguage_ = true;
    UpdateMainLanguage();
}

void CModel::UpdateMainLanguage()
{
    if (followsMainLanguage_)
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
    if (std::ranges::find(languages_, &language) != languages_.end())
        return true;
    return language.isNatural && std::ranges::none_of(languages_, &CBaseLanguage::isNatural);
}

void CModel::InitializePunctuation()
{
    VSK_ASSERT(!leadingPunctuation_ && !trailingPunctuation_);
    const CTextLanguages& text = analyzer_.TextLanguage();
    Vsk::CUnicodeSet& leading = alphabets_.Leading();
    Vsk::CUnicodeSet& trailing = alphabets_.Trailing();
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
    BuildPunctuationTables(languages_.empty());

    // Footnote marks.
    if (analyzer_.HasActiveNaturalLanguage()) {
        alphabets_.Leading(ScriptPosition::Superscript).Add(u'*');
        alphabets_.Trailing(ScriptPosition::Superscript).Add(u"0123456789-,");
    }
    if (analyzer_.HasActiveLanguageWithDirection(true))
        for (const ScriptPosition position : AllScriptPositions)
            alphabets_.Trailing(position) = alphabets_.Leading(position) |= alphabets_.Trailing(position);
}

void CModel::BuildPunctuationTables(bool ofAllLanguages)
{
    CPunctSet& leading = leadingPunctuation_.emplace();
    CPunctSet& trailing = trailingPunctuation_.emplace();
    const auto add = [&](const CBaseLanguage& language) {
        AddLeadingPunctuation(leading, language);
        AddTrailingPunctuation(trailing, language);
    };
    if (!ofAllLanguages) {
        for (const CBaseLanguage* language : languages_)
            add(*language);
        return;
    }
    std::ranges::for_each(analyzer_.TextLanguage().languages, add);
    if (analyzer_.HasActiveLanguageWithDirection(true)) {
        leading.AddAll(trailing);
        trailing.AddAll(leading);
    }
}

void CModel::UseNumberPunctuation()
{
    BuildPunctuationTables(true);
    leadingPunctuation_->AddAll(NumberLeadingPunctuation());
    trailingPunctuation_->AddAll(NumberTrailingPunctuation());
}

bool CModel::InitializeAlphabets()
{
    VSK_ASSERT(Languages::IsValidId(languageId_));
    requiresDictionary_ = SingleLanguage() && SingleLanguage()->dictionaryWordsOnly && !Is(ModelClass::RegExp);
    if (requiresDictionary_ && !dictionary_)
        return false;

    const auto addToBodies = [this](const Vsk::CUnicodeSet& characters) {
        for (const ScriptPosition position : AllScriptPositions)
            if (!alphabets_.Body(position).IsEmpty())
                alphabets_.Body(position) |= characters;
    };
    addToBodies(extraBodyCharacters_);
    for (Vsk::CUnicodeSet* punctuation : { &alphabets_.Leading(), &alphabets_.Trailing() })
        if (alphabets_.Body().Has(UnknownSymbol) && !punctuation->IsEmpty())
            punctuation->Add(UnknownSymbol);
    RemoveProhibitedLetters();
    addToBodies(innerCharacters_);
    SettleLineBreakSymbols();
    RemoveMarksFromScripts();

    listMarkers_ = BulletCharacters();
    for (const ScriptPosition position : AllScriptPositions) {
        listMarkers_ -= alphabets_.Body(position);
        listMarkers_ -= alphabets_.Trailing(position);
    }
    return std::ranges::any_of(AllScriptPositions, [this](ScriptPosition position) {
        return !SpecialCharacters().Contains(alphabets_.Body(position));
    });
}

void CModel::RemoveProhibitedLetters()
{
    const Vsk::CUnicodeSet& prohibited = analyzer_.TextLanguage().prohibitedLetters;
    for (Vsk::CUnicodeSet& alphabet : alphabets_)
        alphabet -= prohibited;
    innerCharacters_ -= prohibited;
    if (prohibited.Has(u'-'))
        alphabets_.Body().Remove(CarrySymbol);
}

// Any token may end a line, but only a dictionary can vouch for one that goes on in the next.
void CModel::SettleLineBreakSymbols()
{
    alphabets_.Trailing().Add(NewLineSymbol);
    Vsk::CUnicodeSet& body = alphabets_.Body();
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
        high -= language->superscriptLetters;
        low -= language->subscriptLetters;
    }
    alphabets_.Body(ScriptPosition::Superscript) -= high | "UNKNOWN CARRY NewLine"_symbols;
    alphabets_.Body(ScriptPosition::Subscript) -= low | "UNKNOWN CARRY NewLine"_symbols;
}

bool CModel::UsesDictionary() const
{
    if (!dictionary_)
        return false;
    return (SingleLanguage() && SingleLanguage()->dictionaryWordsOnly)
           || !fragment_->flags.Has(WordFlag::PartOfBrokenWord);
}

int CModel::GetConfidence(int /*letterCount*/, bool withoutDictionary) const
{
    return !withoutDictionary && UsesDictionary() ? 100 : 0;
}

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
    if ((requiresDictionary_ || variant.Has(ReadingFlag::NeedsDictionary))
        && (variant.Has(ReadingFlag::DictionaryDisabled) || !UsesDictionary()))
        return false;

    auto letter = variant.letters.begin();
    for (const WordPhase phase : AllWordPhases)
        while (letter != variant.letters.end() && letter->Offers(alphabets_(phase, letter->Position())))
            ++letter;
    if (letter != variant.letters.end())
        return false;
    if (!alphabets_.Body().Has(NewLineSymbol)
        && AnyOffers(variant.Letters(0, variant.LetterCount() - 1), NewLineSymbol))
        return false;
    return !needsInnerCharacter_ || AnyOffers(variant.letters, innerCharacters_);
}

int CModel::GenerateVariants(CContextVariant variant)
{
    variant.model = this;
    if (requiresDictionary_)
        variant.flags.Set(ReadingFlag::NeedsDictionary);
    if (!UsesDictionary())
        variant.flags.Set(ReadingFlag::DictionaryDisabled);
    for (CLetter& letter : variant.letters)
        letter.language = languageId_;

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
        for (int start = variant.wordStart; start <= variant.wordEnd;) {
            const int end = FindOffering(variant, start, variant.wordEnd, innerCharacters_);
            variant.builtLetterCount = std::min(variant.builtLetterCount, end - start);
            start = end + 1;
        }
        const int length = variant.WordLength();
        variant.lengthWeight = BlendLengthWeight(GetLengthWeight(length), length, variant.lengthWeightPercent);
    }
}

} // namespace Kestrel
