/*
 * Links the separable accents to the graphemes of their detached marks, and lists for a printed
 * accent the accents it may be taken for. BuildMarks turns Kinds and the three Thai strings into
 * one list sorted by mark, which GetAccentOfMark searches by halves and GetMarkOfAccent from the
 * front. BuildConfusions fills a table indexed by the number of the printed accent. Both are built
 * on first use and then kept, so the spans handed out stay valid. ParseAccentKind reads Kinds
 * directly and needs neither.
 */
#include "Graphemes/Accents/AccentMarks.h"

#include "Platform/Vsk/Strings.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <array>

namespace Kestrel {
namespace {

using enum AccentKind;

struct KindRow {
    AccentKind kind;
    std::string_view name;
    // A grapheme name for GetGridByName, not the text of the mark.
    std::string_view mark;
};

// CommaBelow, Cedilla and Descender share the mark ,_dn, so a mark alone does not settle its kind.
// None and the Thai marks above have no row here, and ParseAccentKind fails on their names.
constexpr KindRow Kinds[] = {
    { Acute, "Acute", "/_up" },
    { Grave, "Grave", "`_up" },
    { Circumflex, "Circumflex", "^_up" },
    { Tilde, "Tilde", "~_up" },
    { Macron, "Macron", "-_up" },
    { Breve, "Breve", "(_up" },
    { DotAbove, "DotAbove", "._up" },
    { Diaeresis, "Diaeresis", ":_up" },
    { Ring, "Ring", "o_up" },
    { DoubleAcute, "DoubleAcute", "\"_up" },
    { Caron, "Caron", "v_up" },
    { CommaAbove, "CommaAbove", "'_up" },
    { Tonos, "Tonos", "!_up" },
    { DiaeresisTonos, "DiaeresisTonos", "/:_up" },
    { RingAcute, "RingAcute", "o/_up" },
    { GothicE, "GothicE", "g_e_up" },
    { DiaeresisMacron, "DiaeresisMacron", ":|_up" },
    { DiaeresisAcute, "DiaeresisAcute", ":/_up" },
    { DiaeresisCaron, "DiaeresisCaron", ":v_up" },
    { DiaeresisGrave, "DiaeresisGrave", ":`_up" },
    { HookAbove, "HookAbove", "?_up" },
    { BreveAcute, "BreveAcute", "(/_up" },
    { BreveGrave, "BreveGrave", "(`_up" },
    { BreveHook, "BreveHook", "(?_up" },
    { BreveTilde, "BreveTilde", "(~_up" },
    { CircumflexAcute, "CircumflexAcute", "^/_up" },
    { CircumflexGrave, "CircumflexGrave", "^`_up" },
    { CircumflexHook, "CircumflexHook", "^?_up" },
    { CircumflexTilde, "CircumflexTilde", "^~_up" },
    { CommaBelow, "CommaBelow", ",_dn" },
    { Cedilla, "Cedilla", ",_dn" },
    { Ogonek, "Ogonek", ",_dn1" },
    { Descender, "Descender", ",_dn" },
    { ThaiSaraU, "ThaiSaraU", "saraU" },
    { ThaiSaraUu, "ThaiSaraUu", "saraUu" },
    { ThaiPhinthu, "ThaiPhinthu", "phinthu" },
    { DotBelow, "DotBelow", "._dn" },
    { Inseparable, "Inseparable", "" },
};

// From FirstThaiAbove on: the single marks, then each of seven vowels under each of the four tones.
constexpr std::string_view ThaiMarks = "han_akat saraI saraIi saraUe saraUee maitaikhu ek tho tri chattawa "
                                       "thanthakhat nikhahit yamakkan";
constexpr std::string_view ThaiVowels = "han_akat saraI saraIi saraUe saraUee maitaikhu nikhahit";
// In the order of ThaiMarks: GetThaiStackAccent turns a remainder of 0 to 3 into ek to chattawa.
constexpr std::string_view ThaiTones = "ek tho tri chattawa";

std::vector<CAccentMark> BuildMarks()
{
    std::vector<CAccentMark> marks;
    const auto addThai = [&marks](std::string_view name) {
        // The kind follows from how many marks the list already holds, so the Thai marks must go
        // in first and in this order. The 13 single marks get 21 to 33, and 7 vowels by 4 tones
        // then get 34 to 61, which is LastThaiAbove.
        marks.push_back(
            { GetGridByName(name), static_cast<AccentKind>(static_cast<size_t>(FirstThaiAbove) + marks.size()) });
    };
    std::ranges::for_each(Vsk::Split(ThaiMarks), addThai);
    // The vowel is the outer loop, so the tones of one vowel are neighbours: han_akat with ek is
    // 34, with tho 35, and saraI with ek 38.
    for (const std::string_view vowel : Vsk::Split(ThaiVowels))
        for (const std::string_view tone : Vsk::Split(ThaiTones))
            addThai(std::string(vowel).append(tone));
    // Inseparable has a row for its name but no mark to look up, so the test skips it.
    for (const KindRow& row : Kinds)
        if (IsSeparableAccent(row.kind))
            marks.push_back({ GetGridByName(row.mark), row.kind });
    // The kind breaks ties, so the first entry of a shared mark has the smallest kind.
    std::ranges::sort(marks, {}, [](const CAccentMark& mark) { return std::pair(mark.mark, mark.kind); });
    return marks;
}

using ConfusionTable = std::array<std::vector<CAccentConfusion>, AccentKindCount>;

// The pairs run both ways: if one accent may be read as another, the other's row lists the first,
// and a new pair needs both entries to keep that. The readings stay as written, so each list must
// ascend. Kinds without a row, such as HookAbove, get an empty list.
ConfusionTable BuildConfusions()
{
    ConfusionTable table;
    const auto add = [&table](AccentKind printed, std::initializer_list<AccentKind> readings) {
        for (const AccentKind meant : readings) {
            // The tonos is printed just like the acute.
            const bool isWeak = printed != Acute || meant != Tonos;
            // Just one pair is not weak, an acute meant as a tonos; a tonos meant as an acute is.
            table[static_cast<int>(printed)].push_back({ printed, meant, isWeak });
        }
    };
    add(None, { Acute, Grave, Circumflex, Tilde, Macron, Breve, DotAbove, Diaeresis, Ring, DoubleAcute, Caron,
                CommaAbove, Tonos, DiaeresisTonos, RingAcute, GothicE, CommaBelow, Cedilla, Ogonek });
    add(Acute, { None, Grave, Circumflex, DotAbove, Ring, CommaAbove, Tonos });
    add(Grave, { None, Acute, Circumflex, DotAbove, Ring, CommaAbove, Tonos });
    add(Circumflex,
        { None, Acute, Grave, Tilde, Macron, Diaeresis, Ring, DoubleAcute, CommaAbove, Tonos, DiaeresisTonos });
    add(Tilde, { None, Circumflex, Macron, Breve, Diaeresis, DoubleAcute, Caron, DiaeresisTonos });
    add(Macron, { None, Circumflex, Tilde, Breve, Diaeresis, DoubleAcute, Caron, DiaeresisTonos });
    add(Breve, { None, Tilde, Macron, Diaeresis, DoubleAcute, Caron, DiaeresisTonos });
    add(DotAbove, { None, Acute, Grave, CommaAbove, Tonos });
    add(Diaeresis, { None, Circumflex, Tilde, Macron, Breve, DoubleAcute, Caron, DiaeresisTonos });
    add(Ring, { None, Acute, Grave, Circumflex, Caron, CommaAbove, Tonos, RingAcute });
    add(DoubleAcute, { None, Circumflex, Tilde, Macron, Breve, Diaeresis, Caron, DiaeresisTonos });
    add(Caron, { None, Tilde, Macron, Breve, Diaeresis, Ring, DoubleAcute, DiaeresisTonos });
    add(CommaAbove, { None, Acute, Grave, Circumflex, DotAbove, Ring, Tonos });
    add(Tonos, { None, Acute, Grave, Circumflex, DotAbove, Ring, CommaAbove });
    add(DiaeresisTonos, { None, Circumflex, Tilde, Macron, Breve, Diaeresis, DoubleAcute, Caron });
    add(RingAcute, { None, Ring });
    add(GothicE, { None });
    add(CommaBelow, { None, Cedilla, Ogonek });
    add(Cedilla, { None, CommaBelow, Ogonek });
    add(Ogonek, { None, CommaBelow, Cedilla });
    return table;
}

} // namespace

AccentKind ParseAccentKind(std::string_view name)
{
    const auto row = std::ranges::find(Kinds, name, &KindRow::name);
    if (row == std::end(Kinds))
        Languages::FailOnUnknownName("accent", name);
    return row->kind;
}

std::span<const CAccentMark> GetAccentMarks()
{
    static const std::vector<CAccentMark> marks = BuildMarks();
    return marks;
}

AccentKind GetAccentOfMark(GridId mark)
{
    const auto marks = GetAccentMarks();
    // For ,_dn this stops at CommaBelow, ahead of Cedilla and Descender, so going from Cedilla to
    // its mark and back gives CommaBelow.
    const auto found = std::ranges::lower_bound(marks, mark, {}, &CAccentMark::mark);
    // For a mark that is not in the list, lower_bound gives the next greater one or the end, hence
    // both tests.
    VSK_ASSERT(found != marks.end() && found->mark == mark);
    return found->kind;
}

GridId GetMarkOfAccent(AccentKind kind)
{
    const auto marks = GetAccentMarks();
    // The list is not ordered by kind, so the search goes from the front. None and Inseparable are
    // not in it and fail the assertion.
    const auto found = std::ranges::find(marks, kind, &CAccentMark::kind);
    VSK_ASSERT(found != marks.end());
    return found->mark;
}

std::span<const CAccentConfusion> GetAccentConfusions(AccentKind printed)
{
    static const ConfusionTable table = BuildConfusions();
    // The table has 80 slots, so Inseparable, 79, is the last index that at() accepts.
    return table.at(static_cast<int>(printed));
}

} // namespace Kestrel
