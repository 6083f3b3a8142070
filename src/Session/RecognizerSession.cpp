/*
 * Carries out recognition by selecting a parameter set and then running recognizers that find its
 * parts as current objects, not as arguments. CSelection holds those scopes, so replacing or
 * resetting selection_ switches them together. While a page is recognized, CPageRecognizer gets
 * the session as an IPageSession, through which block, languages, variants and cache can change
 * within the operation. Deselect has to follow each operation, because a selection refers straight
 * into the pools.
 */
#include "Session/RecognizerSession.h"

#include "Cjk/Lines/CjkLine.h"
#include "Cjk/Unified/UnifiedPatterns.h"
#include "Images/Reading/ImageReader.h"
#include "Page/PageRecognizer.h"
#include "Page/Text/BoldWords.h"
#include "Patterns/General/SscPatterns.h"
#include "Platform/Morphology/CacheDictionary.h"
#include "Platform/Vsk/Setup.h"
#include "Recognizers/SingleCharRecognizer.h"

namespace Kestrel {
namespace {

// AddUserWords hands the kind of a word to the dictionary as it is, so the values must agree.
static_assert(CUserWord::Guess == Morphology::LearnedWords && CUserWord::Known == Morphology::UserWords);

const Vsk::CTaskOption<int> UseFastMode("UseFastMode", 0);

// By the value of "UseFastMode".
constexpr CParamsFlags FastModes[] = { {}, ParamsFlag::BalancedMode, ParamsFlag::FastMode, ParamsFlag::FastestMode };

constexpr std::pair<ParamsFlag, TextType> DetectedTextTypes[] = {
    { ParamsFlag::DetectMatrix, TextType::Printer },
    { ParamsFlag::DetectOcrA, TextType::OcrA },
    { ParamsFlag::DetectGothic, TextType::Gothic },
};

void CheckParams(const CRecognizerParams& params)
{
    Vsk::Check(IsTextStyle(params.textStyle), ERR_KS_BAD_PARAMS, "there is no such text style");
    // The style exists, so the check above lets it pass, but a set that has it is refused as if
    // its library could not be loaded.
    Vsk::Check(params.textStyle != TextStyle::Handprinted, ERR_CANT_LOAD_DLL, "KestrelHP.dll");
    Vsk::Check(!params.textLanguage.languages.empty(), ERR_KS_BAD_PARAMS, "no language is given");
    for (const CRecognitionLanguage& language : params.textLanguage.languages) {
        Vsk::Check(Languages::IsValidId(language.id), ERR_KS_BAD_PARAMS, "a language has no valid id");
        for (const CDictionaryDescription& dictionary : language.dictionaries) {
            Vsk::Check(dictionary.weight >= 0, ERR_KS_BAD_PARAMS, "the weight of a dictionary is negative");
            Vsk::Check(dictionary.type != DictionaryType::External || dictionary.external, ERR_KS_BAD_PARAMS,
                       "an external dictionary is missing");
        }
    }
    const int blockKind = params.textLanguage.blockKind;
    Vsk::Check(blockKind >= 0 && blockKind <= static_cast<int>(BlockKind::Verbatim), ERR_KS_BAD_PARAMS,
               "there is no such kind of block");
    // A width that is not given counts as 1 here and passes.
    Vsk::Check(params.spaceWidthPercent.value_or(1) > 0, ERR_KS_BAD_PARAMS, "the width of a space is not positive");
    // RegisterParams uses the option as an index right after this, so the range must be that of
    // FastModes.
    Vsk::Check(UseFastMode.Get() >= 0 && UseFastMode.Get() < std::ssize(FastModes), ERR_KS_BAD_PARAMS,
               "UseFastMode must be 0 to 3");
}

// Zero stands for a kind that the host has not given. CheckParams lets it pass.
BlockKind GetDefaultBlockKind(const CRecognizerParams& params)
{
    return params.textLanguage.blockKind == 0 ? BlockKind::Text : static_cast<BlockKind>(params.textLanguage.blockKind);
}

// A style other than Normal fixes the type, so one combination is enough. Normal gives four, and
// one more for each type to be detected: with DetectMatrix and DetectGothic there are six.
std::vector<TextTypes> GetTextTypesToPreload(const CRecognizerParams& params)
{
    if (params.textStyle != TextStyle::Normal)
        return { GetTextStyleFlags(BlockKind::Text, false, params) };
    std::vector<TextTypes> types{ {}, TextType::Bold, TextType::Italic, TextType::Underline };
    for (const auto& [flag, type] : DetectedTextTypes)
        if (params.flags.Has(flag))
            types.push_back(type);
    return types;
}

// The main one, unless it lacks letters of the word that another has.
LanguageId FindLanguageOfWord(const CTextLanguages& text, LanguageId mainLanguage, std::u16string_view word)
{
    // Only letters count, so digits or punctuation in the word cannot rule a language out.
    const Vsk::CUnicodeSet letters = Vsk::CUnicodeSet(word) & LettersSets::Letters();
    const auto hasLetters = [&](const CBaseLanguage& language) { return language.letters.Contains(letters); };
    const auto main = std::ranges::find(text.languages, mainLanguage, &CBaseLanguage::id);
    if (main != text.languages.end() && hasLetters(*main))
        return mainLanguage;
    // The first in the order of the list wins. With English as the main language, a word with "ß"
    // goes to German if that is listed. When no language has all the letters, the word stays with
    // the main one.
    const auto other = std::ranges::find_if(text.languages, hasLetters);
    return other != text.languages.end() ? other->id : mainLanguage;
}

// Gives the readings found so far to the unified recognizer and puts its result in their place.
void AddCjkReadings(const CRecognizerImage& cell, TextTypes textType, CCompactRecResult& result)
{
    result = RecognizeWithEuroCjk(cell, result, { .textType = textType }).result;
}

} // namespace

// An unknown id throws at the analyzer, before anything has become current. The scopes that the
// header initializes refer to params, analyzer and letterWeights, so these must stay declared
// above them. The cache is left to SelectCache, as a set may have none.
CRecognizerSession::CSelection::CSelection(CRecognizerSession& session, int paramsId)
    : paramsId(paramsId),
      analyzer(session.pools_.GetContextAnalyzer(paramsId)),
      params(session.pools_.GetParams(paramsId)),
      currentPatterns(session.patterns_),
      currentLineKinds(session.lineKinds_),
      currentTeacher(session.training_)
{
}

CRecognizerSession::CRecognizerSession()
{
    lineKinds_.RegisterStandardKinds();
    // The type that SetupBlock sets for blocks with CJK languages.
    lineKinds_.Register(TextType::Cjk, ConstructLine<CCJKLine>);
}

int CRecognizerSession::RegisterParams(CRecognizerParams params)
{
    CheckParams(params);
    // Added before the pool sees the set, so the mode is part of its key. A value of 2 adds
    // FastMode and 0 adds nothing. A mode that the host has set itself is not taken away.
    params.flags |= FastModes[UseFastMode.Get()];
    return pools_.RegisterParams(params, training_.Host());
}

CPageFlags CRecognizerSession::RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                                             const CTextLayer* textLayer)
{
    // Must come before the ids are collected: GetParams throws for a set that is kept without a
    // user.
    PurgeUnused();
    // One set without WordVariants is enough to prepare all the caches. If every set has the flag,
    // none is prepared.
    if (std::ranges::any_of(pools_.CollectIds(),
                            [this](int id) { return !GetParams(id).flags.Has(ParamsFlag::WordVariants); }))
        pools_.PrepareCachesForPage();
    layerClassifier_.BeginPage();
    const bool isComplete = CPageRecognizer(*this, blocks, callback, textLayer, layerClassifier_).Recognize();
    layerClassifier_.CleanUp();
    // Done for a stopped page too, with the blocks as they then are.
    MarkBoldWords(blocks);
    // The training state has to be read here, since Deselect sets it to Closed.
    return CPageFlags()
        .Set(PageFlag::Stopped, !isComplete)
        .Set(PageFlag::TrainingCancelled, training_.State() == TrainingState::Stopped);
}

std::vector<CCharacterAnswer> CRecognizerSession::RecognizeCharacters(const CCharacterCell& cell, int paramsId)
{
    Vsk::Check(cell.image && !cell.rect.IsEmpty() && cell.xHeight > 0, ERR_KS_BAD_PAGE,
               "the cell has no image or no height");
    PurgeUnused();
    const CRecognizerParams& params = GetParams(paramsId);
    const BlockKind kind = GetDefaultBlockKind(params);
    // An empty set of languages means all those of the parameter set. As SetupBlock is not used, a
    // single cell neither prepares training nor gets letter weights from the patterns.
    SelectParams(paramsId, kind, {});

    // The image is read from the cell's rectangle only, so the base line is counted from its top:
    // with the top at 100 and the base line at 130, it is 30.
    CCharacterTask task =
        PrepareCharacterTask(std::get<CRLEImage>(ReadWholeImage(*cell.image, cell.rect, ImageMode::RunLength)),
                             cell.baseLine - cell.rect.top, cell.xHeight, cell.flags,
                             GetTextStyleFlags(kind, cell.flags.Has(CharacterRequestFlag::CleanPaper), params));
    if (selection_->params.languages.cjk)
        task.addReadings = AddCjkReadings;
    return RecognizeCharacterTask(task, CRecognizerStores::ForTextType(task.textType), selection_->params.alphabet,
                                  selection_->analyzer.ForCells().accents, Vsk::FindCurrent<CCache>());
}

// Selects nothing: the words go straight to the analyzer's dictionary. Other sets with the same
// text language and the same choice of language detection share that analyzer, and so get the
// words too.
void CRecognizerSession::AddUserWords(int paramsId, std::span<const CUserWord> words)
{
    const CContextAnalyzer& analyzer = GetContextAnalyzer(paramsId);
    for (const CUserWord& word : words)
        analyzer.CacheDictionary().AddWord(
            word.text, word.kind, FindLanguageOfWord(analyzer.TextLanguage(), analyzer.MainLanguage(), word.text));
}

// Removes learned words as well as those of the host, also for other sets that share the analyzer.
void CRecognizerSession::ClearUserWords(int paramsId)
{
    GetContextAnalyzer(paramsId).CacheDictionary().Clear(Morphology::AllWords);
}

void CRecognizerSession::SaveUserPatterns()
{
    // The state must be read before the next line closes it. During a step the caches are still in
    // use, so they are written with Write and not with Save.
    pools_.SaveUserPatterns(IsInTrainingStep());
    training_.SetState(TrainingState::Closed);
}

void CRecognizerSession::PreloadPatterns()
{
    PurgeUnused();
    for (const int id : pools_.CollectIds()) {
        SelectParams(id, GetDefaultBlockKind(GetParams(id)), {});
        if (CurrentParams().languages.arabic)
            patterns_.GetPatterns<CArabicPatterns>({});
        // The result is not needed. The call is there to have the patterns loaded before a page
        // asks for them.
        if (selection_->params.languages.cjk)
            GetUnifiedPatterns();
        for (const TextTypes type : GetTextTypesToPreload(GetParams(id)))
            patterns_.PreloadPatterns(type);
    }
}

void CRecognizerSession::Deselect()
{
    // First of all, because the selection may have a scratch cache as the current one, and those
    // are dropped below.
    selection_.reset();
    // Asked before the state becomes Closed.
    if (training_.IsDiscarded())
        pools_.DiscardUserPatterns();
    training_.SetState(TrainingState::Closed);
    pools_.DropScratchCaches();
}

// Unused sets go first, so that the stores are cleaned up by the graphemes of the analyzers that
// remain. It runs at the start of an operation, when nothing is selected: a selection would still
// refer to an analyzer that may go here.
void CRecognizerSession::PurgeUnused()
{
    pools_.DestroyUnused();
    patterns_.CleanUp(pools_.GetAllGraphemes());
}

void CRecognizerSession::SelectParams(int paramsId, BlockKind kind, const CLanguageIdSet& languages)
{
    // A set that is selected already keeps its scopes, its letter weights and its current cache.
    // Otherwise emplace ends the old scopes before it opens the new ones.
    if (!selection_ || selection_->paramsId != paramsId) {
        selection_.emplace(*this, paramsId);
        SelectCache(false);
    }
    CActiveParams& active = selection_->params;
    active.blockKind = kind;
    // Back to what the set itself asks for, whatever was chosen through the page session before.
    KeepVariants(active.Has(ParamsFlag::WordVariants), active.Has(ParamsFlag::CharacterVariants));
    selection_->analyzer.SetRecognitionOptions(active.params, kind);
    SetupLanguages(languages, false);
    // Needed even after SetupLanguages, which sets the alphabet only on a change. The analyzer
    // outlives selections, so a new one can find the right languages active already while its own
    // alphabet is not set.
    active.alphabet = selection_->analyzer.ActiveGraphemes();
    if (kind == BlockKind::RuledText)
        patterns_.WidenCommaGeometry();
}

void CRecognizerSession::SelectCache(bool isScratch)
{
    // The old scope ends before another begins, and a set without a cache is left with none
    // current.
    selection_->currentCache.reset();
    if (CCache* const cache = pools_.GetCache(selection_->paramsId, isScratch))
        selection_->currentCache.emplace(*cache);
}

void CRecognizerSession::PrepareTraining()
{
    CActiveParams& active = selection_->params;
    training_.PrepareTraining(active.params, selection_->currentCache.has_value());
    active.isTraining = training_.IsTraining();
    // With a training host, only the patterns that the user has labelled are kept. Without one,
    // those of all origins are. This depends on the flag alone, even if training_ has decided not
    // to train.
    if (active.Has(ParamsFlag::TrainUserPatterns))
        pools_.KeepUserPatterns(selection_->paramsId, training_.Host() ? LabelOrigin::User : AllLabelOrigins);
}

void CRecognizerSession::SetupBlock(const CPageBlock& block, const CLanguageIdSet& languages)
{
    SelectParams(block.paramsId, block.kind, languages);
    // Failures to find the pitch are counted afresh in each block.
    lineKinds_.pitchHistory.failedLines = 0;
    PrepareTraining();
    CActiveParams& active = selection_->params;
    active.blockTextType = GetTextStyleFlags(block.kind, block.flags.Has(BlockFlag::CleanPaper), active.params);
    // The type of the style comes first: if it has a Latin print type, the block is not treated as
    // CJK, even when the set has such a language.
    active.blockTextType.Set(TextType::Cjk, active.languages.cjk && !active.blockTextType.HasAny(LatinPrintTypes));
    // A marked-up line has no patterns for ideographs, and theirs finds the pitch of the cells by itself.
    if (active.languages.cjk && active.params.textStyle == TextStyle::Normal)
        active.blockTextType.Clear(TextType::Markup);
    // Has to wait until blockTextType is complete, since that decides which patterns the weights
    // come from.
    if (!active.Has(ParamsFlag::UserPatternsOnly))
        selection_->letterWeights = CGraphemeWeightTable::FromPatterns(active.blockTextType);
}

void CRecognizerSession::SetupLanguages(const CLanguageIdSet& languages, bool isDetection)
{
    CContextAnalyzer& analyzer = selection_->analyzer;
    // An empty set means all languages only outside detection. During detection it is passed on as
    // it is.
    const bool meansAll = languages.IsEmpty() && !isDetection;
    // Leaves the analyzer alone when nothing differs. The end of detection counts as a change even
    // if the languages are the same.
    const bool isChange = (meansAll ? analyzer.AllLanguages() : languages) != analyzer.ActiveLanguages()
                          || isDetection != analyzer.IsDetectionMode();
    if (isChange && meansAll)
        analyzer.UseAllLanguages();
    else if (isChange)
        analyzer.SetActiveLanguages(languages, isDetection);
    if (isChange)
        selection_->params.alphabet = analyzer.ActiveGraphemes();
    // Done without a change too, because the classifier belongs to the session while the analyzer
    // changes with the selected set.
    layerClassifier_.SelectLanguages(analyzer.ActiveLanguages());
}

void CRecognizerSession::KeepVariants(bool ofWords, bool ofCharacters)
{
    selection_->params.keepsWordVariants = ofWords;
    selection_->params.keepsCharacterVariants = ofCharacters;
}

void CRecognizerSession::UseScratchCaches(bool isOn)
{
    // The main cache must be current again before the scratch caches are dropped, or the scope
    // would refer to one that is gone.
    SelectCache(isOn);
    if (!isOn)
        pools_.DropScratchCaches();
}

} // namespace Kestrel
