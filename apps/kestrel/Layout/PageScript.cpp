#include "Layout/PageScript.h"

namespace Kestrel {

namespace {

constexpr std::pair<char16_t, Lettering> FirstLetters[] = {
    { u'\u0627', Lettering::Joined },
    { u'\u0E01', Lettering::Stacked },
    { u'\u05D0', Lettering::Square },
};

} // namespace

CPageScript ChoosePageScript(const CRecognizerParams& params)
{
    const CTextLanguage& text = params.textLanguage;
    for (const auto& [letter, lettering] : FirstLetters)
        for (const CRecognitionLanguage& language : text.languages)
            if (language.letters.find(letter) != std::u16string::npos)
                return { .lettering = lettering, .isRightToLeft = text.isRightToLeft, .closesUpLetters = false };
    return { .closesUpLetters = params.textStyle == TextStyle::Normal };
}

} // namespace Kestrel
