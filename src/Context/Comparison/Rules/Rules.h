// The rules by which readings are compared, a table for each topic. A bonus rates one reading, a compare weighs two.
#pragma once

#include "Context/Comparison/DiffComparator.h"

#include <span>

namespace Kestrel::Rules {

std::span<const BonusRule> PunctuationBonuses();
std::span<const BonusRule> LanguageBonuses();
std::span<const BonusRule> ShapeBonuses();
std::span<const BonusRule> StructuralBonuses();
std::span<const BonusRule> IntegralBonuses();

std::span<const PairRule> LanguageCompares();
std::span<const PairRule> ShapeCompares();
std::span<const PairRule> LetterDigitCompares();
std::span<const PairRule> TieBreakers();

std::span<const StretchRule> CutCompares();
std::span<const StretchRule> LetterPairCompares();
std::span<const StretchRule> StructuralCompares();

// Rules that serve in more than one table.
int LanguageBonus(const CRuleScope& scope, const CComparisonRecord& record);
int BadTranslationBonus(const CRuleScope& scope, const CComparisonRecord& record);
int RomanNumbersCompare(const CRuleScope& scope, const CComparisonRecord& a, const CComparisonRecord& b);
int RightLangCompare(const CRuleScope& scope, const CComparisonRecord& a, const CComparisonRecord& b);
int ListingLetterDigitCompare(const CRuleScope& scope, const CComparisonRecord& a, const CComparisonRecord& b);

// Makes a comparison of a rule that says how much speaks for its first reading against its second.
template <int (*Favours)(const CRuleScope&, const CComparisonRecord&, const CComparisonRecord&)>
int BothWays(const CRuleScope& scope, const CComparisonRecord& a, const CComparisonRecord& b)
{
    return Favours(scope, a, b) - Favours(scope, b, a);
}

template <int (*Favours)(const CRuleScope&, const CStretch&, const CStretch&)>
int BothWays(const CRuleScope& scope, const CStretch& a, const CStretch& b)
{
    return Favours(scope, a, b) - Favours(scope, b, a);
}

inline bool IsRaised(const CLetter& letter)
{
    return letter.Position() == ScriptPosition::Superscript;
}

inline bool IsOnLine(const CLetter& letter)
{
    return letter.Position() == ScriptPosition::Normal;
}

} // namespace Kestrel::Rules
