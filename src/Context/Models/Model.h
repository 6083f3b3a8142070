// A word model decides whether a reading is a token of its kind (a word, a number, an address...) and, if so, turns it
// into finished readings: punctuation split off, letters narrowed to what may stand there, dictionaries asked.
#pragma once

#include "Context/Models/Punctuation/PunctSet.h"
#include "Context/Variants/PhaseSets.h"
#include <Kestrel/Flags.h>
#include <Kestrel/UnicodeSet.h>

#include <memory>
#include <optional>
#include <vector>

namespace Kestrel {

struct CBaseLanguage;
class CDictionaryRequestProcessor;
class CTrigrammChecker;
class CWordGLDModel;

// A model belongs to its own class and to that of the model it refines: an English word is also a Word.
enum class ModelClass : std::uint32_t {
    Word = 1u << 0,
    EnglishWord = 1u << 1,
    RomanicWord = 1u << 2,
    ParWord = 1u << 3,
    CjkWord = 1u << 4,
    Abbreviations = 1u << 5,
    Number = 1u << 6,
    ArabicNumber = 1u << 7,
    PrefixPlusNumber = 1u << 8,
    NumberPlusSuffix = 1u << 9,
    PhoneNumber = 1u << 10,
    RomanNumber = 1u << 11,
    MRZ = 1u << 12,
    JournalIndex = 1u << 13,
    LegalRule = 1u << 14,
    FilePath = 1u << 15,
    URL = 1u << 16,
    RegExp = 1u << 17,
    Formula = 1u << 18,
    MixedWithDigits = 1u << 19,
    InnerDigits = 1u << 20,
    MixedWord = 1u << 21,
    DualLangWord = 1u << 22,
    LangDigitWord = 1u << 23,
    PunctString = 1u << 24,
    UnmodelWord = 1u << 25,
    MixedUnmodelWord = 1u << 26,
    Emergency = 1u << 27,
};

// The entry for a length; the last one serves all greater lengths too.
constexpr int ByLength(std::initializer_list<int> table, int length)
{
    return table.begin()[std::min(length, static_cast<int>(table.size()) - 1)];
}

// What it says for a reading that so many letters fit a model: for words, and for numbers and other strict formats.
constexpr int WordLengthWeight(int letterCount)
{
    return ByLength({ 0, 0, 0, 3, 6, 11, 14, 17 }, letterCount);
}

constexpr int NumberLengthWeight(int letterCount)
{
    return ByLength({ 0, 2, 5, 7, 9, 13, 16, 19 }, letterCount);
}

// The punctuation that is known to stand around the tokens of a model.
struct CKnownPunctuation {
    CPunctSet leading;
    CPunctSet trailing;
};

// What the tokens of a model are made of. The model gives what is its own, and CModel::InitializeAlphabets adds what
// follows from the languages of the text.
struct CTokenForm {
    enum class Dictionary { None, Words, WordsAndNumbers, MixedWords };

    CAlphabets alphabets = {};
    // Characters that dictionaries and trigrams pass over.
    Vsk::CUnicodeSet extraBodyCharacters = {};
    // Characters allowed only between the letters of the word proper.
    Vsk::CUnicodeSet innerCharacters = {};
    bool needsInnerCharacter = false;
    bool keepsInnerCharactersAtEdges = false;
    bool allowsAdjacentInnerCharacters = false;

    // Around the tokens stands what the languages of the model, or of the text if it has none, put around their words.
    bool takesLanguagePunctuation = false;
    // An opening and a closing mark that may stand there in any language.
    std::u16string_view brackets = {};
    // Takes the place of the strings known from the languages. Without either, any punctuation is taken for good.
    std::optional<CKnownPunctuation> punctuation = {};

    Dictionary dictionary = Dictionary::None;
    // Whether a reading is evidence for the language of the model.
    bool speaksForLanguage = false;
    // The language is only a label: the tokens are written the same way in all languages.
    bool isFixedToMainLanguage = false;
    // The language of the readings: the first of the model, unless another is given here or it follows the text's.
    LanguageId language = 0;
    bool followsMainLanguage = false;
    // The alphabets stand as they are given, whatever the languages prohibit.
    bool acceptsAnything = false;
};

class CModel {
public:
    virtual ~CModel();
    CModel(const CModel&) = delete;
    CModel& operator=(const CModel&) = delete;

    bool Is(ModelClass modelClass) const { return classes_.Has(modelClass); }
    bool IsAny(Vsk::CFlags<ModelClass> classes) const { return classes_.HasAny(classes); }
    CContextAnalyzer& Analyzer() const { return analyzer_; }
    // Models are numbered in the order in which their analyzer made them.
    int SerialNumber() const { return serialNumber_; }
    bool IsRightToLeft() const { return isRightToLeft_; }

    const std::vector<const CBaseLanguage*>& Languages() const { return languages_; }
    // Null unless the model has exactly one language.
    const CBaseLanguage* SingleLanguage() const { return languages_.size() == 1 ? languages_.front() : nullptr; }
    LanguageId GetLanguageId() const { return languageId_; }
    // Whether a reading of this model is evidence for its language: such readings steer the language of the line, and
    // are favoured when they agree with it.
    bool SpeaksForLanguage() const { return form_.speaksForLanguage && languages_.size() == 1; }
    bool ReadsThaiWords() const;
    bool IsFixedToMainLanguage() const { return form_.isFixedToMainLanguage; }
    // Called on activation, since the main language changes with the active languages.
    void UpdateMainLanguage();

    const CAlphabets& Alphabets() const { return form_.alphabets; }
    const Vsk::CUnicodeSet& Alphabet(WordPhase phase, ScriptPosition position) const
    {
        return form_.alphabets(phase, position);
    }
    const Vsk::CUnicodeSet& ExtraBodyCharacters() const { return form_.extraBodyCharacters; }

    // Both may be null.
    CDictionaryRequestProcessor* DictionaryRequestProcessor() const { return dictionary_.get(); }
    const CTrigrammChecker* TrigrammChecker() const { return trigrams_; }
    // Whether a dictionary may confirm readings of the attached fragment.
    bool UsesDictionary() const;

    // False when the model has nothing to read in these languages and should be dropped.
    bool InitializeAlphabets();
    // The guides with which the word-graph search finds the words of this model in text without spaces.
    const std::vector<std::unique_ptr<CWordGLDModel>>& GetWordGLDModels() const { return guides_; }

    // For each fragment: Attach, GenerateVariants for every reading that AcceptsFragment, CollectVariants, Detach.
    void Attach(CContextFragment& fragment);
    void Detach();
    CContextFragment* AttachedFragment() const { return fragment_; }
    virtual bool AcceptsFragment(const CContextVariant& variant) const;
    // Returns how many readings the model keeps of this one.
    virtual int GenerateVariants(CContextVariant variant);
    // Checks the readings kept since the last call and appends the survivors.
    virtual void CollectVariants(CVariantList& result);

    virtual int GetLengthWeight(int letterCount) const = 0;
    // The greatest lengthWeightPercent that a reading of this length can get.
    virtual int GetConfidence(int letterCount, bool withoutDictionary) const;
    // Whether the tokens have a strict form, as numbers and addresses do.
    virtual bool IsFormatModel() const { return false; }
    // Whether the model reads a natural language.
    virtual bool HasIdentifierLanguage() const;
    // Narrows ambiguous letters by the spelling habits of the language. Neither adds nor removes readings.
    virtual void ProcessDictionaryCandidates(CVariantList& /*variants*/) const {}
    // Counts the unknown trigrams of a reading, if the model has trigrams. With `resolve`, they may narrow its letters.
    void CheckTrigrams(CContextVariant& variant, bool resolve) const;

protected:
    CModel(CContextAnalyzer& analyzer, Vsk::CFlags<ModelClass> classes,
           std::vector<const CBaseLanguage*> languages = {}, const CTrigrammChecker* trigrams = nullptr);

    // Splits off the punctuation and narrows the letters; may split a reading in two, or delete it.
    virtual void FinishVariants(CVariantList& variants) const;
    virtual void MarkSuspiciousVariants(CVariantList& variants) const;
    // Whether a mark that may be punctuation or a part of the word is tried both ways.
    virtual bool AllowsSplitCopies(const CContextVariant& variant) const;

    // Nothing when the model has nothing to read in these languages.
    virtual std::optional<CTokenForm> Describe() = 0;
    // Called once the alphabets are complete, for what the model derives from them.
    virtual void OnInitialized() {}
    // The punctuation of all the languages of the text, followed by that of numbers.
    CKnownPunctuation GetNumberPunctuation() const;
    bool HasLatinLanguage() const;
    void AddGuide(std::unique_ptr<CWordGLDModel> guide);

    const Vsk::CUnicodeSet& InnerCharacters() const { return form_.innerCharacters; }
    // A full stop inside a word that touches a neighbour is more likely a piece of it.
    void MarkSuspiciousPeriods(CVariantList& variants) const;
    void ComputeLengthWeights();

    CVariantList variants_;

private:
    bool IsRelevantLanguage(const CBaseLanguage& language) const;
    void AddLanguagePunctuation();
    bool CompleteAlphabets();
    CKnownPunctuation CollectPunctuation(bool ofAllLanguages) const;
    std::unique_ptr<CDictionaryRequestProcessor> CreateDictionaryRequestProcessor() const;
    void RemoveProhibitedLetters();
    void SettleLineBreakSymbols();
    void RemoveMarksFromScripts();

    void SplitLeading(CVariantList& variants) const;
    void SplitTrailing(CVariantList& variants) const;
    bool MayStandIn(WordPhase phase, const CLetter& letter) const;
    bool MayJoinWord(const CContextVariant& variant, int index, WordPhase phase) const;
    CContextVariant& AddSplitCopy(CVariantList& variants, CVariantList::iterator original) const;
    bool NarrowLetters(CContextVariant& variant) const;
    bool CheckLineBreaks(CContextVariant& variant) const;
    bool HasAdjacentInnerCharacters(const CContextVariant& variant) const;

    void AddSmallCapsReadings();
    void CheckInDictionary();
    bool IsDictionaryCandidate(const CContextVariant& variant) const;
    void Spell(CVariantList& variants, bool search);
    void PrepareForWordCheck(CVariantList& variants) const;
    CVariantList ExpandSmallL(const CContextVariant& variant) const;
    void CheckTrigramsOfAll();
    std::optional<CContextVariant> CreateTrigramCandidate(CContextVariant& variant, bool resolve) const;
    bool TestSecondReadingByTrigrams(CContextVariant& reading, bool resolve) const;
    void CheckPunctuation(CContextVariant& variant) const;
    void AddOldStyleDigitReadings();

    CContextAnalyzer& analyzer_;
    Vsk::CFlags<ModelClass> classes_;
    int serialNumber_ = 0;
    bool isRightToLeft_ = false;
    LanguageId languageId_ = 0;
    std::vector<const CBaseLanguage*> languages_;
    const CTrigrammChecker* trigrams_ = nullptr;
    CTokenForm form_;
    std::vector<std::unique_ptr<CWordGLDModel>> guides_;
    std::unique_ptr<CDictionaryRequestProcessor> dictionary_;
    // Readings are worth keeping only when a dictionary confirms them.
    bool requiresDictionary_ = false;
    // The bullets that can only mark a list item.
    Vsk::CUnicodeSet listMarkers_;
    CContextFragment* fragment_ = nullptr;
};

} // namespace Kestrel
