/*
 * Finds words of which one end is in parentheses. A quick test of the fragment looks for a firm
 * parenthesis inside it with a partner far enough away. The finished variants are then kept if one
 * parenthesis lies just outside the word and its partner inside.
 */
#include "Context/Models/Words/ParWordModel.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Lines/Graph/ImageSplitter.h"

namespace Kestrel {

namespace {

// What looks like a parenthesis at the very edge of the line image may be a piece of something outside it.
bool IsFirm(const CLetter& letter, char16_t parenthesis)
{
    // Letters from a text layer count as firm wherever they stand.
    return letter.Offers(parenthesis)
           && ((letter.cell->StartCut().Cut().Right() > 0 && letter.cell->EndCut().Cut().Right() > 0)
               || letter.Chosen().Has(VariantFlag::TextLayer));
}

bool HasOneInside(const CContextVariant& variant, char16_t parenthesis)
{
    const int index = FindOffering(variant, variant.wordStart, variant.wordEnd, parenthesis);
    // The parenthesis may be neither the first nor the last letter of the word, and no second one
    // may follow it. In word(s) the word proper is word(s, and its parenthesis has index 4 of 0 to
    // 5.
    return index > variant.wordStart && index < variant.wordEnd - 1 && IsFirm(variant.letters[index], parenthesis)
           && !AnyOffers(variant.Letters(index + 1, variant.wordEnd), parenthesis);
}

} // namespace

std::optional<CTokenForm> CParWordModel::Describe()
{
    CTokenForm form{ .extraBodyCharacters = SingleLanguage()->ignorableLetters,
                     .innerCharacters = Vsk::CUnicodeSet(u"()"),
                     .takesLanguagePunctuation = true,
                     .speaksForLanguage = true };
    form.alphabets.Body() = SingleLanguage()->letters | "UNKNOWN"_symbols;
    return form;
}

bool CParWordModel::AcceptsFragment(const CContextVariant& variant) const
{
    const int count = variant.LetterCount();
    // The firm parenthesis is never the first or last letter of the fragment, and at least one
    // letter lies between the two. In word(s) it has index 4 and its partner 6; in (re)print it
    // has index 3 and its partner 0. Near the ends the ranges are merely empty.
    for (int i = 1; i < count - 1; ++i) {
        const CLetter& letter = variant.letters[i];
        if ((IsFirm(letter, u'(') && AnyOffers(variant.Letters(i + 2, count), u')'))
            || (IsFirm(letter, u')') && AnyOffers(variant.Letters(0, i - 1), u'(')))
            return CModel::AcceptsFragment(variant);
    }
    return false;
}

void CParWordModel::FinishVariants(CVariantList& variants) const
{
    CWordModel::FinishVariants(variants);
    KeepIf(variants, [](const CContextVariant& variant) {
        // The test of wordStart comes first because back() needs a leading part that is not empty.
        const bool opensBefore = variant.wordStart > 0 && variant.Leading().back().Offers(u'(');
        const bool closesAfter = CanStartWith(variant.Trailing(), u")");
        return (opensBefore && HasOneInside(variant, u')')) || (closesAfter && HasOneInside(variant, u'('));
    });
}

} // namespace Kestrel
