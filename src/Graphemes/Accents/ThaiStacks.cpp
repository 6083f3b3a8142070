/*
 * Works out the base, added mark, name and text of a Thai stack from its id, as each consonant
 * owns 52 consecutive ids. A two-mark stack has a one-mark stack as its base, so marks come off
 * one at a time. FindThaiStack goes the other way, through an index built on the first search.
 */
#include "Graphemes/Accents/ThaiStacks.h"

#include "Graphemes/Accents/AccentMarks.h"

#include <Kestrel/Utf8.h>

#include <map>

namespace Kestrel {
namespace {

// Each consonant has these forms in turn: with each mark above, with each mark below, and with each of the two vowels
// below under each tone.
constexpr int AboveCount = int(AccentKind::LastThaiAbove) - int(AccentKind::FirstThaiAbove) + 1;
constexpr int BelowCount = int(AccentKind::ThaiPhinthu) - int(AccentKind::ThaiSaraU) + 1;
constexpr int ToneCount = 4;
// The place of ek among the marks above, counted from 0; the other three tones follow it.
constexpr int FirstToneAbove = 6;
constexpr int FirstTwoMarkForm = AboveCount + BelowCount;
// 41 marks above, 3 below and 2 times 4 pairs make 52 forms, so 2,288 ids serve 44 consonants.
constexpr int FormCount = FirstTwoMarkForm + 2 * ToneCount;

int GetForm(GridId stack)
{
    return (stack - FirstThaiStack) % FormCount;
}

// The vowels ru and lu stand among the consonants, and carry no marks.
GridId GetConsonant(int index)
{
    GridId grid = "kai"_grid + index;
    // The step over ru must come first, so that the comparison with lu sees the shifted id.
    grid += grid >= "ru"_grid;
    return grid + (grid >= "lu"_grid);
}

std::map<std::string, GridId, std::less<>> IndexStacks()
{
    std::map<std::string, GridId, std::less<>> ids;
    for (GridId stack = FirstThaiStack; stack <= LastThaiStack; ++stack) {
        // Each stack goes in under its name and its text; if a key repeats, emplace keeps the
        // lower id.
        ids.emplace(GetThaiStackName(stack), stack);
        ids.emplace(Vsk::ToUtf8(GetThaiStackText(stack)), stack);
    }
    return ids;
}

} // namespace

GridId GetThaiStackBase(GridId stack)
{
    const int form = GetForm(stack);
    // Form 49 is 5 past 44: 5 / 4 picks the second vowel, form 42 of the same consonant, and
    // GetThaiStackAccent takes 5 % 4 for the tone tho.
    return form < FirstTwoMarkForm ? GetConsonant((stack - FirstThaiStack) / FormCount)
                                   : stack - form + AboveCount + (form - FirstTwoMarkForm) / ToneCount;
}

AccentKind GetThaiStackAccent(GridId stack)
{
    const int form = GetForm(stack);
    if (form >= AboveCount && form < FirstTwoMarkForm)
        return AccentKind(int(AccentKind::ThaiSaraU) + form - AboveCount);
    const int above = form < AboveCount ? form : FirstToneAbove + (form - FirstTwoMarkForm) % ToneCount;
    return AccentKind(int(AccentKind::FirstThaiAbove) + above);
}

std::string GetThaiStackName(GridId stack)
{
    return GetGridNameUtf8(GetThaiStackBase(stack)) + GetGridNameUtf8(GetMarkOfAccent(GetThaiStackAccent(stack)));
}

std::u16string GetThaiStackText(GridId stack)
{
    return GetGridUnicode(GetThaiStackBase(stack)) + GetGridUnicode(GetMarkOfAccent(GetThaiStackAccent(stack)));
}

std::optional<GridId> FindThaiStack(std::string_view name)
{
    static const auto ids = IndexStacks();
    const auto found = ids.find(name);
    return found != ids.end() ? std::optional(found->second) : std::nullopt;
}

} // namespace Kestrel
