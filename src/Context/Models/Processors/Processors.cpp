/*
 * Builds the language processors: each factory function makes one, fills it with word models
 * through AddModels and returns it uninitialized. Numbers, mixed words and identifiers make do
 * with the base class and a choice of models, while words, regular expressions and the last resort
 * have subclasses here. The first two of these subclasses build a machine in Initialize from the
 * alphabets that the base has just gathered, and supply its start state to the search. The
 * emergency subclass instead replaces those alphabets and later fills the gaps in its translation
 * table. Initialize must therefore come before BuildGraphemeSets, which reads what it leaves
 * behind.
 */
#include "Context/Models/Processors/Processors.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Models/Formats/FilePathModel.h"
#include "Context/Models/Formats/JournalIndexModel.h"
#include "Context/Models/Formats/LegalRuleModel.h"
#include "Context/Models/Formats/MRZModel.h"
#include "Context/Models/Formats/RegExpModel.h"
#include "Context/Models/Formats/URLModel.h"
#include "Context/Models/Generation/WordVariantGenerator.h"
#include "Context/Models/Mixed/MixedWithDigitsModel.h"
#include "Context/Models/Mixed/MixedWordModels.h"
#include "Context/Models/Mixed/UnmodelWords.h"
#include "Context/Models/Numbers/AffixedNumberModels.h"
#include "Context/Models/Numbers/NumberModel.h"
#include "Context/Models/Numbers/PhoneNumberModel.h"
#include "Context/Models/Numbers/RomanNumberModel.h"
#include "Context/Models/Punctuation/PunctStringModel.h"
#include "Context/Models/Words/AbbreviationsModel.h"
#include "Context/Models/Words/CjkWordModel.h"
#include "Context/Models/Words/ParWordModel.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> MRZModelEnabled("Kestrel\\Models", "MRZModelEnabled", false);

// Adds one model of each of the classes, all made with the same arguments.
template <class... Models, class... Arguments>
void AddModels(CLanguageProcessor& processor, Arguments&... arguments)
{
    // The arguments are passed on as lvalues and never moved, because each class in the list needs
    // them again. The fold over the comma operator runs from left to right, so the models are
    // added in the order in which the classes are written, and the first of them is what
    // FirstModel returns.
    const auto add = [&]<class Model>() { processor.AddModel(std::make_unique<Model>(arguments...)); };
    (add.template operator()<Models>(), ...);
}

// Accepts the words of another machine with any punctuation of the alphabets around them.
class CPunctuatedMachine {
public:
    // The chain is built from its end: the trailing state has nothing after it, the words lead
    // into it, and the leading state leads into the words. Members are initialized in the order of
    // their declaration, so start_ must stay declared after the three machines it is made from.
    CPunctuatedMachine(const CAlphabets& alphabets, Machines::MachinePtr words)
        : leading_(Machines::CreateCharacterSetMachine(alphabets.OfPhase(WordPhase::Leading))),
          words_(std::move(words)),
          trailing_(Machines::CreateCharacterSetMachine(alphabets.OfPhase(WordPhase::Trailing))),
          start_(leading_->CreateInitialState(words_->CreateInitialState(trailing_->CreateInitialState(nullptr))))
    {
    }

    const Machines::CStateSet& Start() const { return start_; }

private:
    Machines::MachinePtr leading_;
    Machines::MachinePtr words_;
    Machines::MachinePtr trailing_;
    Machines::CStateSet start_;
};

class CWordProcessor : public CLanguageProcessor {
public:
    CWordProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language, ProcessorStage stage)
        : CLanguageProcessor(analyzer, ProcessorKind::Word, stage, &language)
    {
        // The checker must be fetched before the models are added, since each of them receives the
        // pointer in its constructor.
        trigrams_ = TrigrammManager::GetCheckerForLanguage(language);
        isMachineGuided_ = language.dictionaryWordsOnly;
        // The first matching family decides the model class. A language that is not natural gets
        // the plain CWordModel whatever its id, because each special case asks for isNatural
        // first.
        if (language.isNatural && EnglishLanguages().Has(language.id))
            AddModels<CEnglishWordModel>(*this, analyzer, language, trigrams_);
        else if (language.isNatural && ElisionLanguages().Has(language.id))
            AddModels<CRomanicWordModel>(*this, analyzer, language, trigrams_);
        else if (language.isNatural && IsCjkLanguage(language.id, language.letters))
            AddModels<CCjkWordModel>(*this, analyzer, language, trigrams_);
        else
            AddModels<CWordModel>(*this, analyzer, language, trigrams_);
    }

    // The base runs first because it fills alphabets_, from which the punctuation around the words
    // is taken, and because FirstModel needs at least one model left. Having no machine is no
    // failure: the processor then works without one.
    bool Initialize() override
    {
        if (!CLanguageProcessor::Initialize())
            return false;
        const CDictionaryRequestProcessor* dictionaries = FirstModel().DictionaryRequestProcessor();
        // Draft print, which uses the machine unasked, is not read from right to left.
        if (IsRightToLeft() && !isMachineGuided_)
            return true;
        // Either a model without dictionaries or dictionaries that yield no machine leave machine_
        // empty, and CreateInitialMachineState then returns an empty set.
        if (const Machines::MachinePtr words = dictionaries ? dictionaries->CreateMachine() : nullptr)
            machine_.emplace(alphabets_, words);
        return true;
    }

private:
    Machines::CStateSet CreateInitialMachineState() const override
    {
        return machine_ ? machine_->Start() : Machines::CStateSet();
    }

    std::optional<CPunctuatedMachine> machine_;
};

class CRegExpProcessor : public CLanguageProcessor {
public:
    // One model is added in either case, and Pattern later reads the expression back from it.
    CRegExpProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language, const std::u16string& pattern)
        : CLanguageProcessor(analyzer, ProcessorKind::RegExp, ProcessorStage::Main, &language)
    {
        if (language.isFormula)
            AddModels<CFormulaModel>(*this, analyzer, language, pattern);
        else
            AddModels<CRegExpModel>(*this, analyzer, language, pattern);
    }

    bool Initialize() override
    {
        if (!CLanguageProcessor::Initialize())
            return false;
        // Built unconditionally, unlike the machine of CWordProcessor. SearchVariants dereferences
        // machine_ without a check and so relies on Initialize having returned true.
        machine_.emplace(alphabets_, Pattern());
        return true;
    }

private:
    // Up to 40 readings from up to 40 paths, in the order of the fields of CPassBudget.
    static constexpr CPassBudget Budget{ 40, 40 };

    // The cast is unchecked, so whatever model the constructor adds first has to be a CRegExpModel
    // or derive from it.
    const Machines::MachinePtr& Pattern() const { return static_cast<const CRegExpModel&>(FirstModel()).Pattern(); }

    // Replaces the base search with a single pass guided by the machine. The second argument of
    // CreateGenerator is prunesByMachine, so paths are pruned by the machine only when the pattern
    // is deterministic. The readings of the models are collected after the pass.
    void SearchVariants() override
    {
        CWordVariantGenerator generator = CreateGenerator(machine_->Start(), Pattern()->IsDeterministic());
        RunPass(generator, GeneratorMode::Machine, Budget);
        CollectModelVariants();
    }

    std::optional<CPunctuatedMachine> machine_;
};

class CEmergencyProcessor : public CLanguageProcessor {
public:
    explicit CEmergencyProcessor(CContextAnalyzer& analyzer)
        : CLanguageProcessor(analyzer, ProcessorKind::Emergency, ProcessorStage::Emergency)
    {
        AddModels<CEmergencyModel>(*this, analyzer);
    }

    // The base result is ignored, so this processor always reports success. Its alphabets are
    // overwritten after the base call, since the base would otherwise merge the models' own
    // alphabets into them. Every phase and position ends up with the same set: all characters of
    // the analyzer except the carry symbol.
    bool Initialize() override
    {
        CLanguageProcessor::Initialize();
        allCharacters_ = Analyzer().Alphabets().allCharacters;
        allCharacters_.Remove(Unicode::CarrySymbol);
        std::ranges::fill(alphabets_, allCharacters_);
        return true;
    }

    // Every grapheme that a recognizer may give gets a reading in every text style, if only as an unread letter.
    void BuildGraphemeSets() override
    {
        // The grapheme alphabets are set directly to all graphemes instead of being collected from
        // the table, so even a grapheme without any accepted translation is allowed everywhere.
        const CGridSet& graphemes = Analyzer().Alphabets().allGraphemes;
        std::ranges::fill(graphemeAlphabets_, graphemes);
        BuildTranslationTable();
        for (const GridId grapheme : graphemes) {
            // Starts with every style and loses those that some translation covers. With styles
            // 0b111 and translations for 0b001 and 0b100, 0b010 is left and gets the unread
            // reading below.
            std::uint16_t missingStyles = AllTextStyles;
            for (const CTranslation& translation : translations_->GetTranslations(grapheme))
                missingStyles &= ~translation.textStyles;
            if (missingStyles == 0)
                continue;
            // One unknown symbol for each character of the grapheme's text, but at least one: a
            // length of 3 gives three symbols, and a length of 0 still gives one rather than an
            // empty reading.
            const std::u16string unread(std::max(translations_->GetTextLength(grapheme), 1), Unicode::UnknownSymbol);
            // Added after the loop over this grapheme's translations has ended, so the list is not
            // changed while it is being read. Only the missing styles are given, which keeps the
            // unread letter from competing where a real translation exists.
            translations_->AddTranslation(grapheme, { unread, TranslationFlag::NormalCase, missingStyles });
        }
    }

private:
    // Called through the filter of BuildTranslationTable. A style that only weak translations
    // cover, or only ones not in normal case, thus counts as missing in BuildGraphemeSets.
    bool AcceptsTranslation(const CTranslation& translation) const override
    {
        return CLanguageProcessor::AcceptsTranslation(translation) && !translation.flags.Has(TranslationFlag::Weak)
               && translation.flags.Has(TranslationFlag::NormalCase);
    }
};

} // namespace

std::unique_ptr<CLanguageProcessor> CreateNumberProcessor(CContextAnalyzer& analyzer)
{
    auto processor = std::make_unique<CLanguageProcessor>(analyzer, ProcessorKind::Number, ProcessorStage::Main);
    AddModels<CNumberModel, CPunctStringModel>(*processor, analyzer);
    const std::vector<CBaseLanguage>& languages = analyzer.TextLanguage().languages;
    // Only the first Arabic language gets a model, even if the text has several. The processor
    // itself has no language, so AddModel asserts that this model too is not right to left.
    const auto arabic = std::ranges::find_if(
        languages, [](const CBaseLanguage& language) { return ArabicLanguages().Has(language.id); });
    if (arabic != languages.end())
        AddModels<CArabicNumberModel>(*processor, analyzer, *arabic);
    return processor;
}

std::unique_ptr<CLanguageProcessor> CreateMixedWordsProcessor(CContextAnalyzer& analyzer)
{
    auto processor =
        std::make_unique<CLanguageProcessor>(analyzer, ProcessorKind::MixedWords, ProcessorStage::MixedWords);
    if (analyzer.HasActiveNaturalLanguage()) {
        AddModels<CMixedUnmodelWord, CURLModel, CFilePathModel, CJournalIndexModel>(*processor, analyzer);
        // The setting matters only when a natural language is active, as the check stands inside
        // that branch.
        if (MRZModelEnabled.Get())
            AddModels<CMRZModel>(*processor, analyzer);
    }
    // The processor has no language and so counts as left to right, which is why right-to-left
    // languages are kept out of its models.
    const auto takesPart = [](const CBaseLanguage& language) { return language.isNatural && !language.isRightToLeft; };
    const std::vector<CBaseLanguage>& languages = analyzer.TextLanguage().languages;
    for (auto language = languages.begin(); language != languages.end(); ++language) {
        if (!takesPart(*language))
            continue;
        AddModels<CLangDigitWordModel, CAbbreviationsModel, CNumberPlusSuffixModel, CPrefixPlusNumberModel,
                  CPhoneNumberModel, CInnerDigitsModel, CLegalRuleModel, CRomanNumberModel>(*processor, analyzer,
                                                                                            *language);
        // Starting after the current language gives each pair once and never pairs a language with
        // itself. For A, B and C, where A and B share a writing system, the pairs are A with C and
        // B with C.
        for (auto other = std::next(language); other != languages.end(); ++other)
            if (takesPart(*other) && other->writingSystem != language->writingSystem)
                AddModels<CDualLangWordModel, CMixedWithDigitsModel>(*processor, analyzer, *language, *other);
    }
    return processor;
}

std::unique_ptr<CLanguageProcessor> CreateWordProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language,
                                                        ProcessorStage stage)
{
    return std::make_unique<CWordProcessor>(analyzer, language, stage);
}

// Only the pattern of the description is used; the language decides between a formula and an
// ordinary expression.
std::unique_ptr<CLanguageProcessor> CreateRegExpProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language,
                                                          const CDictionaryDescription& description)
{
    return std::make_unique<CRegExpProcessor>(analyzer, language, description.pattern);
}

std::unique_ptr<CLanguageProcessor> CreateIdentifierProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language)
{
    auto processor = std::make_unique<CLanguageProcessor>(analyzer, ProcessorKind::Identifier,
                                                          ProcessorStage::Identifiers, &language);
    AddModels<CUnmodelWord>(*processor, analyzer, language);
    // For a right-to-left language CUnmodelWord remains the only model.
    if (!language.isRightToLeft)
        AddModels<CParWordModel>(*processor, analyzer, language);
    return processor;
}

std::unique_ptr<CLanguageProcessor> CreateEmergencyProcessor(CContextAnalyzer& analyzer)
{
    return std::make_unique<CEmergencyProcessor>(analyzer);
}

} // namespace Kestrel
