/*
 * Supplies the tables of graphemes that may be read for one another, with weights and conditions.
 * Named pairs, similar-shape groups and confusion rows are collected in a list, from which a
 * lookup table is built on first use. Standard substitutions are extended per grapheme on demand
 * with accented forms and kept for each thread, while the smaller tables are built whole and
 * shared. Sticks need special care throughout, because their accented forms are filed under just
 * one of them.
 */
#include "Recognizers/Substitutions/StandardSubstitutions.h"

#include "Graphemes/Accents/GridAccentTable.h"

#include <algorithm>
#include <unordered_map>

namespace Kestrel {

namespace {

using If = SubstitutionCondition;

// One direction only: `from` may be replaced by `to`. Conditions are bits that can be joined, as
// in the rows with several of them.
struct CNamedPair {
    std::string_view from;
    std::string_view to;
    int weight = 0;
    std::uint32_t conditions = 0;
};

// Each row is a group of graphemes, any of which may be read for any other.
constexpr std::string_view SimilarShapeRows =
#include "Tables/SimilarShapes.inc"
    ;

// Each row is a grapheme that is read, then the graphemes that it has turned out to be.
constexpr std::string_view MeasuredConfusionRows =
#include "Tables/MeasuredConfusions.inc"
    ;
constexpr std::string_view HebrewConfusionRows =
#include "Tables/HebrewConfusions.inc"
    ;

// H and X each pair with K but stand in separate groups, so these rows do not link H with X.
constexpr std::string_view SimilarBoldShapes[] = { "O D", "H K", "X K" };

// A confusion that works both ways needs two rows, as for ь and ъ. A stick may become blt here,
// but not the reverse.
constexpr CNamedPair StandardPairs[] = {
    { "ь", "ъ" },
    { "ъ", "ь" },
    { "в1", "e", 0, If::Bold },
    { "e", "в1", 0, If::Bold },
    { "--", "-" },
    { "/", "y" },
    { "|", "blt" },
    { "I", "blt" },
    { "l", "blt" },
    { "i", "blt" },
    { "l1", "г1", 0, If::Italic },
    { "a1", "u1|", 0, If::Italic },
    { "D", "ocra_0" },
    { "O", "ocra_0" },
};

// Weights run from 0 down to -11. Underline rows mostly lead to a form with a part below the
// letter, which the line could hide. A pair may appear twice under different conditions, as fl and
// A do.
constexpr CNamedPair PenaltyPairs[] = {
    { "m", "rn", -2 },
    { "H", "l.l", -5 },
    { "'", "-", -5 },
    { "\"", "-", -5 },
    { "blt", "-", -5 },
    { "~", "-", -5 },
    { "I", "!", -5 },
    { "l", "!", -5 },
    { "|", "!", -5 },
    { "/", "z", -9 },
    { "s", "rua", 0 },
    { "U", "baimai", 0 },
    { "u1", "nonu", 0 },
    { "W", "phan", 0 },
    { "n", "thahan", 0 },
    { "|", "saraE", -1 },
    { "||", "saraAe", 0 },
    { "arabic_alef", "|", -9 },
    { "fl", "A", -8, If::CleanStartCut },
    { "fl", "A", -8, If::CleanEndCut },
    { "v", "y", -1, If::Underline },
    { "D", "p", -2, If::Underline },
    { "O", "p", -5, If::Underline },
    { "O", "Q", -1, If::Underline },
    { "O", "rho", -1, If::Underline },
    { "a1", "g1", -1, If::Underline },
    { "a1", "q", -1, If::Underline },
    { "q", "g1", -1, If::Underline },
    { "i", "j", -2, If::Underline },
    { "ш", "щ", -1, If::Underline },
    { "н", "н,", -1, If::Underline },
    { "ж", "ж,", -1, If::Underline },
    { "U", "ц", -2, If::Underline },
    { "n", "eta", -2, If::Underline },
    { "c", "e", -1, If::SecondUnderline },
    { "и", "н", -1, If::SecondUnderline },
    { "н", "и", -1, If::SecondUnderline },
    { "D", "B", -1, If::SecondUnderline },
    { "O", "Отат", -1, If::SecondUnderline },
    { "a1", "o", -2, If::EndCutCrossesInk },
    { "Q", "o", -2, If::EndCutCrossesInk },
    { "T-", "T", -2, If::EndCutCrossesInk },
    { "7", "T", -2, If::EndCutCrossesInk },
    { "Ш", "Щ", -2, If::EndCutCrossesInk },
    { "U", "Ц", -2, If::EndCutCrossesInk },
    { "Н", "Н,", -2, If::EndCutCrossesInk },
    { "Ж", "Ж,", -2, If::EndCutCrossesInk },
    { "ь", "ъ", -2, If::StartCutCrossesInk },
    { "ъ", "ь", -2, If::StartCutCrossesInk },
    { "г", "т", -2, If::StartCutCrossesInk },
    { "r", "т", -5, If::StartCutCrossesInk },
    { "т", "г", -2, If::StartCutCrossesInk },
    { "т", "r", -5, If::StartCutCrossesInk },
    { "го", "то", -2, If::StartCutCrossesInk },
    { "ге", "те", -2, If::StartCutCrossesInk },
    { "га", "та", -2, If::StartCutCrossesInk },
    { "га1", "та1", -2, If::StartCutCrossesInk },
    { "rc", "тс", -2, If::StartCutCrossesInk },
    { "то", "го", -2, If::StartCutCrossesInk },
    { "те", "ге", -2, If::StartCutCrossesInk },
    { "та", "га", -2, If::StartCutCrossesInk },
    { "та1", "га1", -2, If::StartCutCrossesInk },
    { "тс", "rc", -2, If::StartCutCrossesInk },
    { "п", "л", -2, If::StartCutCrossesInk },
    { "Г", "T", -11, If::CleanStartCut | If::CleanEndCut | If::WideGapBefore },
    { "T-", "T", -11, If::CleanStartCut | If::CleanEndCut | If::WideGapAfter },
    { "T", "TM-", 0, If::FromSuperscript },
    { "M", "-TM", 0, If::FromSuperscript },
    { "0", "dg", -1, If::FromSuperscript },
    { "_", "-", -1, If::FromSuperscript | If::ToSuperscript },
};

// An underline hides a mark below the letter.
constexpr int HiddenMarkPenalty = -2;

void AddPairs(CSubstitutionList& list, std::span<const CNamedPair> pairs)
{
    for (const CNamedPair& pair : pairs)
        list.AddPair(pair.from, pair.to, pair.weight, pair.conditions);
}

void AddConfusionRows(CSubstitutionList& list, std::string_view rows)
{
    for (Languages::CTableReader reader(rows); reader.NextRow();) {
        const GridId from = GetGridByName(reader.Cells().front());
        // A row "a b c" gives a to b and a to c, but nothing from b or c.
        for (const std::string_view to : std::span(reader.Cells()).subspan(1))
            list.Add(from, GetGridByName(to));
    }
}

void AddGroupRows(CSubstitutionList& list, std::string_view rows)
{
    // Rejoins the row into one string, from the start of its first cell to the end of its last.
    // This works only while the cells are views into the same table text.
    for (Languages::CTableReader reader(rows); reader.NextRow();)
        list.AddGroup({ reader.Cells().front().begin(), reader.Cells().back().end() });
}

AccentKind GetAccent(GridId grid)
{
    return GetGridAccentTable()[grid].kind;
}

bool AreAccentedOnSameSide(GridId one, GridId other)
{
    return (IsAccentAbove(GetAccent(one)) && IsAccentAbove(GetAccent(other)))
           || (IsAccentBelow(GetAccent(one)) && IsAccentBelow(GetAccent(other)));
}

bool IsStick(GridId grid)
{
    return std::ranges::count(StickGraphemes(), grid) > 0;
}

// The accents of all sticks are filed under one of them, so what holds for that one holds for all.
void AddWithSticks(CSubstitutionList& list, GridId from, GridId to, int weight = 0, std::uint32_t conditions = 0)
{
    // A stick on either side is replaced by every stick in turn: a pair from l to an accented form
    // is added from |, I, 1 and l alike. If both sides are sticks, only `from` varies.
    const bool isFromStick = IsStick(from);
    if (!isFromStick && !IsStick(to)) {
        list.Add(from, to, weight, conditions);
        return;
    }
    for (const GridId stick : StickGraphemes())
        list.Add(isFromStick ? stick : from, isFromStick ? to : stick, weight, conditions);
}

// Letters that are confused bare are confused with accents too.
void AddAccentedFormsOfPairs(CSubstitutionList& list, GridId from, const CSubstitutionTable& pairs)
{
    // Goes from the accented grapheme to its bare relatives, along their pairs to other bare
    // graphemes, and on to accented forms of those. If o could be read as c, an o with a mark
    // above would lead to each c with a mark above, but to none with a mark below. The weight and
    // conditions of the bare pair are not passed on.
    const CGridAccentTable& accents = GetGridAccentTable();
    if (GetAccent(from) == AccentKind::None)
        return;
    for (const GridId bare : accents.GetRelatives(from)) {
        if (GetAccent(bare) != AccentKind::None)
            continue;
        for (const CSubstitution& pair : pairs.GetEntries(bare)) {
            if (GetAccent(pair.to) != AccentKind::None)
                continue;
            for (const GridId to : accents.GetRelatives(pair.to))
                if (AreAccentedOnSameSide(from, to))
                    list.Add(from, to);
        }
    }
}

// A mark may be missed, imagined, or taken for another on the same side.
void AddAccentFamily(CSubstitutionList& list, GridId from)
{
    // Marks on opposite sides are never exchanged. Pairs with a bare side go through
    // AddWithSticks, since that side may be a stick whose accents are filed under another.
    for (const GridId to : GetGridAccentTable().GetRelatives(from))
        if (AreAccentedOnSameSide(from, to))
            list.Add(from, to);
        else if (GetAccent(from) == AccentKind::None || GetAccent(to) == AccentKind::None)
            AddWithSticks(list, from, to);
}

CSubstitutionList ListStandardPairs()
{
    CSubstitutionList list;
    AddGroupRows(list, SimilarShapeRows);
    for (const std::string_view group : SimilarBoldShapes)
        list.AddGroup(group, 0, If::Bold);
    AddPairs(list, StandardPairs);
    AddConfusionRows(list, MeasuredConfusionRows);
    AddConfusionRows(list, HebrewConfusionRows);
    return list;
}

CSubstitutionList ListPenaltySubstitutions()
{
    CSubstitutionList list;
    AddPairs(list, PenaltyPairs);
    const CGridAccentTable& accents = GetGridAccentTable();
    // Only from the root to the marked form: under an underline, c may turn out to be ç at a cost
    // of 2, but ç does not become c here.
    for (const GridId grid : accents.Graphemes())
        if (IsAccentBelow(GetAccent(grid)))
            AddWithSticks(list, accents.GetRoot(grid), grid, HiddenMarkPenalty, If::Underline);
    return list;
}

CSubstitutionList ListGroups(std::initializer_list<std::string_view> groups, int weight)
{
    CSubstitutionList list;
    for (const std::string_view group : groups)
        list.AddGroup(group, weight);
    return list;
}

} // namespace

// With the accented forms of all alphabets there are tens of thousands, of which a page asks for a few.
std::span<const CSubstitution> GetStandardSubstitutions(GridId from)
{
    // The pair table is shared by all threads, while the map belongs to one and needs no lock. Map
    // growth does not move the stored vectors, so earlier spans stay valid as long as the thread
    // lives.
    static const CSubstitutionTable pairs(ListStandardPairs());
    thread_local std::unordered_map<GridId, std::vector<CSubstitution>> known;
    const auto [entries, isNew] = known.try_emplace(from);
    if (isNew) {
        CSubstitutionList list;
        for (const CSubstitution& pair : pairs.GetEntries(from))
            list.Add(from, pair.to, pair.weight, pair.conditions);
        AddAccentedFormsOfPairs(list, from, pairs);
        // For l, the accents may be filed under I, so the families of all sticks are visited.
        // AddWithSticks then adds those forms for l too, and the lookup by `from` below leaves out
        // what was added for the other sticks.
        for (const GridId carrier : IsStick(from) ? StickGraphemes() : CGridArray{ from })
            AddAccentFamily(list, carrier);
        const CSubstitutionTable table(list);
        entries->second.assign(table.GetEntries(from).begin(), table.GetEntries(from).end());
    }
    return entries->second;
}

const CGridSet& GraphemesWithKnownConfusions()
{
    static const CGridSet graphemes = [] {
        CGridSet known("! $ % ( ) / 01 1 2 3 4 5 6 7 8 9");
        // Only the grapheme that was read counts, not what it turned out to be. The Hebrew rows
        // are not included.
        for (Languages::CTableReader reader(MeasuredConfusionRows); reader.NextRow();)
            known.Add(GetGridByName(reader.Cells().front()));
        return known;
    }();
    return graphemes;
}

const CSubstitutionTable& NewVariantSubstitutions()
{
    static const CSubstitutionTable table(ListGroups({ "и н п" }, -9));
    return table;
}

const CSubstitutionTable& PenaltySubstitutions()
{
    static const CSubstitutionTable table(ListPenaltySubstitutions());
    return table;
}

const CSubstitutionTable& LookAlikeSubstitutions()
{
    // Groups do not chain: i goes with !1 but not with l or I, which are in another group.
    static const CSubstitutionTable table(ListGroups({ "6 б", "r Г", "n П", "b Ь", "| I l 1 l1", "i !1", "0 dg" }, 0));
    return table;
}

const CGridArray& StickGraphemes()
{
    // AddWithSticks makes one entry per member, so a grapheme added here multiplies the accent and
    // hidden-mark substitutions of all sticks.
    static const CGridArray sticks = MakeGridArray("| I 1 l");
    return sticks;
}

} // namespace Kestrel
