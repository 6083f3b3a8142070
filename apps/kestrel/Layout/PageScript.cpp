#include "Layout/PageScript.h"

namespace Kestrel {

namespace {

constexpr std::pair<char16_t, Lettering> FirstLetters[] = {
    { u'\u0627', Lettering::Joined },
    { u'\u0E01', Lettering::Stacked },
    { u'\u05D0', Lettering::Square },
};

} // namespace

CPageScript ChoosePageScript(const CTextLanguage& text)
{
    for (const auto& [letter, lettering] : FirstLetters)
        for (const CRecognitionLanguage& language : text.languages)
            if (language.letters.find(letter) != std::u16string::npos)
                return { lettering, text.isRightToLeft };
    return {};
}

} // namespace Kestrel
