/*
 * Adapts the ordinary word model to runs of CJK characters. The token form of the base class is
 * kept and widened with CJK punctuation and symbols, a guide for short runs joins the dictionary
 * guides, and fragments that cut a double mark in two are turned down.
 */
#include "Context/Models/Words/CjkWordModel.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

namespace Kestrel {

namespace {

Vsk::CUnicodeSet GetCharacters(const CGridSet& graphemes)
{
    Vsk::CUnicodeSet characters;
    for (const GridId grapheme : graphemes) {
        // A grapheme without a proper translation adds nothing.
        for (const CTranslation& translation : GetGlobalTranslationTable().GetTranslations(grapheme))
            if (translation.IsProper())
                characters.Add(translation.text);
    }
    return characters;
}

} // namespace

std::optional<CTokenForm> CCjkWordModel::Describe()
{
    const CGridSet opening = OpeningPunctuationGraphemes() | OpeningCornerBracketGraphemes();
    const CGridSet closing = ClosingCornerBracketGraphemes() | ClosingBracketGraphemes()
                             | VerticalClosingCornerBracketGraphemes() | VerticalClosingBracketGraphemes();
    // European punctuation is taken out here; the marks of that kind that are allowed are listed
    // by hand for each side below.
    const CGridSet marks = JapaneseMarkGraphemes() | (CjkPunctuationGraphemes() - EuropeanPunctuationGraphemes());
    std::optional<CTokenForm> form = CWordModel::Describe();
    // Marks that neither open nor close stay in both sets, so they may stand on either side of a
    // word.
    form->alphabets.Leading() = GetCharacters(marks - closing) | Vsk::CUnicodeSet(u"\"'([");
    form->alphabets.Trailing() = GetCharacters(marks - opening) | Vsk::CUnicodeSet(u"\"'.,:;!?)]");
    form->alphabets.Body() |= GetCharacters(EnclosedSymbolGraphemes() | VerticalDashGraphemes() | DashGraphemes());
    if (const Vsk::CUnicodeSet* extended = GetExtendedCjkAlphabet(GetLanguageId()))
        form->alphabets.Body() |= *extended;
    return form;
}

void CCjkWordModel::OnInitialized()
{
    AddGuide(std::make_unique<CCjkWordGLDModel>(*this));
    // The base class adds a dictionary guide if it can get a machine; the short-run guide is there
    // in either case.
    CWordModel::OnInitialized();
}

bool CCjkWordModel::AcceptsFragment(const CContextVariant& variant) const
{
    for (int i = 1; i < variant.LetterCount(); ++i)
        if (variant.StartsGroup(i)
            && AreHalvesOfDoubleMark(variant.letters[i - 1].grapheme, variant.letters[i].grapheme))
            return false;
    return CModel::AcceptsFragment(variant);
}

} // namespace Kestrel
