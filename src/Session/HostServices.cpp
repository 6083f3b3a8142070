#include "Session/HostServices.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Graphemes/Cjk/DrawingManners.h"
#include "Platform/Languages/LanguageCodes.h"

namespace Kestrel {

std::vector<CLanguageInfo> ListLanguages()
{
    std::vector<CLanguageInfo> list;
    for (const LanguageId id : Languages::GetValidIds()) {
        const std::string name(Languages::GetName(id));
        const bool hasDictionary = !CBaseLanguage(CRecognitionLanguage::FromName(name)).dictionaries.empty();
        list.push_back({ name, std::string(Languages::GetIsoCode(id)), hasDictionary });
    }
    std::ranges::sort(list, {}, &CLanguageInfo::name);
    return list;
}

std::array<Vsk::CUnicodeSet, 3> CRecognizerInfoImpl::GetLanguageAlphabets(const CTextLanguage& language) const
{
    const CContextAnalyzer analyzer(language);
    std::array<Vsk::CUnicodeSet, 3> alphabets;
    for (int position = 0; position < ScriptPositionCount; ++position) {
        for (const WordPhase phase : { WordPhase::Leading, WordPhase::Body, WordPhase::Trailing })
            alphabets[position] |= analyzer.Alphabets().characters(phase, static_cast<ScriptPosition>(position));
        alphabets[position].Remove(Unicode::NewLineSymbol);
    }
    return alphabets;
}

std::vector<std::u16string> CRecognizerInfoImpl::GetGraphemeTexts(int grapheme) const
{
    VSK_ASSERT(IsValidGrid(grapheme));
    std::vector<std::u16string> texts;
    for (const CTranslation& translation : GetGlobalTranslationTable().GetTranslations(grapheme)) {
        if (translation.ServesCase(false) && translation.IsProper())
            texts.emplace_back(translation.text);
    }
    return texts;
}

void CRecognizerSetupImpl::Setup()
{
    TrigrammManager::PrepareAllLanguages();
}

int CRecognizerDrawingMannersImpl::GetMannerCount() const
{
    return DrawingManners::Count;
}

bool CRecognizerDrawingMannersImpl::IsValidManner(int manner) const
{
    return manner >= 0 && manner < DrawingManners::Count && !DrawingManners::IsAliasManner(manner);
}

bool CRecognizerDrawingMannersImpl::IsValidMannerName(std::string_view name) const
{
    const std::optional<int> manner = DrawingManners::FindManner(name);
    return manner && IsValidManner(*manner);
}

int CRecognizerDrawingMannersImpl::GetMannerByName(std::string_view name) const
{
    VSK_ASSERT(IsValidMannerName(name));
    return *DrawingManners::FindManner(name);
}

std::string CRecognizerDrawingMannersImpl::GetMannerName(int manner) const
{
    VSK_ASSERT(IsValidManner(manner));
    return std::string(DrawingManners::GetMannerName(manner));
}

int CRecognizerDrawingMannersImpl::GetParentManner(int manner) const
{
    VSK_ASSERT(IsValidManner(manner));
    return DrawingManners::GetParentManner(manner);
}

} // namespace Kestrel
