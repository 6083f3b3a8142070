#include "Context/Dictionaries/OneLetterWords.h"

#include <string_view>

namespace Kestrel {

namespace {

// The letters that stand alone in the text of a language, as words or as abbreviations. The lists come from the
// original tuning of the rules that ask for them, so they are neither complete nor all words; change them together.
struct COneLetterWords {
    CLanguageIdSet languages;
    std::u16string_view letters;

    COneLetterWords(std::string_view languageNames, std::u16string_view words)
        : languages(languageNames), letters(words)
    {
    }
};

} // namespace

bool IsOneLetterWord(char16_t letter, LanguageId language)
{
    static const COneLetterWords table[] = {
        { "@Bulgarian", u"АаВвЕеИиУу" },
        { "@Catalan", u"DdIi" },
        { "@Croatian", u"AaIiUu" },
        { "@Czech", u"AaIiOoVvZz" },
        { "@Danish", u"CcGgIiOoSs" },
        { "@Dutch", u"FfEeOo" },
        { "@English", u"AaIJj" },
        { "@Estonian", u"Jj" },
        { "@Finnish", u"AaEeGgFfHhKkMmNnOoSs" },
        { "@German", u"" },
        { "@Hungarian", u"Aa" },
        { "@Italian", u"AaEeÈè" },
        { "@Latvian", u"Ii" },
        { "@Norwegian", u"AaÅåFfIiRrVvWwXx" },
        { "@Polish", u"AaIiOoUuWwZz" },
        { "@Portuguese", u"AaOoDd" },
        { "@Romanian", u"AaOo" },
        { "@Russian", u"АаБбВвГгЖжИиКкЛлОоСсУуЯя" },
        { "@Spanish", u"AaIiOoÓóYy" },
        { "@Swedish", u"AaBbCcGgIiKkOoQqTtVv" },
        { "@Turkish", u"AaDdEeIiMmOoSsTtWw" },
        { "@Ukrainian", u"ІіЄєАаБбВвЖжЗзОоУуЯя" },
    };
    for (const COneLetterWords& row : table)
        if (row.languages.Has(language))
            return row.letters.find(letter) != row.letters.npos;
    return letter != u'l';
}

} // namespace Kestrel
