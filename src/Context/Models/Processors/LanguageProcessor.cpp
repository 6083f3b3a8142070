// The setting up of a language processor, and the choice of its models.
#include "Context/Models/Processors/LanguageProcessor.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Translations/TwinGraphemesTable.h"

namespace Kestrel {

CLanguageProcessor::CLanguageProcessor(CContextAnalyzer& analyzer, ProcessorKind kind, ProcessorStage stage,
                                       const CBaseLanguage* language)
    : analyzer_(analyzer), kind_(kind), stage_(stage), language_(language)
{
}

CLanguageProcessor::~CLanguageProcessor() = default;

// A processor without a language counts as left to right, and AddModel holds its models to that.
bool CLanguageProcessor::IsRightToLeft() const
{
    return language_ && language_->isRightToLeft;
}

bool CLanguageProcessor::NeedsDictionary() const
{
    return std::ranges::any_of(
        models_, [](const auto& model) { return model->DictionaryRequestProcessor() != nullptr; });
}

void CLanguageProcessor::AddModel(std::unique_ptr<CModel> model)
{
    VSK_ASSERT(model->IsRightToLeft() == IsRightToLeft());
    models_.push_back(std::move(model));
}

// Models whose alphabets fail are erased before anything is gathered, so the unions describe the
// remaining ones alone. Erasing destroys the models, and activeModels_ holds plain pointers to
// them, so this must run before any activation. FirstModel may be called only after a true result,
// as it takes the front of models_ unchecked.
bool CLanguageProcessor::Initialize()
{
    std::erase_if(models_, [](const auto& model) { return !model->InitializeAlphabets(); });
    for (const WordPhase phase : AllWordPhases) {
        for (const ScriptPosition position : AllScriptPositions) {
            for (const auto& model : models_)
                alphabets_(phase, position) |= model->Alphabet(phase, position);
            allCharacters_ |= alphabets_(phase, position);
        }
    }
    return !models_.empty();
}

bool CLanguageProcessor::AcceptsTranslation(const CTranslation& translation) const
{
    return translation.LiesIn(allCharacters_);
}

// Copies the analyzer's table through a filter that calls the virtual AcceptsTranslation, so a
// subclass can narrow the choice. The base test reads allCharacters_, which Initialize must have
// filled by then.
void CLanguageProcessor::BuildTranslationTable()
{
    struct CFilter : ITranslationFilter {
        explicit CFilter(const CLanguageProcessor& processor) : processor(processor) {}
        bool Accept(GridId, const CTranslation& translation) const override
        {
            return processor.AcceptsTranslation(translation);
        }
        const CLanguageProcessor& processor;
    };
    translations_ = std::make_unique<CTranslationTable>(analyzer_.TranslationTable(), CFilter(*this));
}

void CLanguageProcessor::BuildGraphemeSets()
{
    // The table comes first because both the twins and the grapheme alphabets are derived from it.
    BuildTranslationTable();
    twins_ = std::make_unique<CTwinGraphemesTable>(*translations_);
    for (const WordPhase phase : AllWordPhases)
        for (const ScriptPosition position : AllScriptPositions)
            graphemeAlphabets_(phase, position) = translations_->CollectGridsForCharacters(alphabets_(phase, position));
}

// The active list keeps the order of models_ and borrows its pointers. UpdateMainLanguage runs
// again for each chosen model at every activation, while the models left out are not touched.
template <class TPredicate>
int CLanguageProcessor::ActivateModels(TPredicate isWanted)
{
    activeModels_.clear();
    for (const auto& model : models_) {
        if (isWanted(*model)) {
            model->UpdateMainLanguage();
            activeModels_.push_back(model.get());
        }
    }
    return static_cast<int>(activeModels_.size());
}

int CLanguageProcessor::ActivateAllModels()
{
    return ActivateModels([](const CModel&) { return true; });
}

// A model stays only if all its languages are in the set: one for languages A and B is dropped
// when the set holds A alone. A model that lists no languages passes, since all_of is true for an
// empty range.
int CLanguageProcessor::RestrictToLanguages(const CLanguageIdSet& languages)
{
    return ActivateModels([&](const CModel& model) {
        return std::ranges::all_of(
            model.Languages(), [&](const CBaseLanguage* language) { return languages.Has(language->id); });
    });
}

int CLanguageProcessor::ActivateModelsOfClass(ModelClass modelClass)
{
    return ActivateModels([=](const CModel& model) { return model.Is(modelClass); });
}

} // namespace Kestrel
