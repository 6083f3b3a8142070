/*
 * Two paths lead through this code. For one word, the readings are sorted by score, freed of
 * duplicates, pruned and ranked pairwise, and the survivors are spliced back into the caller's
 * list in their new order. For a line, the records first get their full penalties, then are
 * sorted, ranked and reduced, and the letter in which they disagree is marked. Both rank through
 * Judge, which only reads the estimate and bonus stored in a variant, so these must be in place
 * before. The sort comes before the ranking because the pairwise rules see only neighbours and
 * depend on the starting order.
 */
#include "Context/Comparison/DiffComparator.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Platform/Vsk/Sort.h"

namespace Kestrel {

struct CDiffComparator::CLimits {
    // Among the readings of a word.
    int pruneMargin;
    // Once this many readings are kept, a close score alone no longer saves another. Dictionary
    // words outside small caps are not counted.
    int pruneCapacity;
    int minimumKept;
    // Nothing is pruned until more than this many readings without the MaybeProhibited flag have
    // been seen, the current one included.
    int freeVariants;
    int keepCount;
    // Among the records of a line.
    int groupMargin;
    // Distance from the best score and number of records that bound the table of a line when it
    // holds no two groups to choose from.
    int trimMargin;
    int trimCapacity;
    bool isFax;

    // The letters of a fax are so coarse that more rivals deserve to stay.
    static const CLimits& Current()
    {
        static constexpr CLimits Ordinary{ .pruneMargin = 10,
                                           .pruneCapacity = 10,
                                           .minimumKept = 1,
                                           .freeVariants = 1,
                                           .keepCount = 4,
                                           .groupMargin = 20,
                                           .trimMargin = 2,
                                           .trimCapacity = 5,
                                           .isFax = false };
        static constexpr CLimits Fax{ .pruneMargin = 10,
                                      .pruneCapacity = 10,
                                      .minimumKept = 3,
                                      .freeVariants = 3,
                                      .keepCount = 7,
                                      .groupMargin = 40,
                                      .trimMargin = 40,
                                      .trimCapacity = 7,
                                      .isFax = true };
        // Both sets have static storage, so the reference kept by a comparator stays valid for its
        // whole life.
        return CurrentParams().blockTextType.Has(TextType::Fax) ? Fax : Ordinary;
    }
};

namespace {

using CTable = std::vector<CComparisonRecord>;

// Highest score first. Ties are ordered by the reading itself, which puts equal readings of equal
// score side by side, where RemoveEqualNeighbours can find them.
void SortByScore(CTable& table)
{
    Vsk::SortByRule(
        table,
        [](const CComparisonRecord& a, const CComparisonRecord& b) {
            return a.score != b.score ? a.score > b.score : CContextVariant::Compare(*a.variant, *b.variant) > 0;
        });
}

bool AreEqualReadings(const CComparisonRecord& a, const CComparisonRecord& b)
{
    return CContextVariant::Compare(*a.variant, *b.variant) == 0;
}

// Of two equal neighbours, the one that the search found first stays.
void RemoveEqualNeighbours(CTable& table)
{
    // Going backwards keeps the smaller indices valid after an erase, and the survivor of a pair
    // meets the next one up. Three equal neighbours with ordinals 5, 2, 7 lose 7 first, then 5,
    // and 2 remains.
    for (int i = std::ssize(table) - 1; i > 0; --i)
        if (AreEqualReadings(table[i - 1], table[i]))
            table.erase(table.begin() + (table[i - 1].variant->ordinal > table[i].variant->ordinal ? i - 1 : i));
}

void RemoveRepeatedContinuations(CTable& table)
{
    // The table is already ranked, so the copy that stays is the better placed one. The same
    // reading with a different link is another path through the line and is kept.
    for (auto record = table.begin(); record != table.end(); ++record) {
        const auto repeats = [&](const CComparisonRecord& later) {
            return later.link == record->link && AreEqualReadings(later, *record);
        };
        table.erase(std::remove_if(record + 1, table.end(), repeats), table.end());
    }
}

// The best record for each x-height, down to `minimumScore`. Of those without one, it is the best for each
// reading; otherwise the tables of a line would double with every word.
CTable BestOfEachHeight(const CTable& table, int minimumScore)
{
    CTable taken;
    for (const CComparisonRecord& record : table) {
        if (record.variant->Score() < minimumScore)
            break;
        // Every record that gets here must carry a context; only the line agreement fills it in.
        const int height = record.context->xHeight;
        const auto covers = [&](const CComparisonRecord& better) {
            // With heights 20, 20, 0, 0, 0 and the last three reading "cat", "cot", "cat", what
            // stays is the first 20, the first "cat" and "cot".
            return better.context->xHeight == height && (height != 0 || AreEqualReadings(better, record));
        };
        if (std::ranges::none_of(taken, covers))
            taken.push_back(record);
    }
    return taken;
}

bool SaysTheSame(const CContextVariant& rival, const CContextVariant& best)
{
    return std::ranges::equal(
        rival.letters, best.letters,
        [](const CLetter& a, const CLetter& b) {
            // The test is one-sided: a rival letter offering only "o" agrees with a best letter
            // offering "o" and "0", but not the other way round. Readings of different length are
            // unequal from the start.
            return a.alternatives.find_first_not_of(b.alternatives) == std::u16string::npos;
        });
}

int FirstDifference(const CContextVariant& best, const CContextVariant& rival)
{
    // Only the common length is compared. For "cat" against "cats" no difference turns up, and the
    // caller turns the huge result into the last letter of each record.
    for (int i = 0; i < std::min(best.LetterCount(), rival.LetterCount()); ++i)
        if (!rival.letters[i].Offers(best.GetSingleCharacter(i)))
            return i;
    return std::numeric_limits<int>::max();
}

// Nothing when the difference is too slight to doubt a letter for.
std::optional<LetterFlag> DisputeMark(const CContextVariant& best, const CContextVariant& rival, bool hasDictionary)
{
    // Two word models, at least one with more than one built letter, are a real dispute, and the
    // mark tells whether a dictionary was there to weigh them.
    if (best.model->Is(ModelClass::Word) && rival.model->Is(ModelClass::Word)
        && std::max(best.builtLetterCount, rival.builtLetterCount) > 1)
        return hasDictionary ? LetterFlag::DisputedByDictionaryWord : LetterFlag::Disputed;
    // Readings of different length are disputed in any case. At equal length a dictionary, more
    // than two built letters in the best reading, or two models alike in being format models or
    // not is enough to drop the matter.
    if (best.LetterCount() == rival.LetterCount()
        && (hasDictionary || best.builtLetterCount > 2 || best.model->IsFormatModel() == rival.model->IsFormatModel()))
        return std::nullopt;
    return LetterFlag::Disputed;
}

void MoveToEnd(const CContextVariant* variant, CVariantList& from, CVariantList& to)
{
    // Splicing relinks the node instead of copying the reading, so the pointers in the table stay
    // good. The variant must still be in `from`, hence each one may be moved only once.
    to.splice(to.end(), from,
              std::ranges::find(
                  from, variant, [](const CContextVariant& v) { return &v; }));
}

} // namespace

bool CRuleScope::IsNumericLine() const
{
    return lineFlags.HasAny({ TextType::TableCell, TextType::RuledText });
}

bool CRuleScope::IsListingLine() const
{
    return lineFlags.Has(TextType::NoSpacingRules);
}

// The rules are held by reference and must outlive the comparator. The ranking scope is a copy of
// the plain one, so `scope_` has to be declared before it.
CDiffComparator::CDiffComparator(const CComparisonRules& rules, const CContextFragment& fragment)
    : rules_(rules),
      limits_(CLimits::Current()),
      scope_{ fragment.Analyzer(), fragment, fragment.LeftContext(), fragment.LineFlags() },
      rankingScope_(scope_)
{
    rankingScope_.isRanking = true;
}

void CDiffComparator::CalculateBonus(CContextVariant& variant, int limit) const
{
    if (!variant.Has(ReadingFlag::BonusComputed)) {
        // With a limit of -10 and penalties of -6, -5 and -3, the sum stops at -11. It is stored
        // but not flagged as computed, so a later call with a lower limit starts afresh.
        variant.bonus = SumBonuses(scope_, { .variant = &variant }, limit);
        // A sum that was cut short is only a bound.
        variant.flags.Set(ReadingFlag::BonusComputed, variant.bonus >= limit);
    }
}

// Adds the integral penalties to the score and returns the result without storing it, so each call
// runs these rules again.
int CDiffComparator::GetIntegralEstimate(CContextVariant& variant) const
{
    int estimate = variant.Score();
    for (const BonusRule rule : rules_.integralBonuses)
        estimate += rule(scope_, { .variant = &variant });
    return estimate;
}

void CDiffComparator::CompareVariants(CVariantList& variants) const
{
    if (variants.size() < 2)
        return;
    CTable table;
    table.reserve(variants.size());
    for (CContextVariant& variant : variants)
        table.push_back({ .variant = &variant, .score = variant.Score() });
    SortByScore(table);
    RemoveEqualNeighbours(table);
    Prune(table);
    // A window of 1 makes a single pass from the back that carries the winner to the front; the
    // others are not fully ordered yet.
    Rank(table, 1);

    CVariantList kept;
    MoveToEnd(table.front().variant, variants, kept);
    // The table cannot be empty here: it began with two readings or more, and neither the removal
    // of duplicates nor Prune takes away the last one.
    table.erase(table.begin());
    if (!scope_.analyzer.HasOption(ContextOption::SingleReading)) {
        const auto isDictionaryWord = [](const CComparisonRecord& record) {
            return record.variant->IsDictionaryWord();
        };
        // The pointers are used before the records are erased below, and the erasing keeps a
        // dictionary word from being moved a second time.
        for (auto record = table.rbegin(); record != table.rend(); ++record)
            if (isDictionaryWord(*record))
                MoveToEnd(record->variant, variants, kept);
        std::erase_if(table, isDictionaryWord);
        // The best reading and the dictionary words are gone, so the window is spent on the rest
        // alone. An empty table passes through Rank unharmed.
        Rank(table, limits_.keepCount);
        for (int i = 0; i < std::min<int>(table.size(), limits_.keepCount); ++i)
            MoveToEnd(table[i].variant, variants, kept);
    }
    // What was not moved is swapped into `kept` and dies with it; this is how the pruned and
    // surplus readings are destroyed.
    variants.swap(kept);
}

void CDiffComparator::CompareLineVariants(CTable& table) const
{
    if (table.empty())
        return;
    // Several records may share one variant under different contexts. The flags are cleared in a
    // loop of their own, so that the next loop can tell the first visit to a variant from a later
    // one.
    for (CComparisonRecord& record : table)
        record.variant->flags.Clear(ReadingFlag::BonusComputed);
    for (CComparisonRecord& record : table) {
        CContextVariant& variant = *record.variant;
        const int bonus = SumBonuses(rankingScope_, record, std::numeric_limits<int>::min());
        record.score += variant.estimate + variant.lengthWeight + bonus;
        // A shared variant keeps its mildest penalty: bonuses of -5 and -2 leave -2. The scores of
        // the records still use the bonus of their own context.
        variant.bonus = variant.Has(ReadingFlag::BonusComputed) ? std::max(variant.bonus, bonus) : bonus;
        variant.flags.Set(ReadingFlag::BonusComputed);
    }
    SortByScore(table);
    Rank(table, std::ssize(table));
    ReduceLineTable(table);
    if (table.size() > 1)
        MarkDisagreement(table);
}

int CDiffComparator::SumBonuses(const CRuleScope& scope, const CComparisonRecord& record, int limit) const
{
    int sum = 0;
    for (const BonusRule rule : rules_.bonuses) {
        // Penalties only lower the sum, so once it is below the limit no later rule can bring it
        // back. A sum equal to the limit goes on.
        if (sum < limit)
            break;
        const int bonus = rule(scope, record);
        VSK_ASSERT(bonus <= 0);
        sum += bonus;
    }
    return sum;
}

// Walks both readings in step and judges every stretch that starts and ends at cuts common to them.
int CDiffComparator::SumStretches(const CComparisonRecord& a, const CComparisonRecord& b) const
{
    const CContextVariant& x = *a.variant;
    const CContextVariant& y = *b.variant;
    int sum = 0;
    int i = 0;
    int j = 0;
    while (i < x.LetterCount() && j < y.LetterCount()) {
        // The reading whose cell starts further left steps on until both stand at the same cut.
        // Letters that share a cell are passed as one group.
        if (const int offset = x.letters[i].cell->StartCut().number - y.letters[j].cell->StartCut().number;
            offset != 0) {
            if (offset < 0)
                i = x.NextGroup(i);
            else
                j = y.NextGroup(j);
            continue;
        }
        CStretch first{ a, x, i, i };
        CStretch second{ b, y, j, j };
        // The stretch that ends first grows by one cell at a time. With cuts 0, 2, 5 against 0, 5
        // the first stretch grows once, and a pair is judged against a single cell.
        while (const int offset = first.Last().cell->EndCut().number - second.Last().cell->EndCut().number) {
            CStretch& shorter = offset < 0 ? first : second;
            const int next = shorter.variant.NextGroup(shorter.last);
            // One reading has run out of cells; the stretches are then judged with unequal ends.
            if (next == shorter.variant.LetterCount())
                break;
            shorter.last = next;
        }
        // The same single cell on both sides leaves no difference in cutting to judge.
        if (!first.IsSingle() || !second.IsSingle() || first.First().cell != second.First().cell)
            for (const StretchRule rule : rules_.stretches)
                sum += rule(rankingScope_, first, second);
        i = x.NextGroup(first.last);
        j = y.NextGroup(second.last);
    }
    return sum;
}

// Adds up what speaks for `a` and takes off what speaks for `b`. Tie-breakers settle the order
// only when the sum is zero, and then the margin stays 0, so they do not widen the distance
// between the records.
CDiffComparator::CVerdict CDiffComparator::Judge(const CComparisonRecord& a, const CComparisonRecord& b) const
{
    // The length weights are left to a rule, which compares them at a common length.
    int margin = a.variant->estimate - b.variant->estimate + a.variant->bonus - b.variant->bonus;
    const bool areLinked = a.link != nullptr && b.link != nullptr;
    // Half of the lead among the next word's readings is passed back. If the link of `a` stands at
    // 0 and that of `b` at -6, `a` gains 3.
    if (areLinked)
        margin += Vsk::CeilDivide(a.link->distance - b.link->distance, 2);
    for (const PairRule rule : rules_.pairs)
        margin += rule(rankingScope_, a, b);
    margin += SumStretches(a, b);
    if (margin != 0)
        return { margin, margin };

    for (const PairRule rule : rules_.tieBreakers)
        if (const int decision = rule(rankingScope_, a, b))
            return { 0, decision };
    // As a last resort the link placed earlier in the next word's table wins, so both links must
    // point into the same array. A 0 keeps the present order.
    return { 0, areLinked ? static_cast<int>(b.link - a.link) : 0 };
}

// An insertion sort from the back in which a record sinks at most `window` places. The rules need not be transitive,
// so the order of the comparisons is part of the result.
void CDiffComparator::Rank(CTable& table, int window) const
{
    const int count = std::ssize(table);
    for (int i = count - 2; i >= 0; --i) {
        for (int j = i; j < std::min(count - 1, i + window); ++j) {
            const CVerdict verdict = Judge(table[j], table[j + 1]);
            if (verdict.decision >= 0) {
                // Until the final loop a distance is measured from the record directly above. A
                // swap sets it for the sinking record, a stop for the one beneath it.
                table[j + 1].distance = -verdict.margin;
                break;
            }
            table[j].distance = verdict.margin;
            std::swap(table[j], table[j + 1]);
        }
    }
    // Turns the steps between neighbours into distances from the best: 0, -3, -4 become 0, -3, -7.
    for (int i = 0; i < std::min(count, window); ++i)
        table[i].distance = i == 0 ? 0 : table[i].distance + table[i - 1].distance;
}

void CDiffComparator::Prune(CTable& table) const
{
    const int threshold = table.front().variant->Score() - limits_.pruneMargin;
    int keptCount = 0;
    int allowedCount = 0;
    auto end = table.begin();
    for (const CComparisonRecord& record : table) {
        const CContextVariant& variant = *record.variant;
        allowedCount += !variant.Has(ReadingFlag::MaybeProhibited);
        // A dictionary word outside small caps stays whatever its score and uses up none of the
        // capacity.
        if (!variant.IsDictionaryWord() || variant.IsSmallCaps()) {
            const bool isClose = keptCount < limits_.pruneCapacity && variant.Score() >= threshold;
            const bool isPlainReading = variant.Has(ReadingFlag::AllFirstVariants) || variant.ordinal == 0;
            // All four conditions must hold before a reading goes. In ordinary text with scores of
            // 100, 95 and 80 the threshold is 90, so the third goes if it is no plain reading and
            // two of the three lack MaybeProhibited.
            if (keptCount >= limits_.minimumKept && !isClose && !isPlainReading && allowedCount > limits_.freeVariants)
                continue;
            ++keptCount;
        }
        *end++ = record;
    }
    table.erase(end, table.end());
}

void CDiffComparator::ReduceLineTable(CTable& table) const
{
    if (table.front().link != nullptr)
        RemoveRepeatedContinuations(table);
    const int bestScore = table.front().variant->Score();
    // When different heights or readings are still in play, one record for each is worth more than
    // several close ones, and the trimming below is skipped.
    if (CTable groups = BestOfEachHeight(table, bestScore - limits_.groupMargin); groups.size() > 1) {
        table = std::move(groups);
        return;
    }
    RemoveEqualNeighbours(table);
    int count = 1;
    // The best record is counted from the start. In ordinary text, scores of 50, 49, 48 and 47
    // leave three records.
    while (count < std::min<int>(table.size(), limits_.trimCapacity)
           && table[count].variant->Score() >= bestScore - limits_.trimMargin)
        ++count;
    table.resize(count);
}

void CDiffComparator::MarkDisagreement(CTable& table) const
{
    constexpr int FaxRivalMargin = 2;
    const CContextVariant& best = *table.front().variant;
    const CContextVariant* rival = nullptr;
    for (const CComparisonRecord& record : std::span(table).subspan(1)) {
        // On a fax a rival more than 2 points behind the best is too weak to cast doubt on it, and
        // the scan ends there.
        if (limits_.isFax && record.variant->Score() + FaxRivalMargin < best.Score())
            break;
        if (!SaysTheSame(*record.variant, best))
            rival = record.variant;
    }
    if (rival == nullptr && limits_.isFax)
        return;
    // In ordinary text the flag is set even if the other records say the same as the best; on a
    // fax it takes a real rival.
    for (CComparisonRecord& record : table)
        record.variant->flags.Set(ReadingFlag::HadRivals);
    if (rival == nullptr)
        return;

    const int position = FirstDifference(best, *rival);
    // The position is clamped to each record's own last letter, so shorter readings are marked
    // too; every record needs at least one letter.
    if (const auto mark = DisputeMark(best, *rival, scope_.analyzer.IsDictionaryEnabled()))
        for (CComparisonRecord& record : table)
            record.variant->letters[std::min(record.variant->LetterCount() - 1, position)].flags.Set(*mark);
}

} // namespace Kestrel
