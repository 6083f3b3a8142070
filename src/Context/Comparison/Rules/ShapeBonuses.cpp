// Penalties for letters whose cells do not look or sit as their characters should.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Comparison/WrongCuts.h"
#include "Context/Geometry/GeometryAnalyzer.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LayerReadings.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

int TranslationGeometryBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    // The height carried from the left must be trusted, and so must that of the reading's own
    // context if it has one.
    const bool isHeightTrusted =
        scope.leftContext.IsCarriedHeightTrusted() && (!record.context || record.context->isCarriedHeightTrusted);
    // Stacked marks switch the rule off altogether, black-letter text only when the height is not
    // trusted.
    if (scope.lineFlags.Has(TextType::StackedMarks) || (scope.lineFlags.Has(TextType::Gothic) && !isHeightTrusted))
        return 0;
    const int height = scope.ReferenceHeight(record);
    const int offset = scope.fragment.StrokeOffset();
    // The analyzer needs a height above 0 once the stroke offset is taken off. Comparing with the
    // larger of the offset and 0 also turns away a zero height when the offset is negative. A
    // height of 20 with an offset of 2 is judged as 18.
    return height > std::max(offset, 0)
               ? -CGeometryAnalyzer(*record.variant, height - offset, scope.lineFlags).TranslationPenalty()
               : 0;
}

// Measures against the fragment's own x-height, not the reference height of the reading, so it
// needs no trust in the context. A height that is not positive after the offset gives 0.
int LocalGeometryBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const int height = scope.fragment.XHeight() - scope.fragment.StrokeOffset();
    return height > 0 ? -CGeometryAnalyzer(*record.variant, height, scope.lineFlags).LocalPenalty() : 0;
}

// Rates a single reading, so it belongs in the table of bonuses and not among the compares.
int XTextTranslationsCompare(const CRuleScope&, const CComparisonRecord& record)
{
    return -GetTextLayerPenalty(*record.variant);
}

// The ones of this font have flags, so a plain stick is none.
int HelveticOneBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const std::vector<CLetter>& letters = record.variant->letters;
    // Nothing is charged without a known aspect for the digit one, or when the reading itself
    // already holds a flagged one.
    if (scope.leftContext.shapes.digitOneAspect == 0 || std::ranges::any_of(letters, &CLetter::IsFlaggedOne))
        return 0;
    // Each letter must pass all the tests to cost 5: a stick shape other than the grid of the
    // digit, no other character than "1" to offer, and a box too narrow for the ones seen so far.
    return -5 * std::ranges::count_if(letters, [&](const CLetter& letter) {
        return StickGrids().Has(letter.grapheme) && letter.grapheme != "1"_grid && letter.IsOnly(u'1')
               && scope.leftContext.shapes.IsTooNarrowForOne(letter.Aspect());
    });
}

int BadCacheCaseBonus(const CRuleScope&, const CComparisonRecord& record)
{
    return -3
           * std::ranges::count_if(
               record.variant->letters,
               [](const CLetter& letter) {
                   // Sticks are left out, and so are letters without a cached case. One
                   // alternative of the cached case is enough to avoid the charge of 3.
                   return letter.CachedCase() != Unicode::SymbolCase::None
                          && !StickLikeGrids().Has(letter.Chosen().grid)
                          && !letter.Offers(LetterCaseSet(letter.CachedCase()));
               });
}

// The same pattern stood for another character before, and the cache is less sure of it than the other classifiers.
int BadCacheTranslationsBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    int conflicts = 0;
    for (int i = 0; i < variant.LetterCount(); ++i) {
        const CLetter& letter = variant.letters[i];
        // The cached label is consulted only for an unambiguous letter whose cache confidence is
        // below its overall quality.
        if (letter.IsAmbiguous() || letter.Chosen().cache.confidence >= letter.Quality())
            continue;
        const std::optional<CCachedLabel> label = FindCachedLabel(letter.Chosen());
        if (!label || label->character == 0)
            continue;
        const char16_t now = letter.Character();
        const char16_t before = label->character;
        // For the same letter apart from case, a change of case or of small capitals is one
        // conflict: "A" before and "a" now adds 1, and both changes together still add 1.
        if (Unicode::AreCaseInsensitiveEqual(now, before, letter.language, variant.PositionInWord(i)))
            conflicts += now != before || label->isSmallCaps != variant.IsSmallCaps();
        else if (now == u'0')
            conflicts += !scope.isRanking && !variant.model->Is(ModelClass::Number);
        else if (before == u'0')
            conflicts += !variant.model->IsAny({ ModelClass::Word, ModelClass::DualLangWord });
    }
    return -2 * conflicts;
}

// Roman shapes in black-letter text.
int MixedGothicBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    if (!scope.lineFlags.Has(TextType::Gothic))
        return 0;
    // Each cell whose grapheme has no omnifont patterns for the flags of this line costs 2.
    return SumOverCells(record.variant->letters, [&](const CLetter& letter) {
        return HasOmnifontPatterns(letter.grapheme, scope.lineFlags) ? 0 : -2;
    });
}

// Passes the whole range of letters, so the cuts are summed over the full reading and not over a
// stretch of it.
int IntegralCutBonus(const CRuleScope&, const CComparisonRecord& record)
{
    return -SumCutPenalties(*record.variant, 0, record.variant->LetterCount());
}

int IntegralDotsBonus(const CRuleScope&, const CComparisonRecord& record)
{
    return GetDotsLead(*record.variant, 0, record.variant->LetterCount(), Rivals::Readings);
}

// Letters off the line are those left after subtracting the ones on it, and raised and lowered
// ones cost the same 2.
int SuperscriptBonus(const CRuleScope&, const CComparisonRecord& record)
{
    return -2 * (record.variant->LetterCount() - std::ranges::count_if(record.variant->letters, IsOnLine));
}

int BadEmergencyWordBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    // More than half of the letters must be unknown. The halving rounds down, so 3 of 5 are
    // enough, while 2 of 4 are not.
    return variant.model->Is(ModelClass::Emergency) && variant.unknownCount > variant.LetterCount() / 2 ? -1000 : 0;
}

} // namespace

std::span<const BonusRule> ShapeBonuses()
{
    static constexpr BonusRule Table[] = {
        HelveticOneBonus,    BadCacheCaseBonus,        BadCacheTranslationsBonus, MixedGothicBonus,
        BadTranslationBonus, TranslationGeometryBonus, LocalGeometryBonus,        XTextTranslationsCompare,
    };
    return Table;
}

// Kept apart from the table above so that a caller can ask for these rules by themselves.
std::span<const BonusRule> IntegralBonuses()
{
    static constexpr BonusRule Table[] = { IntegralCutBonus, IntegralDotsBonus, SuperscriptBonus,
                                           BadEmergencyWordBonus };
    return Table;
}

} // namespace Kestrel::Rules
