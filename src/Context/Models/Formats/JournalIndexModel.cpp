/*
 * Recognises journal citations made of a year, a volume and a range of pages. AcceptsFragment
 * turns away fragments that are too short or offer no colon or hyphen, and IsCitation later checks
 * the order of the parts in each finished reading. It only tests and does not narrow the letters.
 */
#include "Context/Models/Formats/JournalIndexModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

namespace {

// The shortest citation that fits has one digit in each part after the year, as in 1998;1:1-2.
constexpr int MinCitationLength = 10;
constexpr int YearLength = 4;

bool IsCitation(const CContextVariant& variant)
{
    if (variant.WordLength() < MinCitationLength)
        return false;
    const auto isNumber = [&](int from, int to) {
        return from < to && AllOffer(variant.Letters(from, to), DigitCharacters());
    };
    const int end = variant.wordEnd;
    const int afterYear = variant.wordStart + YearLength;
    // The search skips the separator and one digit, so the volume cannot be empty. In
    // 1998;12:345-350 it starts at index 6 and finds the colon at 7; the search for the hyphen
    // starts at 9 and finds it at 11.
    const int colon = FindOffering(variant, afterYear + 2, end, u':');
    const int hyphen = FindOffering(variant, colon + 2, end, u'-');
    return variant.Word().front().Offers("1 2"_symbols) && isNumber(variant.wordStart, afterYear)
           && variant.letters[afterYear].Offers("; ,"_symbols) && isNumber(afterYear + 1, colon)
           && isNumber(colon + 1, hyphen) && isNumber(hyphen + 1, end);
}

} // namespace

std::optional<CTokenForm> CJournalIndexModel::Describe()
{
    if (!Analyzer().HasActiveNaturalLanguage())
        return std::nullopt;
    CTokenForm form{ .takesLanguagePunctuation = true, .isFixedToMainLanguage = true, .followsMainLanguage = true };
    form.alphabets.Body().Add(u"0123456789;,:-");
    return form;
}

bool CJournalIndexModel::AcceptsFragment(const CContextVariant& variant) const
{
    return variant.LetterCount() >= MinCitationLength && CModel::AcceptsFragment(variant) && variant.Offers(u':')
           && variant.Offers(u'-');
}

void CJournalIndexModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, IsCitation);
}

} // namespace Kestrel
