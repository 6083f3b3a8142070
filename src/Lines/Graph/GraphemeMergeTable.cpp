/*
 * Keeps the rules by which two neighbouring pieces are read as one grapheme, and serves them in
 * two directions. The constructor turns the named rules into grapheme ids once and sorts them by
 * their pieces, so that FindPairEntries can look up what a given pair may form. AddPieces goes the
 * other way, from the merged graphemes back to their pieces, and ExtendAlphabetForMerging uses it
 * to widen an alphabet so that the pieces can be recognized in the first place. The table does not
 * change after its construction.
 */
#include "Lines/Graph/GraphemeMergeTable.h"

#include "Platform/Vsk/Sort.h"
#include "Recognizers/Substitutions/StandardSubstitutions.h"

#include <algorithm>
#include <tuple>

namespace Kestrel {

namespace {

using enum MergeCondition;

// A rule as it is written down, with names in place of ids, so that the whole list can be a
// compile-time constant. The names are resolved in the constructor of CGraphemeMergeTable. One
// pair may have several rules: "i" with "i" can give "||", "u:" or "a1".
struct CNamedRule {
    // The left piece. Where a piece belongs to a class of look-alikes, the rules name it by the
    // first member of that class, so "|" also speaks for "I" and "l".
    std::string_view first;
    std::string_view second;
    // May itself be a piece in another rule, which is how letters of three strokes come about: "|"
    // and "|" give "||", and "||" with "|" gives "Ш". It may also equal one of its own pieces, as
    // when "c" absorbs a "." beside it.
    std::string_view merged;
    // Neither bonus plays a part in the order of the table or in a lookup; both are handed on
    // unchanged with the entry. They may be negative.
    int cleanBonus;
    int inkBonus;
    // Empty where a rule names no condition. A lookup does not test the conditions, so whoever
    // takes an entry has to check them against the actual pieces.
    MergeConditions conditions = {};
};

// A name that ends or begins with a dash is the left or the right half of that letter.
constexpr CNamedRule Rules[] = {
    { "|", "|", "||", -1, -1 },
    { "|", "i", "||", -1, -1, OnlyItalic },
    { "i", "|", "||", -1, -1, OnlyItalic },
    { "i", "i", "||", -1, -1, OnlyItalic },
    { "н-", "-н", "||", 2, 2 },
    { "н-", "|", "||", 1, 2 },
    { "н-", "i", "||", 1, 2, OnlyItalic },
    { "|", "-н", "||", 1, 1 },
    { "i", "-н", "||", 1, 2, OnlyItalic },
    { "|", "-ц", "||", 1, 1, BottomsMayDiffer },
    { "i", "-ц", "||", 1, 2, { OnlyItalic, BottomsMayDiffer } },
    { "L", "-ц", "||", 2, 2, BottomsMayDiffer },
    { "н-", "-ц", "||", 2, 2, BottomsMayDiffer },
    { "г", "|", "П", -1, 2, Structural },
    { "г", "i", "П", -1, 2, { OnlyItalic, Structural } },
    { "r", "|", "П", -1, 2, Structural },
    { "r", "i", "П", -1, 2, { OnlyItalic, Structural } },
    { "г", "|", "n", -1, 2, Structural },
    { "г", "i", "n", -1, 2, { OnlyItalic, Structural } },
    { "r", "|", "n", -1, 2, Structural },
    { "r", "i", "n", -1, 2, { OnlyItalic, Structural } },
    { "n", "т-", "m", 2, 2 },
    { "п", "т-", "m", 2, 2 },
    { "n", "г1", "m", -2, 1, OnlyItalic },
    { "г", "т-", "n", 2, 2 },
    { "г", "т-", "П", 2, 2 },
    { "|", "т-", "n", 2, 2 },
    { "|", "т-", "П", 2, 2 },
    { "н-", "||", "|||", 0, 0 },
    { "||", "-н", "|||", 0, 0 },
    { "||", "|", "Ш", -1, -1 },
    { "||", "|", "Щ", -1, -1 },
    { "||", "|", "m", -1, -1, Structural },
    { "||", "i", "Ш", -1, -1, OnlyItalic },
    { "||", "i", "Щ", -1, -1, OnlyItalic },
    { "||", "i", "m", -1, -1, { OnlyItalic, Structural } },
    { "||", "-ц", "|||", 0, 1, BottomsMayDiffer },
    { "|", "||", "Ш", -1, -1 },
    { "|", "||", "Щ", -1, -1 },
    { "|", "||", "m", -1, -1, Structural },
    { "i", "||", "Ш", -1, -1, OnlyItalic },
    { "i", "||", "Щ", -1, -1, OnlyItalic },
    { "i", "||", "m", -1, -1, { OnlyItalic, Structural } },
    { "ц", "-н", "|||", 0, 1 },
    { "ц", "|", "|||", -1, -1 },
    { "ц", "i", "|||", -1, -1, OnlyItalic },
    { "ц", "-ц", "|||", 0, 1, BottomsMayDiffer },
    { "n", "|", "Ш", -2, -1 },
    { "n", "|", "Щ", -2, -1 },
    { "n", "|", "m", -2, -1 },
    { "n", "i", "Ш", -2, -1, OnlyItalic },
    { "n", "i", "Щ", -2, -1, OnlyItalic },
    { "n", "i", "m", -2, -1, { OnlyItalic, Structural } },
    { "|", "ц", "|||", -1, -1 },
    { "i", "ц", "|||", -1, -1, OnlyItalic },
    { "н-", "ц", "|||", 0, 1 },
    { "L", "ц", "|||", -1, 1 },
    { "|", "n", "Ш", -2, -1 },
    { "|", "n", "Щ", -2, -1 },
    { "|", "n", "m", -2, -1, Structural },
    { "i", "i", "u:", -2, 1 },
    { "ь", "|", "ы", 6, 6 },
    { "ь", "-н", "ы", 5, 5 },
    { "ь", "i", "ы", 5, 5, OnlyItalic },
    { "ь", "r", "ы", -1, -1 },
    { "'", "|", "1", -2, 2, { BottomsMayDiffer, OnlyThroughInk, OnlyCleanStart } },
    { "blt", "|", "1", -2, 2, { BottomsMayDiffer, OnlyThroughInk } },
    { "'", "-н", "ч", 0, 0, { BottomsMayDiffer, OnlyCleanStart } },
    { "blt", "-н", "ч", 0, 0, BottomsMayDiffer },
    { "ч-", "|", "ч", 1, 1, BottomsMayDiffer },
    { "ч-", "-н", "ч", 1, 1, BottomsMayDiffer },
    { "ч-", "i", "ч", 1, 1, { OnlyItalic, BottomsMayDiffer } },
    { "м-", "|", "м", 1, 1 },
    { "м-", "i", "м", 1, 1, OnlyItalic },
    { "'", "г", "т", -1, 2, BottomsMayDiffer },
    { "blt", "г", "т", -1, 2, BottomsMayDiffer },
    { "т-", "'", "т", 1, 2, BottomsMayDiffer },
    { "т-", "blt", "т", 1, 2, BottomsMayDiffer },
    { "д-", "-ц", "д", 1, 2 },
    { "я-", "|", "я", 0, 2 },
    { "я-", "-н", "я", 1, 2 },
    { "я-", "i", "я", 0, 2, OnlyItalic },
    { "(", "'", "c", -1, 2, BottomsMayDiffer },
    { "(", "blt", "c", -1, 2, BottomsMayDiffer },
    { "(", "'", "e", -1, 2, { BottomsMayDiffer, Structural } },
    { "(", "blt", "e", -1, 2, { BottomsMayDiffer, Structural } },
    { "(", ")", "o", -1, 2 },
    { "<", ")", "o", -1, 2 },
    { "(", ">", "o", -1, 2 },
    { "<", ">", "o", -1, 2 },
    { "c", ">", "o", -2, 1 },
    { "c", ")", "o", -2, 1 },
    { "(", "э", "o", -2, 1 },
    { "<", "э", "o", -2, 1 },
    { "c", "'", "c", -1, 1, { BottomsMayDiffer, Structural } },
    { "c", ".", "c", -1, 0, { TopsMayDiffer, Structural } },
    { "c", ",", "c", -1, 1, { TopsMayDiffer, Structural } },
    { "-", "s", "s", -1, 0, { OnlyItalic, TopsMayDiffer, BottomsMayDiffer, OnlyNarrowGap } },
    { "i", "i", "a1", -2, -2, OnlyItalic },
    { "(", "i", "a1", -2, -1, OnlyItalic },
    { "c", "i", "a1", -2, -1, OnlyItalic },
    { "|", "o", "ю", -1, 1 },
    { "н-", "o", "ю", 1, 1 },
    { "к", ")", "ю", -3, 1 },
    { "|", "от", "ют", -1, 1 },
    { "н-", "от", "ют", 1, 1 },
    { "я", "(", "ж", -1, 1 },
    { "я", "<", "ж", -1, 1 },
    { ")", "к", "ж", -1, 2 },
    { ">", "к", "ж", -1, 2 },
    { "э", "к", "ж", -1, 1, OnlyItalic },
    { "|", "<", "к", -1, 2 },
    { "|", "(", "к", -1, 2 },
    { "н-", "<", "к", 1, 2 },
    { "н-", "(", "к", 1, 2 },
    { ">", "<", "x", -1, 2 },
    { ">", "(", "x", -1, 2 },
    { ")", "<", "x", -1, 2 },
    { "J", "|", "л", -1, 1 },
    { "J", "-н", "л", 0, 1 },
    { "J", "т-", "л", 1, 1 },
    { "J", "i", "л", -1, 1, OnlyItalic },
    { "j", "|", "л", -10, -5 },
    { "д-", "|", "л", 0, 1 },
    { "д-", "-н", "л", 0, 1 },
    { "д-", "т-", "л", 1, 1 },
    { "д-", "i", "л", 0, 1, OnlyItalic },
    { ".", "т-", "л", -2, -55, TopsMayDiffer },
    { "<", "<", "<<", 5, 5, OnlyNarrowGap },
    { "(", "<", "<<", 2, 2, OnlyNarrowGap },
    { ">", ">", ">>", 5, 5, OnlyNarrowGap },
    { ">", ")", ">>", 2, 2, OnlyNarrowGap },
    { "'", "'", "\"", 5, -1 },
    { "9", "9", "\"", -1, -1, { LeftRaised, RightRaised } },
    { ",", ",", "\"1", 1, 1, OnlyNarrowGap },
    { "t", "'", "f", -6, 1, { BottomsMayDiffer, Structural } },
    { "t", "blt", "f", -1, 1, { BottomsMayDiffer, Structural } },
    { "-", "-", "-", 2, 2, OnlyNarrowGap },
    { "-", "blt", "-", 2, 2, OnlyNarrowGap },
    { "blt", "-", "-", 2, 2, OnlyNarrowGap },
    { "blt", "blt", "-", 2, 2, OnlyThroughInk },
    { "=", "=", "=", 2, 2, OnlyThroughInk },
    { "w", "'", "w", -1, 1, BottomsMayDiffer },
    { "w", "blt", "w", -1, 1, BottomsMayDiffer },
    { "v", "'", "v", -1, 1, BottomsMayDiffer },
    { "v", "blt", "v", -1, 1, BottomsMayDiffer },
    { "f", "'", "f", -1, 1, BottomsMayDiffer },
    { "f", "blt", "f", -1, 1, BottomsMayDiffer },
    { "y", "'", "y", -1, 1, BottomsMayDiffer },
    { "y", "blt", "y", -1, 1, BottomsMayDiffer },
    { "'", "t", "t", -1, 1, { BottomsMayDiffer, OnlyThroughInk, Structural } },
    { "blt", "t", "t", -1, 1, { BottomsMayDiffer, OnlyThroughInk, Structural } },
    { "'", "f", "f", -1, 1, { BottomsMayDiffer, OnlyThroughInk } },
    { "blt", "f", "f", -1, 1, { BottomsMayDiffer, OnlyThroughInk } },
    { "r", "n", "m", -1, 2, RightMayBeMerged },
    { "г", "n", "m", -1, 2, RightMayBeMerged },
    { "(", ":", "C", -1, 1 },
    { "|", "J", "U", -1, 1 },
    { "v", "v", "w", -1, 1 },
    { "\\", "\\", "w", -1, 1 },
    { "\\", "v", "w", -1, 1 },
    { "u1", "'", "w", -1, 1, { OnlyItalic, BottomsMayDiffer } },
    { "C", "|", "d", -3, -2, TopsMayDiffer },
    { "(", "|", "d", -3, -2, { TopsMayDiffer, Structural } },
    { "C", "i", "d", -3, -2, { OnlyItalic, TopsMayDiffer, Structural } },
    { "(", "i", "d", -3, -2, { OnlyItalic, TopsMayDiffer, Structural } },
    { "|", ")", "D", -2, 2 },
    { "Г", ")", "D", -2, 2 },
    { "L", ")", "D", -2, 2 },
    { "N", "o_", "нм", 2, 2, { TopsMayDiffer, BottomsMayDiffer } },
    { "N", "dg", "нм", 2, 2, { TopsMayDiffer, BottomsMayDiffer } },
    { "_", ".", "_", 2, 2, OnlyThroughInk },
    { ".", "_", "_", 2, 2, OnlyThroughInk },
    { "_", ",", "_", 2, 2, OnlyThroughInk },
    { ",", "_", "_", 2, 2, OnlyThroughInk },
    { "dg", "-%", "%", 5, 5, { TopsMayDiffer, BottomsMayDiffer } },
    { "O", "-%", "%", 5, 5, { TopsMayDiffer, BottomsMayDiffer, LeftRaised } },
    { "Q", "-%", "%", 5, 5, { TopsMayDiffer, BottomsMayDiffer, LeftRaised } },
    { "TM-", "-TM", "TM", 2, 2 },
    { "blt", ",", ";", -1, -55, { OnlyItalic, TopsMayDiffer, BottomsMayDiffer, OnlyNarrowGap } },
    { "blt", ".", ":", -1, -55, { OnlyItalic, TopsMayDiffer, BottomsMayDiffer, OnlyNarrowGap } },
    { ";", "|", "a", 1, -55, { OnlyCleanStart, OnlyCleanEnd, OnlyCached } },
    { "|", ".", "L", -9, -55, { TopsMayDiffer, OnlyCleanStart, OnlyCleanEnd } },
    { "d", "'", "d'", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "L", "'", "L'", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "|", "'", "l'", 1, 1, BottomsMayDiffer },
    { "t", "'", "t'", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "0", "e", "oe", 0, -3, OnlyThroughInk },
    { "a1", "e", "oe", 0, -3, OnlyThroughInk },
    { "A", "E", "AE", 0, -3, OnlyThroughInk },
    { "O", "E", "OE", 0, -3, OnlyThroughInk },
    { "a", "e", "ae", 0, -3, OnlyThroughInk },
    { "G", "'", "G'1", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "g", "'", "g'1", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "g1", "'", "g1'1", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "O", "'", "O'", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "U", ",", "ar_A", -2, 2, { TopsMayDiffer, BottomsMayDiffer } },
    { "n", ".", "ar_rr", -2, 2, { OnlyItalic, TopsMayDiffer, BottomsMayDiffer } },
    { "'", "A", "'A", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "E", "'E", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "Y", "'Y", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "Omega", "'Omega", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "O", "'O", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "|", "'I", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "'", "H", "'H", 1, 1, { TopsMayDiffer, BottomsMayDiffer } },
    { "yod", "yod", "2yod", 1, 1 },
    { "vav", "vav", "2vav", 1, 1 },
    { "vav", "yod", "vavyod", 1, 1, BottomsMayDiffer },
    { "h_'", "h_'", "h_\"", 6, -1 },
    { "h_,", "h_,", "h_\"1", 6, -1 },
    { "saraE", "saraE", "saraAe", 3, 0 },
    { "a^", "'", "a^/", 1, 0, { TopsMayDiffer, BottomsMayDiffer } },
    { "o^", "'", "o^/", 1, 0, { TopsMayDiffer, BottomsMayDiffer } },
    { "e^", "'", "e^/", 1, 0, { TopsMayDiffer, BottomsMayDiffer } },
    { "u1", "'", "uhorn1", 1, 0, OnlyNarrowGap },
    { "i/", "'", "f", 1, 0, OnlyNarrowGap },
};

} // namespace

const CGraphemeMergeTable& CGraphemeMergeTable::Get()
{
    // Built on the first call, which C++ guarantees to happen once even with several threads.
    // GetGridByName must be able to resolve every name in the rules by then.
    static const CGraphemeMergeTable table;
    return table;
}

// Each string lists one class of look-alikes, and its first name is the one that the rules use. A
// new rule for "l" or "!" as a piece should therefore be written with "|" or "i".
CGraphemeMergeTable::CGraphemeMergeTable() : classes_{ "| I l 1 l1", "н- и-", "i ! !1" }
{
    for (const CNamedRule& rule : Rules) {
        // The entry takes the conditions before the two bonuses, unlike the rule. Both bonuses are
        // plain ints, so the compiler would not notice if they were swapped. The reference is good
        // only until the next entry is added, since the vector may then move its contents.
        const CGraphemeMergeEntry& entry = entries_.emplace_back(
            CGraphemeMergeEntry{ GetGridByName(rule.first), GetGridByName(rule.second), GetGridByName(rule.merged),
                                 rule.conditions, rule.cleanBonus, rule.inkBonus });
        // These two sets collect every id that occurs on the left and on the right of a rule. A
        // grapheme that is missing from the first set has no entry as a left piece, whatever
        // follows it.
        firstPieces_.Add(entry.first);
        secondPieces_.Add(entry.second);
    }
    // The lookup depends on this order: sorting by first and then second piece puts all rules for
    // one pair side by side. The merged id comes third, so the results for a pair do not depend on
    // where its rules stand in the list.
    std::ranges::stable_sort(entries_, {}, [](const CGraphemeMergeEntry& entry) {
        return std::tuple(entry.first, entry.second, entry.merged);
    });
}

// Ids are compared as they are given, without going through the classes. A caller that holds a
// look-alike such as "I" has to pass its representative, or the rules written with "|" are not
// found. The span points into the table itself and copies nothing.
std::span<const CGraphemeMergeEntry> CGraphemeMergeTable::FindPairEntries(GridId first, GridId second) const
{
    // Has to yield the leading part of the sort key, in the same order, or the search would run
    // over a list that is not sorted by it.
    const auto pieces = [](const CGraphemeMergeEntry& entry) { return std::pair(entry.first, entry.second); };
    return Vsk::FindEqual(entries_, std::pair(first, second), pieces);
}

// Adds pieces, pieces of those pieces and so on, until a pass finds nothing new. For "Ш" the first
// pass brings "||", "|", "i" and "n" among others; the second takes "||" apart and adds "L"; the
// third adds "." as a piece of "L". Conditions are ignored, so the pieces of a rule for italics
// only are added for upright text as well. Nothing is ever removed from the set.
void CGraphemeMergeTable::AddPieces(CGridSet& graphemes) const
{
    static const CGridSet lookAlikes = "I l 1 l1 и- !"_grids;
    // No set has a count of -1, so at least one pass is made. The set only grows and the table is
    // finite, so the loop ends; an empty set is left empty after one pass.
    for (int count = -1; count != graphemes.GetCount();) {
        count = graphemes.GetCount();
        // Collected apart from the alphabet because the look-alikes below depend on it: a "|" that
        // was merely in the alphabet brings in no "I", but one that is needed as a piece does.
        CGridSet pieces;
        for (const CGraphemeMergeEntry& entry : entries_) {
            if (graphemes.Has(entry.merged)) {
                pieces.Add(entry.first);
                pieces.Add(entry.second);
            }
        }
        graphemes |= pieces;
        // The rules name only representatives, yet a stroke may well be recognized as one of its
        // look-alikes, so these have to be in the alphabet too. One that is added here can be a
        // merged grapheme itself, such as "1", and is taken apart in the next pass.
        for (const GridId lookAlike : lookAlikes)
            if (pieces.Has(Representative(lookAlike)))
                graphemes.Add(lookAlike);
    }
}

// Widens the alphabet in place. The pieces come first, so that the substitutions are applied to an
// alphabet that already holds them.
void ExtendAlphabetForMerging(CGridSet& alphabet)
{
    CGraphemeMergeTable::Get().AddPieces(alphabet);
    PenaltySubstitutions().AddSourcesTo(alphabet, SubstitutionCondition::Underline);
    // Comes last, so that a "--" counts no matter which step brought it in. A "-" added here is
    // not taken apart again, so its own piece "blt" does not come in on its account.
    if (alphabet.Has("--"_grid))
        alphabet.Add("-"_grid);
}

} // namespace Kestrel
