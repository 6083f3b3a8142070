// Ranks the readings of a word against each other and throws the hopeless ones away. It knows no rule of its own:
// every judgement comes from the tables of a CComparisonRules.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <limits>
#include <span>
#include <vector>

namespace Kestrel {

// A reading under comparison.
struct CComparisonRecord {
    CContextVariant* variant = nullptr;
    // In the line agreement: the assumption under which it was read, and the reading of the next word it goes with.
    std::optional<CWordContext> context;
    const CComparisonRecord* link = nullptr;
    int score = 0;
    // After ranking: how far it stands below the best record; never positive.
    int distance = 0;
};

// What every rule may look at besides the readings.
struct CRuleScope {
    const CContextAnalyzer& analyzer;
    const CContextFragment& fragment;
    const CLeftContext& leftContext;
    TextTypes lineFlags;
    // False while a single reading is rated.
    bool isRanking = false;

    // The height assumed for the record, or else the one learnt from the text; 0 when neither is known.
    int ReferenceHeight(const CComparisonRecord& record) const
    {
        return record.context ? record.context->xHeight : fragment.ReferenceHeight();
    }
    // The line lies in a table cell or holds numbers, so digits are likelier than letters.
    bool IsNumericLine() const;
    bool IsListingLine() const;
};

// The letters with which one reading covers a stretch of the line: `first` and `last` start the first and the last
// cell.
struct CStretch {
    const CComparisonRecord& record;
    const CContextVariant& variant;
    int first;
    int last;

    bool IsSingle() const { return first == last; }
    bool IsPair() const { return last == first + 1; }
    bool IsLigature() const { return IsSingle() && variant.NextGroup(first) > first + 1; }
    const CLetter& First() const { return variant.letters[first]; }
    const CLetter& Last() const { return variant.letters[last]; }
    std::span<const CLetter> Letters() const { return variant.Letters(first, last + 1); }
};

// A penalty, never positive.
using BonusRule = int (*)(const CRuleScope&, const CComparisonRecord&);
// Positive when the first reading is the better one, negative when the second is.
using PairRule = int (*)(const CRuleScope&, const CComparisonRecord&, const CComparisonRecord&);
// The same for a stretch that two readings cut differently.
using StretchRule = int (*)(const CRuleScope&, const CStretch&, const CStretch&);

struct CComparisonRules {
    std::vector<BonusRule> bonuses;
    // Further penalties that count only when whole hypotheses are compared.
    std::vector<BonusRule> integralBonuses;
    std::vector<PairRule> pairs;
    std::vector<StretchRule> stretches;
    // When all else is even, the first of these that has an opinion decides.
    std::vector<PairRule> tieBreakers;
};

// Made on the stack for the word at hand.
class CDiffComparator {
public:
    CDiffComparator(const CComparisonRules& rules, const CContextFragment& fragment);

    // Stores the variant's bonus unless that is done; stops adding penalties once they pass below `limit`.
    void CalculateBonus(CContextVariant& variant, int limit = std::numeric_limits<int>::min()) const;
    int GetIntegralEstimate(CContextVariant& variant) const;
    // Leaves the best reading, then the dictionary words, then a few of the others.
    void CompareVariants(CVariantList& variants) const;
    // Ranks and reduces the records, and marks the first letter in which the best ones disagree.
    void CompareLineVariants(std::vector<CComparisonRecord>& table) const;

private:
    struct CLimits;
    struct CVerdict {
        int margin;
        int decision;
    };
    using CTable = std::vector<CComparisonRecord>;

    const CComparisonRules& rules_;
    const CLimits& limits_;
    CRuleScope scope_;
    CRuleScope rankingScope_;

    int SumBonuses(const CRuleScope& scope, const CComparisonRecord& record, int limit) const;
    int SumStretches(const CComparisonRecord& a, const CComparisonRecord& b) const;
    CVerdict Judge(const CComparisonRecord& a, const CComparisonRecord& b) const;
    void Rank(CTable& table, int window) const;
    void Prune(CTable& table) const;
    void ReduceLineTable(CTable& table) const;
    void MarkDisagreement(CTable& table) const;
};

} // namespace Kestrel
