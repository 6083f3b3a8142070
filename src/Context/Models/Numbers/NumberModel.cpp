#include "Context/Models/Numbers/NumberModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Context/Variants/CharacterPairSet.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

std::optional<CTokenForm> CNumberModel::Describe()
{
    if (!Analyzer().HasActiveNaturalLanguage())
        return std::nullopt;
    CTokenForm form{ .innerCharacters = CharacterSets::NumberPunctuation(),
                     .allowsAdjacentInnerCharacters = true,
                     .punctuation = GetNumberPunctuation(),
                     .isFixedToMainLanguage = true,
                     .followsMainLanguage = true };
    AddSigns(form);
    const Vsk::CUnicodeSet digits = ReadsThaiDigits() ? DigitCharacters() | ThaiDigitCharacters() : DigitCharacters();
    form.alphabets.Body() = digits | "UNKNOWN"_symbols;
    form.alphabets.Body(ScriptPosition::Superscript) = digits;
    return form;
}

void CNumberModel::OnInitialized()
{
    // A number in Thai text is written in one family of digits.
    AddGuide(std::make_unique<CDigitsWordGLDModel>(*this, false, ReadsThaiDigits() ? &DigitCharacters() : nullptr));
    if (ReadsThaiDigits())
        AddGuide(std::make_unique<CDigitsWordGLDModel>(*this, true, &ThaiDigitCharacters()));
}

bool CNumberModel::ReadsThaiDigits() const
{
    return Analyzer().AllLanguages().Has("Thai"_language);
}

void CNumberModel::AddSigns(CTokenForm& form) const
{
    const CTextLanguages& text = Analyzer().TextLanguage();
    Vsk::CUnicodeSet& leading = form.alphabets.Leading();
    Vsk::CUnicodeSet& trailing = form.alphabets.Trailing();
    leading = form.punctuation->leading.GetCharacters() & (text.interwordPunctuation | "# +-"_symbols);
    trailing = form.punctuation->trailing.GetCharacters() & text.interwordPunctuation;
    leading |= text.extraLeadingPunctuation;
    trailing |= text.extraTrailingPunctuation;
    for (const CBaseLanguage& language : text.languages) {
        if (language.isNatural) {
            leading |= language.leadingPunctuation;
            trailing |= language.trailingPunctuation;
        }
    }
}

bool CNumberModel::AcceptsFragment(const CContextVariant& variant) const
{
    return CModel::AcceptsFragment(variant)
           && (AllStandAt(variant.letters, ScriptPosition::Normal)
               || AllStandAt(variant.letters, ScriptPosition::Superscript));
}

void CNumberModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, [this](const CContextVariant& variant) { return IsNumber(variant); });
}

bool CNumberModel::IsNumber(const CContextVariant& variant) const
{
    const std::span<const CLetter> word = variant.Word();
    if (!AnyOffers(word, DigitCharacters()) && !AnyOffers(word, ThaiDigitCharacters()))
        return false;
    if (word.front().Position() == ScriptPosition::Superscript && variant.WordLength() != variant.LetterCount())
        return false;
    const auto isUnread = [](const CLetter& letter) { return letter.Offers(Unicode::UnknownSymbol); };
    if (3 * std::ranges::count_if(word, isUnread) > variant.WordLength())
        return false;
    return std::ranges::adjacent_find(
               word,
               [this](const CLetter& left, const CLetter& right) { return AreImplausibleSeparators(left, right); })
           == word.end();
}

bool CNumberModel::AreImplausibleSeparators(const CLetter& left, const CLetter& right) const
{
    if (!left.IsConfinedTo(InnerCharacters()) || !right.IsConfinedTo(InnerCharacters()))
        return false;
    return left.cell->Has(CellFlag::InkAtEnd) || right.cell->Has(CellFlag::InkAtStart)
           || GeometricSymbolGrids().Has(left.cell->TopGrapheme())
           || GeometricSymbolGrids().Has(right.cell->TopGrapheme())
           || !NumberPunctuationPairs().HasAnyPair(left.alternatives, right.alternatives);
}

std::optional<CTokenForm> CArabicNumberModel::Describe()
{
    CTokenForm form{ .punctuation = GetNumberPunctuation(), .speaksForLanguage = true };
    const CTextLanguages& text = Analyzer().TextLanguage();
    Vsk::CUnicodeSet& leading = form.alphabets.Leading();
    Vsk::CUnicodeSet& trailing = form.alphabets.Trailing();
    leading = form.punctuation->leading.GetCharacters() & text.interwordPunctuation;
    trailing = form.punctuation->trailing.GetCharacters() & text.interwordPunctuation;
    for (const CBaseLanguage& language : text.languages) {
        // Digits run from left to right, so the punctuation of a right-to-left language changes sides.
        if (language.isNatural) {
            leading |= language.isRightToLeft ? language.trailingPunctuation : language.leadingPunctuation;
            trailing |= language.isRightToLeft ? language.leadingPunctuation : language.trailingPunctuation;
        }
    }
    form.alphabets.Body() = DigitCharacters() | ArabicDigitCharacters() | "UNKNOWN"_symbols;
    return form;
}

bool CArabicNumberModel::AcceptsFragment(const CContextVariant& variant) const
{
    return CModel::AcceptsFragment(variant) && AllStandAt(variant.letters, ScriptPosition::Normal);
}

void CArabicNumberModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, [](const CContextVariant& variant) {
        return AnyOffers(variant.Word(), DigitCharacters()) != AnyOffers(variant.Word(), ArabicDigitCharacters());
    });
}

} // namespace Kestrel
