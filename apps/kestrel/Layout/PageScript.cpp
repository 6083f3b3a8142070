#include "Layout/PageScript.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr std::pair<char16_t, Lettering> FirstLetters[] = {
    { u'一', Lettering::Ideographic }, { u'가', Lettering::Ideographic }, { u'\u0627', Lettering::Joined },
    { u'\u0E01', Lettering::Stacked }, { u'\u05D0', Lettering::Square },
};

} // namespace

CPageScript ChoosePageScript(const CRecognizerParams& params)
{
    const CTextLanguage& text = params.textLanguage;
    const auto has = [&](char16_t letter) {
        return std::ranges::any_of(text.languages, [&](const CRecognitionLanguage& language) {
            return language.letters.find(letter) != std::u16string::npos;
        });
    };
    for (const auto& [letter, lettering] : FirstLetters)
        if (has(letter))
            return { .lettering = lettering,
                     .isRightToLeft = text.isRightToLeft,
                     .closesUpLetters = false,
                     .hasFurigana = has(u'あ') };
    return { .closesUpLetters = params.textStyle == TextStyle::Normal };
}

} // namespace Kestrel
