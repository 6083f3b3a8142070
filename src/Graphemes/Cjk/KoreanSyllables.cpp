#include "Graphemes/Cjk/KoreanSyllables.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

constexpr char16_t FirstSyllable = u'가';
constexpr char16_t LastSyllable = u'힣';
constexpr char16_t FirstJamo = u'ㄱ';
constexpr char16_t FirstVowel = u'ㅏ';
constexpr char16_t LastVowel = u'ㅣ';
constexpr int VowelCount = LastVowel - FirstVowel + 1;

constexpr std::u16string_view Initials = u"ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ";
constexpr std::u16string_view Finals[] = { u"",     u"ㄱ",   u"ㄲ",   u"ㄱㅅ", u"ㄴ",   u"ㄴㅈ", u"ㄴㅎ",
                                           u"ㄷ",   u"ㄹ",   u"ㄹㄱ", u"ㄹㅁ", u"ㄹㅂ", u"ㄹㅅ", u"ㄹㅌ",
                                           u"ㄹㅍ", u"ㄹㅎ", u"ㅁ",   u"ㅂ",   u"ㅂㅅ", u"ㅅ",   u"ㅆ",
                                           u"ㅇ",   u"ㅈ",   u"ㅊ",   u"ㅋ",   u"ㅌ",   u"ㅍ",   u"ㅎ" };
constexpr int FinalCount = std::ssize(Finals);
constexpr std::u16string_view VowelsBelow = u"ㅗㅛㅜㅠㅡ";

// The Hangul Jamo of each compatibility consonant; the vowels follow each other in both blocks.
constexpr std::u16string_view HangulConsonants =
    u"\u1100\u1101\u11AA\u1102\u11AC\u11AD\u1103\u1104\u1105\u11B0\u11B1\u11B2\u11B3\u11B4\u11B5"
    u"\u111A\u1106\u1107\u1108\u1121\u1109\u110A\u110B\u110C\u110D\u110E\u110F\u1110\u1111\u1112";
constexpr char16_t FirstHangulVowel = u'\u1161';

struct Composite {
    char16_t whole;
    char16_t left;
    char16_t right;
};

constexpr Composite Composites[] = {
    { u'ㅔ', u'ㅓ', u'ㅣ' }, { u'ㅖ', u'ㅕ', u'ㅣ' }, { u'ㅞ', u'ㅝ', u'ㅣ' },
    { u'ㄲ', u'ㄱ', u'ㄱ' }, { u'ㄸ', u'ㄷ', u'ㄷ' },
};

bool IsSyllable(int character)
{
    return character >= FirstSyllable && character <= LastSyllable;
}

bool IsVowel(char16_t jamo)
{
    return jamo >= FirstVowel && jamo <= LastVowel;
}

// 0 unless the jamo make exactly one syllable.
char16_t ComposeSyllable(std::u16string_view jamo)
{
    if (jamo.size() < 2 || !IsVowel(jamo[1]))
        return 0;
    const size_t initial = Initials.find(jamo[0]);
    const auto final = std::ranges::find(Finals, jamo.substr(2)) - std::begin(Finals);
    if (initial == Initials.npos || final == FinalCount)
        return 0;
    return static_cast<char16_t>(FirstSyllable + (initial * VowelCount + jamo[1] - FirstVowel) * FinalCount + final);
}

// Where the first syllable that begins at or after the position does: at the consonant before its vowel.
size_t FindSyllableStart(std::u16string_view jamo, size_t from)
{
    for (size_t i = from + 1; i < jamo.size(); ++i)
        if (IsVowel(jamo[i]))
            return i - 1;
    return jamo.size();
}

// Empty unless the grapheme is a syllable without a final consonant.
std::u16string GetOpenSyllableJamo(GridId grid)
{
    if (!IsSyllable(grid - FirstCharacterGrid))
        return {};
    const std::u16string jamo = DecomposeHangulSyllable(static_cast<char16_t>(grid - FirstCharacterGrid));
    return jamo.size() == 2 ? jamo : u"";
}

GridId ToGrapheme(char16_t character)
{
    if (character == 0)
        return NoGrid;
    if (IsSyllable(character))
        return FirstCharacterGrid + character;
    return FirstCharacterGrid
           + (IsVowel(character) ? FirstHangulVowel + character - FirstVowel : HangulConsonants[character - FirstJamo]);
}

} // namespace

std::u16string DecomposeHangulSyllable(char16_t symbol)
{
    if (!IsSyllable(symbol))
        return { symbol };
    const int index = symbol - FirstSyllable;
    std::u16string jamo{ Initials[index / FinalCount / VowelCount],
                         static_cast<char16_t>(FirstVowel + index / FinalCount % VowelCount) };
    return jamo.append(Finals[index % FinalCount]);
}

std::u16string ComposeHangulSyllables(std::u16string_view jamo)
{
    size_t start = FindSyllableStart(jamo, 0);
    std::u16string text(jamo.substr(0, start));
    while (start < jamo.size()) {
        const size_t end = FindSyllableStart(jamo, start + 2);
        size_t length = end - start;
        while (length > 0 && ComposeSyllable(jamo.substr(start, length)) == 0)
            --length;
        if (length > 0)
            text += ComposeSyllable(jamo.substr(start, length));
        text += jamo.substr(start + length, end - start - length);
        start = end;
    }
    return text;
}

char16_t ComposeJamoPair(char16_t initial, char16_t vowel)
{
    return ComposeSyllable(std::u16string{ initial, vowel });
}

CHangulSyllableShape ClassifyHangulSyllable(char16_t syllable)
{
    VSK_ASSERT(IsSyllable(syllable));
    const std::u16string jamo = DecomposeHangulSyllable(syllable);
    return { jamo, VowelsBelow.find(jamo[1]) == VowelsBelow.npos };
}

char16_t GetSplitFirstPart(char16_t jamo)
{
    const auto found = std::ranges::find(Composites, jamo, &Composite::whole);
    return found == std::end(Composites) ? 0 : found->left;
}

std::u16string GetSyllableParts(char16_t symbol, bool vertical)
{
    if (!IsSyllable(symbol))
        return {};
    const auto [jamo, isVowelAtRight] = ClassifyHangulSyllable(symbol);
    const bool hasFinal = jamo.size() > 2;
    std::u16string parts;
    if (vertical) {
        if (!isVowelAtRight)
            parts += jamo[0];
        if (hasFinal)
            parts += ComposeJamoPair(jamo[0], jamo[1]);
    } else if (isVowelAtRight && !hasFinal) {
        parts = { jamo[0], GetSplitFirstPart(jamo[0]), ComposeJamoPair(jamo[0], GetSplitFirstPart(jamo[1])) };
        std::erase(parts, 0);
    }
    return parts;
}

CGridArray GetSyllablePartGraphemes(GridId grid, bool vertical)
{
    CGridArray parts;
    if (IsSyllable(grid - FirstCharacterGrid))
        for (const char16_t part : GetSyllableParts(static_cast<char16_t>(grid - FirstCharacterGrid), vertical))
            parts.push_back(ToGrapheme(part));
    return parts;
}

char16_t GetCompatibilityJamo(GridId grid)
{
    if (grid < FirstCharacterGrid)
        return 0;
    const auto jamo = static_cast<char16_t>(grid - FirstCharacterGrid);
    if (jamo >= FirstHangulVowel && jamo < FirstHangulVowel + VowelCount)
        return static_cast<char16_t>(FirstVowel + jamo - FirstHangulVowel);
    const size_t index = HangulConsonants.find(jamo);
    return index == HangulConsonants.npos ? 0 : static_cast<char16_t>(FirstJamo + index);
}

bool IsSimpleKoreanGrapheme(GridId grid, bool vertical)
{
    const std::u16string jamo = GetOpenSyllableJamo(grid);
    return jamo.empty() ? GetCompatibilityJamo(grid) != 0 : (VowelsBelow.find(jamo[1]) != VowelsBelow.npos) == vertical;
}

GridId MergeKoreanGraphemes(GridId first, GridId second, bool vertical)
{
    const char16_t added = GetCompatibilityJamo(second);
    if (added == 0)
        return NoGrid;
    if (const char16_t initial = GetCompatibilityJamo(first); initial != 0)
        return ToGrapheme(ComposeJamoPair(initial, added));
    const std::u16string jamo = GetOpenSyllableJamo(first);
    if (jamo.empty())
        return NoGrid;
    if (vertical)
        return ToGrapheme(ComposeSyllable(jamo + added));
    for (const Composite& vowel : Composites)
        if (vowel.left == jamo[1] && vowel.right == added)
            return ToGrapheme(ComposeJamoPair(jamo[0], vowel.whole));
    return NoGrid;
}

bool IsVowelAToIPair(GridId first, GridId second)
{
    const std::u16string jamo = GetOpenSyllableJamo(first);
    return jamo.ends_with(u'ㅏ') && second == ToGrapheme(ComposeJamoPair(jamo[0], u'ㅣ'));
}

bool IsBarRoundPair(GridId bar, GridId round)
{
    return "| 1 l I"_grids.Has(bar) && "7 O g_O g_O1 g_o G_O dg o th_0 j_full_stop j_number_zero"_grids.Has(round);
}

} // namespace Kestrel
