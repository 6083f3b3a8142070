/*
 * Describes tokens of capitals, digits and joining signs and tidies their readings. The token form
 * sets the alphabet, a fragment must have room for at least one capital, and the finished variants
 * of dotted abbreviations take in their last full stop and lose doubtful digits.
 */
#include "Context/Models/Words/AbbreviationsModel.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"

namespace Kestrel {

namespace {

// Every letter is followed by a full stop, the last of them outside the word.
bool IsDotted(const CContextVariant& variant)
{
    const int length = variant.WordLength();
    // U.S.A. arrives as a word of five letters, U.S.A, with the last stop behind it. The word must
    // not reach the end of the variant, since the loop below also reads the letter at wordEnd.
    if (length < 3 || length % 2 == 0 || variant.wordEnd == variant.LetterCount())
        return false;
    for (int i = 0; i <= length; ++i)
        if (variant.letters[variant.wordStart + i].Offers(u'.') != (i % 2 == 1))
            return false;
    return true;
}

} // namespace

std::optional<CTokenForm> CAbbreviationsModel::Describe()
{
    CTokenForm form{ .takesLanguagePunctuation = true };
    // No word starts with a hard or a soft sign.
    const Vsk::CUnicodeSet initials = (SingleLanguage()->letters & LettersSets::UppercaseLetters()) - "_Ъ _Ь"_symbols;
    form.alphabets.Body() = initials | DigitCharacters() | CharacterSets::Separators() | "& ."_symbols;
    return form;
}

bool CAbbreviationsModel::AcceptsFragment(const CContextVariant& variant) const
{
    return CModel::AcceptsFragment(variant) && AnyOffers(variant.Word(), LettersSets::UppercaseLetters());
}

void CAbbreviationsModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    for (CContextVariant& variant : variants) {
        if (!IsDotted(variant))
            continue;
        // Widened first, so that Word() below includes the last stop.
        ++variant.wordEnd;
        for (CLetter& letter : variant.Word())
            if (!letter.IsConfinedTo(DigitCharacters()) && !letter.cell->Has(CellFlag::HelveticaOne))
                letter.Remove(DigitCharacters());
    }
}

} // namespace Kestrel
