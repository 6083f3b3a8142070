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

CPageScript ChoosePageScript(const CRecognizerParams& params)
{
    const CTextLanguage& text = params.textLanguage;
    const auto has = [&](Lettering lettering) {
        return std::ranges::count(text.languages, lettering, GetLettering) > 0;
    };
    const bool isOrdinaryPrint = params.textStyle == TextStyle::Normal;
    if (has(Lettering::Ideographic)) {
        const auto hasKana = [](const CRecognitionLanguage& language) {
            return language.letters.find(u'あ') != std::u16string::npos;
        };
        // A file of user patterns belongs to one set of parameters.
        return { .lettering = Lettering::Ideographic,
                 .closesUpLetters = isOrdinaryPrint,
                 .hasFurigana = std::ranges::any_of(text.languages, hasKana),
                 .partsEuropeanLines = has(Lettering::Cased) && params.userPatternsFile.empty() };
    }
    for (const auto& [letter, lettering] : FirstLetters)
        if (has(lettering))
            return { .lettering = lettering, .isRightToLeft = text.isRightToLeft, .closesUpLetters = false };
    return { .closesUpLetters = isOrdinaryPrint, .partsTouchingLetters = !params.IsFast() };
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
