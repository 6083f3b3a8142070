// The root of the context stage for one text language: its language processors with their word models, the alphabets
// and translation tables that follow from them, and the languages and options in force for the current block.
#pragma once

#include "Context/Analyzer/AnalyzerAlphabets.h"
#include "Context/Analyzer/BaseLanguage.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Platform/Vsk/Rational.h"

#include <Kestrel/RecognizerParams.h>

#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace Morphology {
class CCacheDictionary;
}

namespace Kestrel {

class CLanguageProcessor;
class CProhibitedWords;
enum class ModelClass : std::uint32_t;

enum class ContextOption : std::uint32_t {
    NoDictionaries = 0x1,
    BestPathOnly = 0x2, // no search for readings other than the best path
    NoHeightStatistics = 0x4,
    SingleReading = 0x8, // a word keeps no reading but its best
    NoWordBreaks = 0x10, // words end only where the pieces of a line do
    NoMachineGuidance = 0x20,
    NoSubscripts = 0x40,
    NoSuperscripts = 0x80,
    NoCorrections = 0x100, // punctuation and spaces stay as they were read
    NoLetterShapeStatistics = 0x200,
    ShortSearch = 0x400,
    NoMixedWordDictionary = 0x1000,
    NoTrigrams = 0x2000,
    NoItalicDetection = 0x4000,
};
using ContextOptions = Vsk::CFlags<ContextOption>;

class CContextAnalyzer : public CUserGraphemesCallback {
public:
    // Detection languages pool the dictionaries of all languages, to find out which of them a page is written in.
    // The analyzer is ready for use, with all its languages active.
    explicit CContextAnalyzer(const CTextLanguage& textLanguage, bool withDetectionLanguages = false);
    virtual ~CContextAnalyzer();
    CContextAnalyzer(const CContextAnalyzer&) = delete;
    CContextAnalyzer& operator=(const CContextAnalyzer&) = delete;

    void UseAllLanguages();
    void SetActiveLanguages(const CLanguageIdSet& languages, bool isDetectionMode);
    void SetRecognitionOptions(const CRecognizerParams& params, BlockKind blockKind);
    void SetOptions(ContextOptions options) { options_ = options; }

    ContextOptions Options() const { return options_; }
    bool HasOption(ContextOption option) const { return options_.Has(option); }
    // Selects the translations that hold for the current text style.
    int TranslationUsage() const { return textStyle_; }

    const CTextLanguages& TextLanguage() const { return textLanguage_; }
    const CLanguageIdSet& AllLanguages() const { return allLanguages_; }
    const CLanguageIdSet& ActiveLanguages() const { return activeLanguages_; }
    const CLanguageIdSet& DictionaryLanguages() const { return dictionaryLanguages_; }
    LanguageId MainLanguage() const { return mainLanguage_; }
    bool IsDetectionMode() const { return isDetectionMode_; }
    bool IsRightToLeft() const { return isRightToLeft_; }

    // Also true of the primary language of an active dialect.
    bool IsLanguageActive(LanguageId id) const;
    bool HasActiveLanguageWithDirection(bool isRightToLeft) const;
    bool HasActiveNaturalLanguage() const;
    bool HasActiveLanguageOf(WritingSystem writingSystem) const;
    bool HasActiveModelOfClass(ModelClass modelClass) const;
    bool IsMachineGuidanceEnabled() const;
    bool IsDictionaryEnabled() const;
    // Latin and Cyrillic are both in use, and share many shapes.
    bool HasLookAlikeAlphabets() const;
    // Appends the active languages whose alphabets can spell `text`.
    void FindLanguagesForText(std::u16string_view text, std::vector<const CBaseLanguage*>& languages) const;
    // Whether a piece whose slant was measured as `measured` is worth reading as italics of slant `candidate`.
    bool IsSlantAcceptable(Vsk::rational candidate, Vsk::rational measured) const;

    std::span<CLanguageProcessor* const> ActiveProcessors() const { return activeProcessors_; }
    const CAnalyzerAlphabets& Alphabets() const { return alphabets_; }
    const CTranslationTable& TranslationTable() const { return *alphabets_.translations; }
    const CTranslationTable& TextLayerTranslationTable();
    const CGridSet& ActiveGraphemes() const { return activeGraphemes_; }
    bool ReadsSubscripts() const { return alphabets_.hasSubscripts && !HasOption(ContextOption::NoSubscripts); }
    bool ReadsSuperscripts() const { return alphabets_.hasSuperscripts && !HasOption(ContextOption::NoSuperscripts); }

    // What the cutting and the reading of cells need to know of all this. It follows every change.
    const CCellEnvironment& ForCells() const { return forCells_; }

    int NextModelSerialNumber() { return modelCount_++; }
    CProhibitedWords& ProhibitedWords() const { return *prohibitedWords_; }
    // The words that the host added and those learnt from the text.
    Morphology::CCacheDictionary& CacheDictionary() const { return *cacheDictionary_; }

    void OnUserGraphemesChanged() override;

private:
    CTextLanguages textLanguage_;
    std::vector<CBaseLanguage> detectionLanguages_;
    CLanguageIdSet allLanguages_;
    CLanguageIdSet activeLanguages_;
    CLanguageIdSet dictionaryLanguages_;
    LanguageId mainLanguage_ = 0;
    bool isDetectionMode_ = false;
    bool isRightToLeft_ = false;
    ContextOptions options_;
    int textStyle_ = 0;
    int modelCount_ = 0;

    CAnalyzerAlphabets alphabets_;
    CCellEnvironment forCells_{ alphabets_.baseLineGraphemes, alphabets_.accents };
    CGridSet activeGraphemes_;
    std::unique_ptr<CTranslationTable> textLayerTranslations_;
    std::unique_ptr<Morphology::CCacheDictionary> cacheDictionary_;
    std::unique_ptr<CProhibitedWords> prohibitedWords_;
    std::vector<std::unique_ptr<CLanguageProcessor>> processors_;
    std::vector<CLanguageProcessor*> activeProcessors_;

    template <class Predicate>
    bool HasActiveLanguage(Predicate predicate) const;
    void BuildDetectionLanguages(const CTextLanguage& textLanguage);
    void CreateProcessors();
    void AddLanguage(const CBaseLanguage& language);
    void AddProcessor(std::unique_ptr<CLanguageProcessor> processor);
    bool Activate(CLanguageProcessor& processor) const;
    void CollectDictionaryLanguages();
    void RebuildGraphemeSets();
    void UpdateActiveGraphemes();
    void UpdateForCells();
};

} // namespace Kestrel
