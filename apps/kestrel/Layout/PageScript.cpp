#include "Layout/PageScript.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr std::pair<char16_t, Lettering> FirstLetters[] = {
    { u'一', Lettering::Ideographic }, { u'가', Lettering::Ideographic }, { u'\u0627', Lettering::Joined },
    { u'\u0E01', Lettering::Stacked }, { u'\u05D0', Lettering::Square },
};

Lettering GetLettering(const CRecognitionLanguage& language)
{
    for (const auto& [letter, lettering] : FirstLetters)
        if (language.letters.find(letter) != std::u16string::npos)
            return lettering;
    return Lettering::Cased;
}

} // namespace

std::vector<CPageScript> ListPageScripts(const CRecognizerParams& params)
{
    const CTextLanguage& text = params.textLanguage;
    const auto has = [&](Lettering lettering) {
        return std::ranges::count(text.languages, lettering, GetLettering) > 0;
    };
    const bool isOrdinaryPrint = params.textStyle == TextStyle::Normal;
    std::vector<CPageScript> scripts;
    if (has(Lettering::Ideographic)) {
        const auto hasKana = [](const CRecognitionLanguage& language) {
            return language.letters.find(u'あ') != std::u16string::npos;
        };
        // A file of user patterns belongs to one set of parameters.
        scripts.push_back({ .lettering = Lettering::Ideographic,
                            .closesUpLetters = isOrdinaryPrint,
                            .hasFurigana = std::ranges::any_of(text.languages, hasKana),
                            .partsEuropeanLines = has(Lettering::Cased) && params.userPatternsFile.empty() });
    }
    for (const Lettering lettering : { Lettering::Joined, Lettering::Stacked, Lettering::Square })
        if (has(lettering))
            scripts.push_back({ .lettering = lettering,
                                .isRightToLeft = text.isRightToLeft,
                                .closesUpLetters = false,
                                .hasEvenLetters = has(Lettering::Square) || has(Lettering::Stacked) });
    if (scripts.empty())
        scripts.push_back({ .closesUpLetters = isOrdinaryPrint, .partsTouchingLetters = !params.IsFast() });
    return scripts;
}

CRecognizerParams WithoutIdeographs(CRecognizerParams params)
{
    std::erase_if(params.textLanguage.languages,
                  [](const CRecognitionLanguage& language) { return GetLettering(language) != Lettering::Cased; });
    if (params.textLanguage.languages.empty())
        params.textLanguage = CTextLanguage::FromNames("English");
    // The file belongs to the ideographic set.
    params.userPatternsFile.clear();
    params.flags.Clear(ParamsFlag::TrainUserPatterns);
    return params;
}

} // namespace Kestrel
