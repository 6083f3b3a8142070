// A language processor holds the word models of one kind and turns a fragment into their readings: first the best path
// through its cells, then, unless that is beyond doubt, further paths for as long as they could still win.
#pragma once

#include "Context/Models/Model.h"
#include "Platform/Machines/Machine.h"

#include <Kestrel/Object.h>

#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

class CLanguageIdSet;
class CRasterFragmentComparator;
class CTranslationTable;
class CTwinGraphemesTable;
class CWordVariantGenerator;
struct CTranslation;
enum class GeneratorMode;

enum class ProcessorKind { Word = 1, RegExp, Number, MixedWords, Identifier, Emergency };
// The order in which processors get a fragment.
enum class ProcessorStage { Main, MixedWords, Identifiers, LanguageDetection, Emergency };

class CLanguageProcessor {
public:
    // The predicted quality of a fragment that the processor cannot read.
    static constexpr int NoQuality = std::numeric_limits<int>::min();

    CLanguageProcessor(CContextAnalyzer& analyzer, ProcessorKind kind, ProcessorStage stage,
                       const CBaseLanguage* language = nullptr);
    virtual ~CLanguageProcessor();
    CLanguageProcessor(const CLanguageProcessor&) = delete;
    CLanguageProcessor& operator=(const CLanguageProcessor&) = delete;

    ProcessorKind GetKind() const { return kind_; }
    ProcessorStage Stage() const { return stage_; }
    // Null for the processors that serve all languages.
    const CBaseLanguage* Language() const { return language_; }
    bool IsRightToLeft() const;
    // Its language has no words but those of its dictionaries, so these guide the search.
    bool IsMachineGuided() const { return isMachineGuided_; }
    bool NeedsDictionary() const;

    // Setting up: AddModel for each model, Initialize (false when no model is left), BuildGraphemeSets.
    void AddModel(std::unique_ptr<CModel> model);
    virtual bool Initialize();
    virtual void BuildGraphemeSets();
    const CAlphabets& Alphabets() const { return alphabets_; }
    const CGraphemeAlphabets& GraphemeAlphabets() const { return graphemeAlphabets_; }

    // Each replaces the active models and returns their number. A new processor has none.
    int ActivateAllModels();
    int RestrictToLanguages(const CLanguageIdSet& languages);
    int ActivateModelsOfClass(ModelClass modelClass);
    void DeactivateModels() { activeModels_.clear(); }
    const std::vector<CModel*>& ActiveModels() const { return activeModels_; }

    // For each fragment: AttachFragment, ProcessFragment at most once, DetachFragment.
    void AttachFragment(CContextFragment& fragment);
    int PredictedQuality() const { return work_ ? work_->predictedQuality : NoQuality; }
    // Appends the readings, best first. Those that cannot reach the floor are not looked for, and good ones raise it.
    void ProcessFragment(CVariantList& result, int& qualityFloor);
    void DetachFragment();

protected:
    // How many readings a pass may offer, and how many paths it may try for them.
    struct CPassBudget {
        int results = 0;
        int attempts = 0;
    };

    virtual bool AcceptsTranslation(const CTranslation& translation) const;
    virtual void SearchVariants();
    // The start of the machine that accepts the dictionary's words with their punctuation; may be empty.
    virtual Machines::CStateSet CreateInitialMachineState() const { return {}; }

    CContextAnalyzer& Analyzer() const { return analyzer_; }
    CWordVariantGenerator CreateGenerator(const Machines::CStateSet& machine, bool prunesByMachine) const;
    // Returns the number of paths offered to the models.
    int RunPass(CWordVariantGenerator& generator, GeneratorMode mode, CPassBudget budget);
    void CollectModelVariants();
    void BuildTranslationTable();
    const CModel& FirstModel() const { return *models_.front(); }

    CAlphabets alphabets_;
    Vsk::CUnicodeSet allCharacters_;
    CGraphemeAlphabets graphemeAlphabets_;
    std::unique_ptr<CTranslationTable> translations_;
    const CTrigrammChecker* trigrams_ = nullptr;
    bool isMachineGuided_ = false;

private:
    struct CSearchBudget;
    // The work on one fragment, from AttachFragment to DetachFragment.
    struct CFragmentWork {
        explicit CFragmentWork(CContextFragment& fragment) : fragment(fragment) {}

        CContextFragment& fragment;
        std::vector<CPathStep> bestPath;
        int predictedQuality = NoQuality;
        int qualityFloor = NoQuality;
        Machines::CStateSet machineStart;
        CVariantList results;
        bool canUseDictionary = false;
        bool isBestPathWeak = false;
        bool hasDictionaryWord = false;
        bool hasReliableFirstWord = false;
        // Once a guided pass has run, the words of the dictionary have had their chance.
        bool isLaterPass = false;
    };

    template <class TPredicate>
    int ActivateModels(TPredicate isWanted);
    bool UsesTrigrams() const;
    bool IsGuidedByMachine() const;
    int BestModelEstimate(int letterCount, bool withoutDictionary) const;
    int OptimisticEstimate(int letterCount) const;
    bool CanReachFloor(int estimate, int letterCount) const;
    std::optional<CContextVariant> CreateVariant(std::span<const CPathStep> path) const;

    void ReadBestPath();
    CSearchBudget PlanSearch() const;
    bool IsTextReadWithEase() const;
    void OfferWildcardVariants(std::span<const CPathStep> path, GeneratorMode mode, int ordinal);
    void Offer(CContextVariant variant, GeneratorMode mode, int ordinal);
    void RaiseFloor(CContextVariant& variant, const CRasterFragmentComparator& comparator);
    bool IsReliableWord(CContextVariant& variant) const;
    void HandOut(CVariantList& result);

    CContextAnalyzer& analyzer_;
    const ProcessorKind kind_;
    const ProcessorStage stage_;
    const CBaseLanguage* const language_;
    std::vector<std::unique_ptr<CModel>> models_;
    std::vector<CModel*> activeModels_;
    std::unique_ptr<CTwinGraphemesTable> twins_;

    std::optional<CFragmentWork> work_;
};

} // namespace Kestrel
