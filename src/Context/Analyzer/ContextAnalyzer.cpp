/*
 * Owns the processors that read words in the languages of a text and keeps track of which of them
 * are in use. Construction makes all processors, gathers their alphabets and builds the grapheme
 * sets from them. After that, SetActiveLanguages picks processors for a choice of languages or for
 * language detection, and SetRecognitionOptions turns the recognizer's parameters into options.
 * Both end by refreshing forCells_, a copy of the answers that depend on them. A change of the
 * user's graphemes rebuilds the grapheme sets but leaves the choice of processors alone.
 */
#include "Context/Analyzer/ContextAnalyzer.h"

#include "Context/Dictionaries/ProhibitedWords.h"
#include "Context/Models/Processors/Processors.h"
#include "Lines/LineLayer.h"
#include "Platform/Morphology/Engine.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {

namespace {

// An empty set gives the user's default language at once, so the last line always has a first
// element to take.
LanguageId ChooseMainLanguage(const CLanguageIdSet& languages)
{
    for (const LanguageId preferred : { Languages::GetUserDefaultLanguage(), Languages::GetSystemDefaultLanguage() })
        if (languages.IsEmpty() || languages.Has(preferred))
            return preferred;
    return *languages.begin();
}

// One language with the letters and the dictionaries of all that run in one direction.
std::optional<CRecognitionLanguage> PoolLanguages(const CTextLanguage& text, bool isRightToLeft)
{
    // Expand in VariantResolution.cpp adds no case forms to readings in the language of this id.
    CRecognitionLanguage pool{ .name = u"Kestrel.ContextAnalyzer.DetectionLanguage.",
                               .id = "User"_language,
                               .isNatural = false,
                               .isRightToLeft = isRightToLeft };
    pool.name += isRightToLeft ? u"RTL" : u"LTR";
    for (const CRecognitionLanguage& language : text.languages) {
        if (language.isRightToLeft != isRightToLeft)
            continue;
        pool.letters += language.letters;
        pool.leadingPunctuation += language.leadingPunctuation;
        pool.trailingPunctuation += language.trailingPunctuation;
        pool.subscriptLetters += language.subscriptLetters;
        pool.superscriptLetters += language.superscriptLetters;
        pool.dictionaries.insert(pool.dictionaries.end(), language.dictionaries.begin(), language.dictionaries.end());
    }
    // A direction without letters gets no pool, as when all the languages run the other way.
    return pool.letters.empty() ? std::nullopt : std::optional(std::move(pool));
}

ContextOptions OptionsFor(const CRecognizerParams& params, BlockKind blockKind)
{
    using enum ContextOption;
    const CParamsFlags flags = params.flags;
    const CProcessingFlags processing = params.processingFlags;
    // Rules only add options, so their order does not matter and several may imply the same one.
    // Balanced mode and the NoTrigrams processing flag, with nothing else set, give ShortSearch,
    // NoItalicDetection and NoTrigrams.
    const std::pair<bool, ContextOptions> rules[] = {
        { flags.Has(ParamsFlag::BalancedMode), { ShortSearch, NoItalicDetection } },
        { params.IsFast(),
          { SingleReading, NoMachineGuidance, NoSubscripts, NoSuperscripts, NoLetterShapeStatistics, ShortSearch } },
        { flags.Has(ParamsFlag::FastestMode), { BestPathOnly, NoHeightStatistics, NoMixedWordDictionary, NoTrigrams } },
        { flags.Has(ParamsFlag::UserPatternsOnly), NoCorrections },
        { flags.Has(ParamsFlag::NoSubscript), NoSubscripts },
        { flags.Has(ParamsFlag::NoSuperscript), NoSuperscripts },
        { blockKind == BlockKind::Verbatim, NoWordBreaks },
        { params.textStyle == TextStyle::Gothic, NoLetterShapeStatistics },
        { processing.Has(ProcessingFlag::SingleReading), SingleReading },
        { processing.Has(ProcessingFlag::NoMachineGuidance), NoMachineGuidance },
        { processing.Has(ProcessingFlag::NoLetterShapeStatistics), NoLetterShapeStatistics },
        { processing.Has(ProcessingFlag::ShortSearch), ShortSearch },
        { processing.Has(ProcessingFlag::NoMixedWordDictionary), NoMixedWordDictionary },
        { processing.Has(ProcessingFlag::NoTrigrams), NoTrigrams },
        { processing.Has(ProcessingFlag::NoHeightStatistics), NoHeightStatistics },
        { processing.Has(ProcessingFlag::BestPathOnly), BestPathOnly },
        { processing.Has(ProcessingFlag::NoItalicDetection), NoItalicDetection },
    };
    ContextOptions options;
    for (const auto& [holds, implied] : rules)
        if (holds)
            options |= implied;
    return options;
}

// Cuts from the text, phase by phase, the longest start that lies within one script position. If
// three phases in turn allow brackets, letters and brackets, "(ab)" shrinks to "ab)", then ")",
// then nothing. A phase may take nothing, but what it takes is not given back to a later one.
bool CanSpell(const CAlphabets& alphabets, std::u16string_view text)
{
    for (const WordPhase phase : AllWordPhases) {
        auto farthest = text.begin();
        for (const ScriptPosition position : AllScriptPositions) {
            const auto isAllowed = [&](char16_t c) { return alphabets(phase, position).Has(c); };
            farthest = std::max(farthest, std::ranges::find_if_not(text, isAllowed));
        }
        text.remove_prefix(farthest - text.begin());
    }
    return text.empty();
}

} // namespace

// The steps build on each other: CreateProcessors makes a processor for each detection language,
// the grapheme sets are built from the processors, and UseAllLanguages activates processors and
// copies the full grapheme set.
CContextAnalyzer::CContextAnalyzer(const CTextLanguage& textLanguage, bool withDetectionLanguages)
    : textLanguage_(textLanguage),
      isRightToLeft_(textLanguage.isRightToLeft),
      cacheDictionary_(Morphology::CreateCacheDictionary())
{
    for (const CBaseLanguage& language : textLanguage_.languages)
        allLanguages_.Add(language.id);
    activeLanguages_ = allLanguages_;
    mainLanguage_ = ChooseMainLanguage(allLanguages_);
    if (withDetectionLanguages)
        BuildDetectionLanguages(textLanguage);

    CreateProcessors();
    RebuildGraphemeSets();
    prohibitedWords_ = std::make_unique<CProhibitedWords>(textLanguage_);
    UseAllLanguages();
}

// Defined here because unique_ptr can delete only types that are complete at this point.
CContextAnalyzer::~CContextAnalyzer() = default;

void CContextAnalyzer::UseAllLanguages()
{
    SetActiveLanguages(allLanguages_, false);
    // The direction that SetActiveLanguages derived gives way to the one the host declared, so
    // forCells_ has to be refreshed again. The two differ, for example, in a text declared left to
    // right whose languages all run right to left.
    isRightToLeft_ = textLanguage_.isRightToLeft;
    UpdateForCells();
}

// The mode and the languages are set first, since Activate and the HasActiveLanguage tests read
// them. The graphemes and forCells_ come last, since they depend on the processors just chosen.
void CContextAnalyzer::SetActiveLanguages(const CLanguageIdSet& languages, bool isDetectionMode)
{
    isDetectionMode_ = isDetectionMode;
    activeLanguages_ = languages;
    mainLanguage_ = ChooseMainLanguage(languages);

    activeProcessors_.clear();
    for (const auto& processor : processors_)
        if (Activate(*processor))
            activeProcessors_.push_back(processor.get());
    VSK_ASSERT(!activeProcessors_.empty());
    // Some processors serve every language and always run left to right, so only those of one language have a say.
    const bool hasRightToLeft = HasActiveLanguageWithDirection(true);
    // When languages of both directions are active, the text's own direction decides; when only
    // one direction is, that one wins whatever the text says.
    isRightToLeft_ = hasRightToLeft && (textLanguage_.isRightToLeft || !HasActiveLanguageWithDirection(false));
    CollectDictionaryLanguages();
    UpdateActiveGraphemes();
    UpdateForCells();
}

void CContextAnalyzer::SetRecognitionOptions(const CRecognizerParams& params, BlockKind blockKind)
{
    options_ = OptionsFor(params, blockKind);
    textStyle_ = static_cast<int>(params.textStyle);
    UpdateForCells();
}

bool CContextAnalyzer::IsLanguageActive(LanguageId id) const
{
    // Asking for a primary language finds its active variants, but asking for a variant does not
    // find an active primary language.
    return std::ranges::any_of(
        activeLanguages_,
        [id](LanguageId active) { return active == id || Languages::GetPrimaryLanguage(active) == id; });
}

template <class Predicate>
bool CContextAnalyzer::HasActiveLanguage(Predicate predicate) const
{
    return std::ranges::any_of(
        textLanguage_.languages,
        [&](const CBaseLanguage& language) {
            // In detection mode every language of the text counts, whatever the active set holds.
            return predicate(language) && (isDetectionMode_ || activeLanguages_.Has(language.id));
        });
}

bool CContextAnalyzer::HasActiveLanguageWithDirection(bool isRightToLeft) const
{
    return HasActiveLanguage([=](const CBaseLanguage& language) { return language.isRightToLeft == isRightToLeft; });
}

bool CContextAnalyzer::HasActiveNaturalLanguage() const
{
    return HasActiveLanguage([](const CBaseLanguage& language) { return language.isNatural; });
}

bool CContextAnalyzer::HasActiveLanguageOf(WritingSystem writingSystem) const
{
    return HasActiveLanguage([=](const CBaseLanguage& language) { return language.writingSystem == writingSystem; });
}

bool CContextAnalyzer::HasLookAlikeAlphabets() const
{
    return HasActiveLanguageOf(WritingSystem::Latin) && HasActiveLanguageOf(WritingSystem::Cyrillic);
}

bool CContextAnalyzer::HasActiveModelOfClass(ModelClass modelClass) const
{
    return std::ranges::any_of(
        activeProcessors_,
        [=](const CLanguageProcessor* processor) {
            return std::ranges::any_of(
                processor->ActiveModels(), [=](const CModel* model) { return model->Is(modelClass); });
        });
}

bool CContextAnalyzer::IsMachineGuidanceEnabled() const
{
    return !HasOption(ContextOption::NoMachineGuidance)
           && std::ranges::any_of(activeProcessors_, &CLanguageProcessor::IsMachineGuided);
}

bool CContextAnalyzer::IsDictionaryEnabled() const
{
    return !HasOption(ContextOption::NoDictionaries)
           && std::ranges::any_of(activeProcessors_, &CLanguageProcessor::NeedsDictionary);
}

void CContextAnalyzer::FindLanguagesForText(std::u16string_view text,
                                            std::vector<const CBaseLanguage*>& languages) const
{
    for (const CLanguageProcessor* processor : activeProcessors_) {
        const CBaseLanguage* language = processor->Language();
        // Several processors may share a language, so it is looked up before it is added. The list
        // is not cleared, and what the caller put there stays.
        if (language != nullptr && std::ranges::count(languages, language) == 0
            && CanSpell(processor->Alphabets(), text))
            languages.push_back(language);
    }
}

bool CContextAnalyzer::IsSlantAcceptable(Vsk::rational candidate, Vsk::rational measured) const
{
    constexpr Vsk::rational Tolerance(1, 5);
    constexpr Vsk::rational Steepest(2, 5);
    if (candidate < 0 || candidate > Steepest)
        return false;
    // A measured 7/10 is clamped to 2/5, so the candidate 2/5 passes although it is 3/10 away;
    // other candidates must lie within 1/5 of the measured slant. The last test widens this for
    // Latin: a measured -1/10 also admits 1/5, again 3/10 away.
    if (abs(candidate - std::clamp<Vsk::rational>(measured, 0, Steepest)) == 0
        || abs(candidate - measured) <= Tolerance)
        return true;
    // The diagonals of Latin letters can make mild italics measure as upright or leaning back.
    return HasActiveLanguageOf(WritingSystem::Latin) && -Tolerance <= measured && measured <= 0
           && candidate <= Tolerance;
}

const CTranslationTable& CContextAnalyzer::TextLayerTranslationTable()
{
    if (!RelayOnXText.Get())
        return TranslationTable();
    // Built at the first request and dropped by RebuildGraphemeSets. It covers allLanguages_, so a
    // change of the active languages does not make it stale.
    if (!textLayerTranslations_)
        textLayerTranslations_ = alphabets_.CreateRelaxedTranslations(allLanguages_);
    return *textLayerTranslations_;
}

// These answers hang on the options, the active processors and the direction, so whoever changes
// one of those must call this afterwards.
void CContextAnalyzer::UpdateForCells()
{
    forCells_.isRightToLeft = IsRightToLeft();
    forCells_.readsSubscripts = ReadsSubscripts();
    forCells_.readsSuperscripts = ReadsSuperscripts();
    forCells_.usesOnlyUserPatterns = HasOption(ContextOption::NoCorrections);
    forCells_.hasDictionaries = IsDictionaryEnabled();
    forCells_.hasMachineGuidance = IsMachineGuidanceEnabled();
}

// The active set is drawn from alphabets_, so the rebuild has to go first.
void CContextAnalyzer::OnUserGraphemesChanged()
{
    RebuildGraphemeSets();
    UpdateActiveGraphemes();
}

void CContextAnalyzer::BuildDetectionLanguages(const CTextLanguage& textLanguage)
{
    for (const bool isRightToLeft : { false, true })
        if (const auto pool = PoolLanguages(textLanguage, isRightToLeft))
            detectionLanguages_.emplace_back(*pool);
}

void CContextAnalyzer::CreateProcessors()
{
    AddProcessor(CreateNumberProcessor(*this));
    AddProcessor(CreateMixedWordsProcessor(*this));
    for (const CBaseLanguage& language : textLanguage_.languages)
        AddLanguage(language);
    for (const CBaseLanguage& language : detectionLanguages_)
        AddProcessor(CreateWordProcessor(*this, language, ProcessorStage::LanguageDetection));

    for (const auto& processor : processors_)
        alphabets_.characters |= processor->Alphabets();
    alphabets_.CompleteCharacters(allLanguages_);
    // It accepts whatever any other processor does, so it needs their alphabets.
    AddProcessor(CreateEmergencyProcessor(*this));
}

void CContextAnalyzer::AddLanguage(const CBaseLanguage& language)
{
    // A language limited to dictionary words whose dictionaries are all regular expressions gets
    // no word processor; a single dictionary of another type is enough to bring one.
    bool hasWords = !language.dictionaryWordsOnly;
    for (const CDictionaryDescription& dictionary : language.dictionaries)
        if (dictionary.type == DictionaryType::RegularExpression)
            AddProcessor(CreateRegExpProcessor(*this, language, dictionary));
        else
            hasWords = true;
    if (hasWords)
        AddProcessor(CreateWordProcessor(*this, language));
    if (language.isNatural)
        AddProcessor(CreateIdentifierProcessor(*this, language));
}

void CContextAnalyzer::AddProcessor(std::unique_ptr<CLanguageProcessor> processor)
{
    // A processor that fails to initialize is dropped here and adds nothing to the alphabets.
    if (processor->Initialize())
        processors_.push_back(std::move(processor));
}

// Language detection needs only words and addresses; whatever else it meets goes to the emergency model.
bool CContextAnalyzer::Activate(CLanguageProcessor& processor) const
{
    // Clears what an earlier choice of languages activated. A processor that ends up without an
    // active model is not used.
    processor.DeactivateModels();
    if (!isDetectionMode_)
        return processor.Stage() != ProcessorStage::LanguageDetection
               && processor.RestrictToLanguages(activeLanguages_) > 0;
    // Tested before the kind, so that the pooled detection languages are activated whole and not
    // cut down to activeLanguages_.
    if (processor.Stage() >= ProcessorStage::LanguageDetection)
        return processor.ActivateAllModels() > 0;
    if (processor.GetKind() == ProcessorKind::Word)
        return processor.RestrictToLanguages(activeLanguages_) > 0;
    return processor.GetKind() == ProcessorKind::MixedWords && processor.ActivateModelsOfClass(ModelClass::URL) > 0;
}

void CContextAnalyzer::CollectDictionaryLanguages()
{
    dictionaryLanguages_.Clear();
    for (const CBaseLanguage& language : textLanguage_.languages) {
        // The id added is the dictionary's own, which need not be that of the language. Activity
        // is asked of activeLanguages_ directly, so detection mode does not make every language
        // count here.
        for (const CDictionaryDescription& dictionary : language.dictionaries)
            if (dictionary.type == DictionaryType::Standard && activeLanguages_.Has(language.id))
                dictionaryLanguages_.Add(dictionary.languageId);
    }
}

void CContextAnalyzer::RebuildGraphemeSets()
{
    // The relaxed table was filtered by the old usable graphemes, which are about to be replaced.
    textLayerTranslations_.reset();
    alphabets_.RebuildGraphemes(allLanguages_, textLanguage_.isAlphabetExact);
    // The loop only adds to the union, so it must start empty.
    alphabets_.graphemes = {};
    for (const auto& processor : processors_) {
        processor->BuildGraphemeSets();
        if (processor->GetKind() != ProcessorKind::Emergency)
            alphabets_.graphemes |= processor->GraphemeAlphabets();
    }
}

void CContextAnalyzer::UpdateActiveGraphemes()
{
    // Detection and the full set of languages both need every grapheme, so there is nothing to
    // narrow down.
    if (isDetectionMode_ || activeLanguages_ == allLanguages_) {
        activeGraphemes_ = alphabets_.allGraphemes;
        return;
    }
    Vsk::CUnicodeSet characters;
    for (const CLanguageProcessor* processor : activeProcessors_) {
        // The emergency processor accepts the characters of all the others, so counting it would
        // bring back those of languages that are not active.
        if (processor->GetKind() == ProcessorKind::Emergency)
            continue;
        for (const CModel* model : processor->ActiveModels())
            for (const Vsk::CUnicodeSet& set : model->Alphabets())
                characters |= set;
    }
    activeGraphemes_ = alphabets_.GraphemesFor(characters, textLanguage_.isAlphabetExact);
}

} // namespace Kestrel
