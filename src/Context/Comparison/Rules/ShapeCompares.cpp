// Choices between two whole readings by the evidence of their cells.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/CompositeTable.h"

namespace Kestrel::Rules {

namespace {

using Record = CComparisonRecord;

// A positive result favours the first reading, here the one whose context is sure when the other's
// is not. The lead is 5, or 1 on a numeric line. A reading without a context does not count as
// guessed, and two guessed ones cancel out.
int LetterHeightCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    const auto isGuessed = [](const Record& record) { return record.context && !record.context->isSure; };
    return (isGuessed(b) - isGuessed(a)) * (scope.IsNumericLine() ? 1 : 5);
}

// A word starts with "I" at the start of a sentence and with "l" elsewhere, unless the dictionary knows both.
int SmallLOverCapitalI(const CRuleScope& scope, const Record& small, const Record& capital)
{
    if (!small.variant->Word().front().IsOnly(u'l') || !capital.variant->Word().front().IsOnly(u'I'))
        return 0;
    // A dictionary word that begins with the stick shape and goes on with more than capitals and
    // caseless characters. When both readings are such words, the dictionary supports each of them
    // and the rule stays neutral.
    const auto isStickLedWord = [](const CContextVariant& variant) {
        return variant.IsDictionaryWord() && variant.Word().front().grapheme == "|"_grid
               && !AllOffer(variant.Word().subspan(1), LetterCaseSet(CaseMask::UpperOrCaseless));
    };
    if (isStickLedWord(*small.variant) && isStickLedWord(*capital.variant))
        return 0;
    // After a sentence end this speaks against the small letter, elsewhere for it. BothWays turns
    // the sign when the readings come in the other order.
    return scope.fragment.FollowsSentenceEnd() ? -1 : 1;
}

// The inverted exclamation mark descends, and an "i" does not.
int SpanishExclamation(const CRuleScope& scope, const Record& exclaimed, const Record& other)
{
    // The mark is the letter just before the word. When the word starts at 0 there is none, and
    // the index is held at the first letter.
    const CLetter& mark = exclaimed.variant->letters[std::max(exclaimed.variant->wordStart - 1, 0)];
    const CLetter& letter = other.variant->Word().front();
    // Both readings must see the same cell, and neither may offer the character of the other.
    // Otherwise the dispute is not between these two characters.
    const bool isContested = mark.cell == letter.cell && mark.grapheme == "!1"_grid && letter.grapheme == "i"_grid
                             && mark.Offers(u'¡') && !mark.Offers(u'i') && letter.Offers(u'i') && !letter.Offers(u'¡');
    // Up to a fifth of the x-height, but at least 2 pixels, does not count as a descent. At an
    // x-height of 30 a mark that descends 6 or less costs its reading 2.
    return isContested && mark.cell->Summary().descent <= std::max(scope.fragment.XHeight() / 5, 2) ? -2 : 0;
}

// What speaks for letter `index` being a script, where `plain` has an ordinary character.
int ScriptOverMark(const CContextVariant& scripted, const CContextVariant& plain, int index)
{
    const CLetter& letter = scripted.letters[index];
    // A neighbour that has the same script position in both readings backs this letter up. It is
    // worth 3 when the letter lies outside the word in both readings and 0 otherwise, and it ends
    // the search before the test for marks.
    for (const int side : { index - 1, index + 1 }) {
        if (0 <= side && side < scripted.LetterCount() && scripted.letters[side].Position() == letter.Position()
            && plain.letters[side].Position() == letter.Position()) {
            const bool isOutside = index < std::min(scripted.wordStart, plain.wordStart)
                                   || index >= std::max(scripted.wordEnd, plain.wordEnd);
            return isOutside ? 3 : 0;
        }
    }
    const GridId mark = plain.letters[index].grapheme;
    // Without such a neighbour, a small script may be a misread mark: a raised one is checked
    // against the high marks, a lowered one against the low marks. It costs 5 only when the letter
    // is inside the word in both readings.
    const bool looksLikeMark = IsRaised(letter) ? HighMarkGrids().Has(mark) && ConfusableGrids2().Has(letter.grapheme)
                                                : LowMarkGrids().Has(mark) && ConfusableGrids1().Has(letter.grapheme);
    return looksLikeMark && scripted.IsInWord(index) && plain.IsInWord(index) ? -5 : 0;
}

int PunctIndexCompare(const CRuleScope&, const Record& first, const Record& second)
{
    constexpr Vsk::CFlags<ModelClass> WordLike{ ModelClass::Emergency, ModelClass::UnmodelWord, ModelClass::Word };
    const CContextVariant& a = *first.variant;
    const CContextVariant& b = *second.variant;
    // Letters are matched by index, so both readings need the same count.
    if (a.LetterCount() != b.LetterCount() || !a.model->IsAny(WordLike) || !b.model->IsAny(WordLike))
        return 0;
    int sum = 0;
    // Steps to the later of the two next groups, so that a group in either reading is passed as a
    // whole.
    for (int i = 0; i < a.LetterCount(); i = std::max(a.NextGroup(i), b.NextGroup(i)))
        if (IsOnLine(a.letters[i]) != IsOnLine(b.letters[i]))
            sum += IsOnLine(b.letters[i]) ? ScriptOverMark(a, b, i) : -ScriptOverMark(b, a, i);
    return sum;
}

// Two tall "I" are a Roman two, not a small "n".
int RomanII(const CRuleScope& scope, const Record& roman, const Record& other)
{
    const std::vector<CLetter>& pair = roman.variant->letters;
    if (pair.size() != 2 || other.variant->LetterCount() != 1 || !roman.variant->model->Is(ModelClass::RomanNumber))
        return 0;
    const GridId whole = other.variant->letters[0].cell->TopGrapheme();
    // The largest of the three heights sets the strictest bar for a tall letter. With 30, the
    // ascent must be over 40.
    const int height =
        std::max({ scope.fragment.ReferenceHeight(), scope.ReferenceHeight(roman), scope.ReferenceHeight(other) });
    const auto isTallI = [&](const CLetter& letter) {
        return letter.cell->TopGrapheme() == "I"_grid && 3 * letter.cell->Summary().ascent > 4 * height;
    };
    // The single cell must itself look like two stems, and both cells of the pair must be tall.
    // One tall stick is not enough.
    return (whole == "||"_grid || DoubleStemLetterGrids().Has(whole)) && std::ranges::all_of(pair, isTallI) ? 4 : 0;
}

// What fully reliable user patterns say for `x` against `y`.
int CachePreference(const CRecVariant& x, const CRecVariant& y)
{
    // There is something to weigh only if both variants come from the cache with different grids
    // and different patterns.
    if (!x.Has(VariantFlag::Cache) || !y.Has(VariantFlag::Cache) || x.grid == y.grid
        || x.cache.patternId == y.cache.patternId)
        return 0;
    const bool isXReliable = FindCachedLabel(x).value_or(CCachedLabel{}).isFullyReliable;
    const bool isYReliable = FindCachedLabel(y).value_or(CCachedLabel{}).isFullyReliable;
    const int lead = x.cache.confidence - y.cache.confidence;
    // Two reliable patterns are weighed by half the difference in confidence: 80 against 70 gives
    // 5. A lead of 4 or less either way falls through to the tests below, which need more than 5,
    // and ends as 0.
    if (isXReliable && isYReliable && std::abs(lead) > 4)
        return lead / 2;
    // A single reliable pattern gives a fixed 3 to its own side, provided its confidence is over
    // 50 and it leads by more than 5.
    if (isXReliable && x.cache.confidence > 50 && lead > 5)
        return 3;
    return isYReliable && y.cache.confidence > 50 && lead < -5 ? -3 : 0;
}

// Whether the first letter can be what an underline left of the second one.
bool MayHaveLostPart(const CRuleScope& scope, GridId first, GridId second)
{
    // Holds only on underlined lines, and only when the composite table has an entry that links
    // the two shapes.
    return scope.lineFlags.Has(TextType::Underline) && CCompositeTable::Get().Find(second, first) != nullptr;
}

// Where the two readings share a cell, a best variant that the classifiers vouch for is not given up lightly.
int ApprovedFirstVariants(const CRuleScope& scope, const Record& record, const Record& other)
{
    constexpr int MinWidthForCache = 11;
    return SumOverCells(other.variant->letters, [&](const CLetter& second) {
        // Only a lower variant in the other reading can show that a best one was given up.
        if (second.variantIndex == 0)
            return 0;
        // Readings may be cut differently, so letters are matched by their cell and not by their
        // index.
        const auto first = std::ranges::find(record.variant->letters, second.cell, &CLetter::cell);
        if (first == record.variant->letters.end() || first->variantIndex != 0
            || MayHaveLostPart(scope, first->grapheme, second.grapheme))
            return 0;
        const bool isWide = second.cell->Box().Width() >= MinWidthForCache;
        // Approval of the cell gives 3 to the reading that keeps the best variant. The cache is
        // asked about the lower variant, so its support is subtracted: approval with a cache
        // preference of 3 for the lower one gives 0. Narrow cells rely on the approval alone.
        return 3 * second.cell->Has(CellFlag::OmnifontApproved)
               - (isWide ? CachePreference(second.Chosen(), first->Chosen()) : 0);
    });
}

} // namespace

// BothWays wraps the rules that argue for one side only. LetterHeightCompare and PunctIndexCompare
// already change sign when the readings are swapped, and wrapping them would double their weight.
std::span<const PairRule> ShapeCompares()
{
    static constexpr PairRule Table[] = {
        LetterHeightCompare, BothWays<SmallLOverCapitalI>,    BothWays<SpanishExclamation>, PunctIndexCompare,
        BothWays<RomanII>,   BothWays<ApprovedFirstVariants>,
    };
    return Table;
}

} // namespace Kestrel::Rules
