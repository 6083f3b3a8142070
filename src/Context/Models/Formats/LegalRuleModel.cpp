/*
 * Recognises references to rules of law: an optional number followed by subdivisions in
 * parentheses. AcceptsFragment looks for one closed pair of parentheses, and ReadRule then checks
 * each reading from the first parenthesis on, narrowing its letters as it goes. A reading that
 * fails halfway may be partly narrowed, but KeepIf drops it.
 */
#include "Context/Models/Formats/LegalRuleModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

namespace {

// One character in parentheses.
constexpr int SubdivisionLength = 3;
constexpr int MaxSubdivisionCount = 3;

const Vsk::CUnicodeSet& SubdivisionLetters()
{
    return "a b c d e f g h A B C D E F G H"_symbols;
}

bool ReadSubdivision(std::span<CLetter> letters, const Vsk::CUnicodeSet& names)
{
    return Keep(letters[0], "("_symbols) && Keep(letters[1], names) && Keep(letters[2], ")"_symbols);
}

bool ReadRuleNumber(std::span<CLetter> letters)
{
    // An empty number is allowed, as in (a)(1), and must be tested before front and back are read.
    // Both ends must be digits, so a period can stand only inside, as in 4.12.
    return letters.empty()
           || (Keep(letters.front(), DigitCharacters()) && Keep(letters.back(), DigitCharacters())
               && Keep(letters, "0 1 2 3 4 5 6 7 8 9 ."_symbols));
}

bool ReadRule(CContextVariant& variant)
{
    const int open = FindOffering(variant, variant.wordStart, variant.wordEnd, u'(');
    const std::span<CLetter> tail = variant.Letters(open, variant.wordEnd);
    // In 12(b)(6)(d) the tail starts at 2 and has 9 letters, which makes 3 subdivisions. In
    // 12(b)(10) it has 7, not a multiple of 3, so subdivisions of two digits are rejected.
    const int count = static_cast<int>(tail.size()) / SubdivisionLength;
    if (tail.size() % SubdivisionLength != 0 || count == 0 || count > MaxSubdivisionCount || (count == 1 && open == 0))
        return false;
    // Letters and digits take turns.
    for (int i = 0; i < count; ++i)
        if (!ReadSubdivision(tail.subspan(i * SubdivisionLength),
                             i % 2 == 0 ? SubdivisionLetters() : DigitCharacters()))
            return false;
    return ReadRuleNumber(variant.Letters(variant.wordStart, open));
}

} // namespace

std::optional<CTokenForm> CLegalRuleModel::Describe()
{
    if (!Analyzer().HasActiveNaturalLanguage() || !EnglishLanguages().Has(GetLanguageId()))
        return std::nullopt;
    CTokenForm form{ .takesLanguagePunctuation = true, .isFixedToMainLanguage = true };
    form.alphabets.Body() = SubdivisionLetters();
    form.alphabets.Body().Add(u"0123456789().");
    return form;
}

bool CLegalRuleModel::AcceptsFragment(const CContextVariant& variant) const
{
    // Starting at 3 puts the opening parenthesis at index 1 or later, so a fragment that is just
    // (a) is not accepted.
    for (int close = SubdivisionLength; close < variant.LetterCount(); ++close)
        if (variant.letters[close].Offers(u')') && variant.letters[close - 2].Offers(u'('))
            return CModel::AcceptsFragment(variant);
    return false;
}

void CLegalRuleModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, ReadRule);
}

} // namespace Kestrel
