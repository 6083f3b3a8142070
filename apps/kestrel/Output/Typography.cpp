#include "Output/Typography.h"

#include "Layout/Median.h"
#include "Output/FigureCells.h"
#include "Output/FigureSpaces.h"
#include "Output/HangulSpaces.h"
#include "Output/IdeographMarks.h"
#include "Output/SharedLetters.h"
#include "Output/Signs.h"
#include "Output/TextParts.h"
#include "Output/WordSpaces.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <cctype>
#include <map>

namespace Kestrel {
namespace {

// In heights of the small letters. An en is about 1.1 of them, an em 2.2.
constexpr double ShortestEmDash = 1.45;
constexpr double ShortestEnDash = 0.68;
constexpr double LowestCapital = 1.2;

// A letter and its marks.
std::u16string Decompose(char16_t character)
{
    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString parts;
    const bool hasParts = icu::Normalizer2::getNFDInstance(status)->getDecomposition(character, parts);
    return U_SUCCESS(status) && hasParts ? std::u16string(parts.getBuffer(), size_t(parts.length()))
                                         : std::u16string(1, character);
}

// Of Latin, Greek or Cyrillic.
bool IsAnyLetter(const CTextCharacter& character)
{
    return IsLetter(character) || (character.character >= u'À' && character.character < u'\u0530');
}

// The widths of the page's hyphens, in heights of the small letters.
struct CHyphens {
    double median = 0.48; // on a page without any
    // En dashes stand beside letters as well, as in "Monday–Friday", so the narrower ones are surer.
    std::optional<double> narrow;
};

// Only those beside a letter are likely to be hyphens.
CHyphens MeasureHyphens(std::span<CPageBlock> blocks)
{
    std::vector<double> widths;
    for (CPageBlock& block : blocks) {
        for (CRecognizerTextLine& line : block.text.lines) {
            for (CRecognizerTextWord& word : line.words) {
                const CCharacters& characters = CharactersOf(word);
                for (size_t index = 1; index + 1 < characters.size(); ++index)
                    if (characters[index].character == u'-'
                        && (IsAnyLetter(characters[index - 1]) || IsAnyLetter(characters[index + 1])))
                        widths.push_back(double(characters[index].rect.Width()) / std::max(GetXHeight(line), 1));
            }
        }
    }
    if (widths.empty())
        return {};
    constexpr size_t EnoughHyphens = 3;
    std::ranges::sort(widths);
    CHyphens hyphens{ .median = widths[(widths.size() - 1) / 2] };
    if (widths.size() >= EnoughHyphens)
        hyphens.narrow = widths[widths.size() / 4];
    return hyphens;
}

// A range goes upwards, as in "22–136" and "134–40"; most telephone numbers and dates do not.
bool IsRange(const CCharacters& characters, size_t dash)
{
    std::u16string from;
    std::u16string to;
    for (size_t index = dash; index > 0 && IsDigit(characters[index - 1]); --index)
        from.insert(from.begin(), characters[index - 1].character);
    for (size_t index = dash + 1; index < characters.size() && IsDigit(characters[index]); ++index)
        to += characters[index].character;
    return !from.empty() && !to.empty() && from.front() != u'0' && to.front() != u'0'
           && (to.size() != from.size() || to > from);
}

enum class DashPlace { Alone, InRange, InNumber, InWord };

DashPlace FindPlace(const CRecognizerTextWord& word, size_t index)
{
    const CCharacters& characters = word.Best().characters;
    if (word.Best().flags.Has(TextWordFlag::FixedPitch)) // where a hyphen is as wide as a letter
        return DashPlace::InWord;
    if (IsRange(characters, index))
        return DashPlace::InRange;
    const bool isInNumber = index + 1 < characters.size() && IsDigit(characters[index + 1])
                            && (index == 0 || IsDigit(characters[index - 1]));
    return isInNumber ? DashPlace::InNumber : characters.size() == 1 ? DashPlace::Alone : DashPlace::InWord;
}

// The library has one long dash, and takes an en dash for it or for a hyphen. Print has three, which differ only in
// their width; that of a hyphen depends much on the face.
char16_t TellDash(const CTextCharacter& dash, DashPlace place, int xHeight, const CHyphens& hyphens)
{
    // In hyphens of the page.
    constexpr double WidestHyphen = 1.2;
    constexpr double NarrowestEnDash = 1.4;
    const int width = dash.rect.Width();
    const bool isSure = place == DashPlace::InRange || (place == DashPlace::InNumber && hyphens.narrow);
    const double hyphen = isSure ? hyphens.narrow.value_or(hyphens.median) : hyphens.median;
    const double inHyphens = width / (hyphen * xHeight);
    const bool isWide = width > ShortestEnDash * xHeight && inHyphens > NarrowestEnDash;
    const bool mayBeMisread = place == DashPlace::Alone || isSure;
    if (dash.character == u'-' && !(mayBeMisread && isWide && 2 * width > 5 * dash.rect.Height()))
        return u'-';
    if (width >= ShortestEmDash * xHeight || width <= dash.rect.Height())
        return u'—';
    return inHyphens < WidestHyphen ? u'-' : u'–';
}

void TellDashes(CWords& words, int xHeight, const CHyphens& hyphens)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 0; index < characters.size(); ++index)
            if (characters[index].character == u'-' || characters[index].character == u'—')
                characters[index].character = TellDash(characters[index], FindPlace(word, index), xHeight, hyphens);
    }
}

// Alone, an old-style 1 passes for the numeral I, and the O of "O King" for a zero. The one is as low as the small
// letters, and the other rounder than any digit.
void TellLoneFigures(CWords& words, int xHeight)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const auto next = std::next(word);
        if (next == words.end() || !next->Best().flags.Has(TextWordFlag::InDictionary)
            || std::ranges::count_if(characters, IsAlphanumeric) != 1)
            continue;
        CTextCharacter& sign = *std::ranges::find_if(characters, IsAlphanumeric);
        const bool isTall = sign.rect.Height() >= LowestCapital * xHeight;
        if (sign.character == u'I' && !isTall && next->Best().Rect().Height() >= LowestCapital * sign.rect.Height())
            sign.character = u'1';
        else if (sign.character == u'0' && isTall && 5 * sign.rect.Width() >= 4 * sign.rect.Height())
            sign.character = u'O';
    }
}

// The zero of Thai is a ring as well, but a number has figures of one kind. The library may take it for several words.
void TellThaiZeros(CWords& words)
{
    constexpr char16_t ThaiZero = u'๐';
    std::vector<CTextCharacter*> zeros;
    bool hasDigit = false;
    bool hasThaiDigit = false;
    for (CRecognizerTextWord& word : words) {
        for (CTextCharacter& sign : CharactersOf(word)) {
            hasDigit |= IsDigit(sign);
            hasThaiDigit |= sign.character > ThaiZero && sign.character <= u'๙';
            if (sign.character == ThaiZero)
                zeros.push_back(&sign);
        }
        if (word.Best().flags.Has(TextWordFlag::Continued))
            continue;
        if (hasDigit && !hasThaiDigit)
            for (CTextCharacter* zero : zeros)
                zero->character = u'0';
        zeros.clear();
        hasDigit = hasThaiDigit = false;
    }
}

// The height from which a letter with these marks is a capital, in heights of the small letters.
double GetLowestCapital(std::u16string_view marks)
{
    constexpr char16_t Horn = u'\u031B';
    constexpr char16_t DotBelow = u'\u0323';
    const auto dots = std::ranges::count(marks, DotBelow);
    const auto horns = std::ranges::count(marks, Horn);
    const bool hasMarkAbove = std::ssize(marks) > dots + horns;
    return (hasMarkAbove ? 1.68 : horns > 0 ? 1.29 : LowestCapital) + 0.32 * double(dots);
}

// The library reads Vietnamese without regard to the heights of letters, and nothing else tells the case of these.
void TellCases(CWords& words, int xHeight)
{
    constexpr std::u16string_view AlikeInBothCases = u"cosuvwxz";
    for (CRecognizerTextWord& word : words) {
        if (word.Best().languageName != u"Vietnamese")
            continue;
        CCharacters& characters = CharactersOf(word);
        const auto isAlike = [&](const CTextCharacter& letter) {
            return AlikeInBothCases.find(char16_t(u_tolower(Decompose(letter.character).front())))
                   != std::u16string_view::npos;
        };
        // The height of a line without small letters may be that of its capitals.
        const bool hasSureCapital = std::ranges::any_of(characters, [&](const CTextCharacter& letter) {
            return IsLetter(letter) && std::isupper(letter.character) && !isAlike(letter);
        });
        bool followsSmallLetter = false;
        for (CTextCharacter& letter : characters) {
            const std::u16string parts = Decompose(letter.character);
            const bool isTall =
                letter.rect.Height() >= GetLowestCapital(std::u16string_view(parts).substr(1)) * xHeight;
            if (isAlike(letter) && isTall && !followsSmallLetter)
                letter.character = char16_t(u_toupper(letter.character));
            else if (isAlike(letter) && !isTall && !hasSureCapital)
                letter.character = char16_t(u_tolower(letter.character));
            followsSmallLetter = u_islower(letter.character);
        }
    }
}

// Without a dictionary, the library takes these for small letters.
void TellUkrainianCapitals(CWords& words, int xHeight)
{
    constexpr struct {
        char16_t letter;
        char16_t capital;
        double lowestCapital;
    } Rows[] = { { u'ї', u'Ї', 1.5 }, { u'ґ', u'Ґ', 1.45 } };
    for (CRecognizerTextWord& word : words) {
        CTextCharacter& first = CharactersOf(word).front();
        for (const auto& row : Rows)
            if (first.character == row.letter && first.rect.Height() >= row.lowestCapital * xHeight)
                first.character = row.capital;
    }
}

// Counts the shapes of a sign on a page.
using CShapeCounts = std::map<int, int>;

int MostFrequent(const CShapeCounts& counts)
{
    return std::ranges::max_element(
               counts, {}, [](const auto& shape) { return shape.second; })
        ->first;
}

// A serif I before a colon, as in "I:12", makes a better number than a word. In old books the 1 does have that shape,
// so it is left alone unless the page's other ones, those amid numbers, look different.
void TellLeadingLetters(std::span<CPageBlock> blocks)
{
    constexpr int EnoughOnes = 3;
    CShapeCounts ones;
    CShapeCounts letters;
    std::vector<CTextCharacter*> doubtful;
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            for (CRecognizerTextWord& word : line.words) {
                CCharacters& characters = CharactersOf(word);
                for (size_t index = 0; index < characters.size(); ++index) {
                    CTextCharacter& sign = characters[index];
                    if (sign.character == u'I')
                        ++letters[sign.grapheme];
                    else if (sign.character == u'1' && index > 0 && IsDigit(characters[index - 1]))
                        ++ones[sign.grapheme];
                    else if (sign.character == u'1' && index == 0 && characters.size() > 2
                             && characters[1].character == u':')
                        doubtful.push_back(&sign);
                }
            }
    if (ones.empty() || ones[MostFrequent(ones)] < EnoughOnes)
        return;
    for (CTextCharacter* sign : doubtful)
        if (sign->grapheme != MostFrequent(ones) && letters.contains(sign->grapheme))
            sign->character = u'I';
}

} // namespace

void RefineTypography(std::span<CPageBlock> blocks)
{
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            line.words.remove_if([](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
    for (CPageBlock& block : blocks)
        if (!block.flags.Has(BlockFlag::Vertical))
            RestoreFigureCells(block);
    TellLeadingLetters(blocks);
    SettleFigureSpaces(blocks);
    SettleHangulSpaces(blocks);
    const CHyphens hyphens = MeasureHyphens(blocks);
    const std::optional<double> fullStop = MeasureFullStops(blocks);
    for (CPageBlock& block : blocks) {
        const bool isColumn = block.flags.Has(BlockFlag::Vertical);
        const CRecognizerTextLine* before = nullptr;
        for (CRecognizerTextLine& line : block.text.lines) {
            const bool isDone = line.words.empty() || RefineIdeographMarks(line, isColumn);
            if (isDone && before && !isColumn)
                JoinBrokenKatakana(*before, line);
            before = &line;
            if (isDone)
                continue;
            const int xHeight = GetXHeight(line);
            TellDashes(line.words, xHeight, hyphens);
            TellSigns(line.words, xHeight, fullStop);
            RestoreCommas(ListCharacters(line), xHeight);
            TellLoneFigures(line.words, xHeight);
            TellThaiZeros(line.words);
            SettleSharedLetters(line);
            TellCases(line.words, xHeight);
            TellUkrainianCapitals(line.words, xHeight);
            SettleWordSpaces(line.words, xHeight);
        }
    }
}

} // namespace Kestrel
