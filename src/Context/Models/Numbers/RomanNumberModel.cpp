/*
 * Reads a word as a Roman numeral of at most one group of tens and one of units, with an optional
 * raised ending that has to suit the value. Describe loads the endings of the language and must
 * come before FinishVariants, which drops each variant that ReadNumeral turns down. ReadNumeral
 * matches tens, then units, and passes what is left of the word to ReadEnding together with the
 * value.
 */
#include "Context/Models/Numbers/RomanNumberModel.h"

#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

namespace {

struct CNumeral {
    std::u16string_view text;
    int value = 0;
};

// The longest first.
constexpr CNumeral Tens[] = { { u"XXX", 30 }, { u"XX", 20 }, { u"X", 10 } };
constexpr CNumeral Units[] = { { u"VIII", 8 }, { u"III", 3 }, { u"VII", 7 }, { u"II", 2 }, { u"IV", 4 },
                               { u"VI", 6 },   { u"IX", 9 },  { u"I", 1 },   { u"V", 5 } };

const Vsk::CUnicodeSet& RomanDigits()
{
    return "I V X"_symbols;
}

// Letters that are raised or lowered do not count as part of a numeral. If nothing fits, the
// result has an empty text and the value 0, so the caller can add it up without a test.
CNumeral Match(std::span<const CLetter> letters, std::span<const CNumeral> numerals)
{
    for (const CNumeral& numeral : numerals)
        if (CanStartWith(letters, numeral.text)
            && AllStandAt(letters.first(numeral.text.size()), ScriptPosition::Normal))
            return numeral;
    return {};
}

// Texts in black letter print their numerals in roman type.
bool IsBlackLetter(const CLetter& letter)
{
    return "g_I g_I1 g_V g_V1 g_V2 g_X G_IJ G_V G_X"_grids.Has(letter.grapheme);
}

} // namespace

std::optional<CTokenForm> CRomanNumberModel::Describe()
{
    endings_ = GetNumberSuffixes(GetLanguageId());
    // Only endings that may be raised matter, because ReadEnding accepts nothing else after a
    // numeral.
    std::erase_if(endings_, [](const CNumberSuffix& suffix) { return !suffix.flags.Has(SuffixFlag::MayBeRaised); });
    CTokenForm form{ .takesLanguagePunctuation = true, .isFixedToMainLanguage = true };
    form.alphabets.Body() = RomanDigits();
    for (const CNumberSuffix& ending : endings_)
        form.alphabets.Body(ScriptPosition::Superscript).Add(ending.text);
    return form;
}

void CRomanNumberModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, [this](CContextVariant& variant) { return ReadNumeral(variant); });
}

bool CRomanNumberModel::ReadNumeral(CContextVariant& variant) const
{
    const CNumeral tens = Match(variant.Word(), Tens);
    // Starts after the tens, or at the beginning of the word if there are none. XXIV gives 20 and
    // 4, and V gives 0 and 5.
    const CNumeral units = Match(variant.Word().subspan(tens.text.size()), Units);
    const std::span<CLetter> numeral = variant.Word().first(tens.text.size() + units.text.size());
    if (numeral.empty()
        || (AttachedFragment()->LineFlags().Has(TextType::Gothic) && std::ranges::any_of(numeral, IsBlackLetter)))
        return false;
    // Set before the ending is read, so the count covers the numeral alone: 3 for XXI with a
    // raised "st".
    variant.builtLetterCount = static_cast<int>(numeral.size());
    const int end = variant.wordStart + variant.builtLetterCount;
    return Keep(numeral, RomanDigits())
           && (end == variant.wordEnd || ReadEnding(variant, end, tens.value + units.value));
}

bool CRomanNumberModel::ReadEnding(CContextVariant& variant, int start, int value) const
{
    const std::span<const CLetter> letters = variant.Letters(start, variant.wordEnd);
    if (!AllStandAt(letters, ScriptPosition::Superscript))
        return false;
    // The ending must fill the rest of the word exactly and suit the last digit of the value. For
    // XXI the value is 21, the digit is 1 and the English "st" fits; after XX the digit is 0 and
    // it does not.
    const auto ending = std::ranges::find_if(endings_, [&](const CNumberSuffix& suffix) {
        return suffix.text.size() == letters.size() && CanStartWith(letters, suffix.text)
               && suffix.lastDigits.find(GetDigitCharacter(value % 10)) != suffix.lastDigits.npos;
    });
    if (ending == endings_.end())
        return false;
    Write(variant, start, ending->text);
    return true;
}

} // namespace Kestrel
