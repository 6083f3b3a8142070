/*
 * Gathers the separate rule tables into one set and hands it to the general comparator, which does
 * the ranking. Two helpers used by the rules themselves stand beside it: one recognises numbers,
 * the other adds up the penalties of the cuts inside a range of letters.
 */
#include "Context/Comparison/RasterFragmentComparator.h"

#include "Context/Comparison/Rules/Rules.h"
#include "Context/Models/Model.h"
#include "Lines/Cuts/CutHeuristics.h"

namespace Kestrel {

namespace {

template <class Rule>
std::vector<Rule> Join(std::initializer_list<std::span<const Rule>> tables)
{
    std::vector<Rule> rules;
    for (const std::span<const Rule> table : tables)
        rules.insert(rules.end(), table.begin(), table.end());
    return rules;
}

const CComparisonRules& AllRules()
{
    using namespace Rules;
    // Built on first use and shared by all comparators, which keep only a reference to it.
    static const CComparisonRules rules{
        .bonuses = Join({ PunctuationBonuses(), LanguageBonuses(), ShapeBonuses(), StructuralBonuses() }),
        .integralBonuses = Join({ IntegralBonuses() }),
        .pairs = Join({ LanguageCompares(), ShapeCompares(), LetterDigitCompares() }),
        .stretches = Join({ CutCompares(), LetterPairCompares(), StructuralCompares() }),
        .tieBreakers = Join({ TieBreakers() }),
    };
    return rules;
}

} // namespace

CRasterFragmentComparator::CRasterFragmentComparator(const CContextFragment& fragment)
    : CDiffComparator(AllRules(), fragment)
{
}

bool IsNumberWord(const CContextVariant& variant)
{
    return variant.model->IsAny({ ModelClass::Number, ModelClass::ArabicNumber });
}

int SumCutPenalties(const CContextVariant& variant, int from, int to)
{
    int sum = 0;
    // The cut before `from` is left out, so a single letter sums to 0.
    for (int i = from + 1; i < to; ++i) {
        const CLetter& left = variant.letters[i - 1];
        const CLetter& right = variant.letters[i];
        // Letters of one cell have no cut between them: for cells A, A, B only the cut from A to B
        // counts.
        if (left.cell != right.cell && left.cell->Has(CellFlag::HasImage) && right.cell->Has(CellFlag::HasImage))
            sum += GetCutPenalty(left.grapheme, right.grapheme, left.cell->Summary().endCut,
                                 right.cell->Summary().startCut);
    }
    return sum;
}

} // namespace Kestrel
