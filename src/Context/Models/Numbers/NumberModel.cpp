#include "Context/Models/Numbers/NumberModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Context/Variants/CharacterPairSet.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

bool CNumberModel::InitializeAlphabets()
{
    if (!Analyzer().HasActiveNaturalLanguage())
        return false;
    FollowMainLanguage();
    isFixedToMainLanguage_ = true;
    InitializeSigns();

    const bool hasThai = Analyzer().AllLanguages().Has("Thai"_language);
    const Vsk::CUnicodeSet digits = hasThai ? DigitCharacters() | ThaiDigitCharacters() : DigitCharacters();
    alphabets_.Body() = digits;
    alphabets_.Body().Add(Unicode::UnknownSymbol);
    alphabets_.Body(ScriptPosition::Superscript) = digits;
    innerCharacters_ = CharacterSets::NumberPunctuation();
    allowsAdjacentInnerCharacters_ = true;
    const bool isUseful = CModel::InitializeAlphabets();

    // A number in Thai text is written in one family of digits.
    guides_.push_back(std::make_unique<CDigitsWordGLDModel>(*this, false, hasThai ? &DigitCharacters() : nullptr));
    if (hasThai)
        guides_.push_back(std::make_unique<CDigitsWordGLDModel>(*this, true, &ThaiDigitCharacters()));
    return isUseful;
}

void CNumberModel::InitializeSigns()
{
    UseNumberPunctuation();
    const CTextLanguages& text = Analyzer().TextLanguage();
    Vsk::CUnicodeSet& leading = alphabets_.Leading();
    Vsk::CUnicodeSet& trailing = alphabets_.Trailing();
    leading = leadingPunctuation_->GetCharacters() & (text.interwordPunctuation | "# +-"_symbols);
    trailing = trailingPunctuation_->GetCharacters() & text.interwordPunctuation;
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
    if (!left.IsConfinedTo(innerCharacters_) || !right.IsConfinedTo(innerCharacters_))
        return false;
    return left.cell->Has(CellFlag::InkAtEnd) || right.cell->Has(CellFlag::InkAtStart)
           || GeometricSymbolGrids().Has(left.cell->TopGrapheme())
           || GeometricSymbolGrids().Has(right.cell->TopGrapheme())
           || !NumberPunctuationPairs().HasAnyPair(left.alternatives, right.alternatives);
}

CArabicNumberModel::CArabicNumberModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
    : CModel(analyzer, ModelClass::ArabicNumber, { &language })
{
    isRightToLeft_ = false;
}

bool CArabicNumberModel::InitializeAlphabets()
{
    speaksForLanguage_ = true;
    UseNumberPunctuation();
    const CTextLanguages& text = Analyzer().TextLanguage();
    alphabets_.Leading() = leadingPunctuation_->GetCharacters() & text.interwordPunctuation;
    alphabets_.Trailing() = trailingPunctuation_->GetCharacters() & text.interwordPunctuation;
    for (const CBaseLanguage& language : text.languages) {
        // Digits run from left to right, so the punctuation of a right-to-left language changes sides.
        if (language.isNatural) {
            alphabets_.Leading() |= language.isRightToLeft ? language.trailingPunctuation : language.leadingPunctuation;
            alphabets_.Trailing() |=
                language.isRightToLeft ? language.leadingPunctuation : language.trailingPunctuation;
        }
    }
    alphabets_.Body() = DigitCharacters() | ArabicDigitCharacters();
    alphabets_.Body().Add(Unicode::UnknownSymbol);
    return CModel::InitializeAlphabets();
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
