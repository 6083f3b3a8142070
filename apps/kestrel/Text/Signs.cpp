#include "Text/TypographyRules.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>

namespace Kestrel {
namespace {

// Whether there is room for a space on either side of a sign.
bool HasRoom(const CWords& words, CWords::const_iterator word, size_t index, int xHeight)
{
    const CCharacters& characters = word->Best().characters;
    const int before =
        index > 0 ? GapBetween(characters[index - 1], characters[index]) : GetGapBefore(words, word, xHeight);
    const int after = index + 1 < characters.size() ? GapBetween(characters[index], characters[index + 1])
                                                    : GetGapBefore(words, std::next(word), xHeight);
    return std::min(before, after) >= NarrowestSpace * xHeight;
}

bool IsInsideNumber(const CCharacters& characters, size_t index)
{
    return index > 0 && index + 1 < characters.size() && IsDigit(characters[index - 1])
           && IsDigit(characters[index + 1]) && !characters[index + 1].flags.Has(CharacterFlag::Superscript);
}

bool IsGreek(const CTextCharacter& character)
{
    return character.character >= u'Ά' && character.character <= u'ώ';
}

// The library has one dot at mid-height, and takes that of "6 pages · 2 MB" and the Greek semicolon for a bullet, a
// hyphen or a 1. It is no bigger than a full stop.
void TellMiddleDots(CWords& words, int xHeight, double fullStop)
{
    constexpr double Tolerance = 1.33;
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        for (size_t index = 0; index < characters.size(); ++index) {
            CTextCharacter& dot = characters[index];
            const int width = dot.rect.Width();
            const int height = dot.rect.Height();
            if (!IsAmong(dot.character, u"•-1") || 3 * width > 4 * height || 2 * height > xHeight
                || width + height > 2 * Tolerance * fullStop * xHeight)
                continue;
            if (IsInsideNumber(characters, index))
                dot.character = u'.'; // of old-style figures, which hang below the line
            else if (HasRoom(words, word, index, xHeight)
                     || (index > 0 && index + 1 == characters.size() && IsGreek(characters[index - 1])))
                dot.character = u'·';
        }
    }
}

// The sign of "15 × 20 cm" is lower than an x.
bool MayBeTimesSign(const CTextCharacter& sign, int xHeight)
{
    constexpr double HighestSign = 0.9;
    return IsAmong(sign.character, u"xX") && sign.rect.Height() <= HighestSign * xHeight;
}

// As in "15×20".
void TellTimesSignInWord(CRecognizerTextWord& word, int xHeight)
{
    CCharacters& characters = CharactersOf(word);
    for (size_t index = 1; index + 1 < characters.size(); ++index)
        if (MayBeTimesSign(characters[index], xHeight) && IsInsideNumber(characters, index))
            characters[index].character = u'×';
}

void TellLoneTimesSign(CWords& words, CWords::iterator word, int xHeight)
{
    const auto next = std::next(word);
    CCharacters& characters = CharactersOf(*word);
    if (word == words.begin() || characters.size() > 1 || !MayBeTimesSign(characters[0], xHeight))
        return;
    const auto previous = std::prev(word);
    const bool isCount = std::ranges::all_of(CharactersOf(*previous), IsDigit); // as in "4 × screws"
    if (isCount
        || (next != words.end() && IsDigit(CharactersOf(*previous).back()) && IsDigit(CharactersOf(*next).front())))
        characters[0].character = u'×';
}

void TellTimesSigns(CWords& words, int xHeight)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        TellTimesSignInWord(*word, xHeight);
        TellLoneTimesSign(words, word, xHeight);
    }
}

// A dash before a number is a minus sign if it stands as high as the middle of the figures. Where it was typed as a
// hyphen it stays one.
void TellMinusSigns(CWords& words, int xHeight)
{
    constexpr double LowestMinus = 0.57; // in heights of the small letters
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const CRect& dash = characters[0].rect;
        if (characters.size() > 1 && characters[0].character == u'–' && IsDigit(characters[1])
            && word.Best().baseLine - (dash.top + dash.bottom) / 2.0 >= LowestMinus * xHeight)
            characters[0].character = u'−';
    }
}

// Signs that the library knows only as a likeness of others, but the character before them tells: the º of the Spanish
// "n.º", the ª of "D.ª", the Russian № and "m²", which it reads as a raised figure. It may leave out the point of
// "2.º", which Italian does not set.
void TellRaisedSigns(CWords& words, int xHeight, bool isCyrillic)
{
    constexpr double GapWithPoint = 0.45; // in heights of the small letters
    const auto isIn = [&](std::u16string_view language) {
        return std::ranges::any_of(
            words, [=](const CRecognizerTextWord& word) { return word.Best().languageName == language; });
    };
    const bool setsPoint = isIn(u"Spanish") || isIn(u"Portuguese");
    const bool hasOrdinals = setsPoint || isIn(u"Italian");
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 1; index < characters.size(); ++index) {
            CTextCharacter& left = characters[index - 1];
            CTextCharacter& sign = characters[index];
            const bool isRaised = sign.flags.Has(CharacterFlag::Superscript);
            const bool endsWord = index + 1 == characters.size() || !u_isalnum(characters[index + 1].character);
            if (sign.character == u'°' && left.character == u'.') {
                sign.character = u'º';
            } else if (sign.character == u'°' && left.character == u'N' && isCyrillic) {
                JoinWithNext(characters, characters.begin() + index - 1, u'№');
            } else if (sign.character == u'°' && setsPoint && endsWord && IsDigit(left)
                       && GapBetween(left, sign) >= GapWithPoint * xHeight) {
                sign.character = u'º';
                CTextCharacter point = left;
                point.character = u'.';
                point.rect = { left.rect.right, left.rect.bottom, sign.rect.left, left.rect.bottom };
                characters.insert(characters.begin() + index, point);
            } else if (isRaised && (IsAmong(sign.character, u"23") && IsAmong(left.character, u"mм"))) {
                sign.character = sign.character == u'2' ? u'²' : u'³';
                sign.flags.Set(CharacterFlag::Superscript, false);
            } else if (isRaised && sign.character == u'a' && hasOrdinals && endsWord
                       && (left.character == u'.' || IsDigit(left))) {
                sign.character = u'ª';
                sign.flags.Set(CharacterFlag::Superscript, false);
            }
        }
    }
}

// How far a mark reaches below the base line, in heights of the small letters.
double MeasureDepth(const CRecognizerTextWord& word, const CTextCharacter& mark, int xHeight)
{
    return double(mark.rect.bottom - word.Best().baseLine) / std::max(xHeight, 1);
}

// Where the print is so small that commas have hardly a tail, the library takes them for full stops, and semicolons for
// colons. They are still higher than wide, and reach below the line. A colon that seems to do so may belong to figures
// or letters that stand low, but a semicolon is higher than a small letter too.
void TellCommas(CWords& words, int xHeight, double leastDepth)
{
    constexpr double LeastSlimness = 1.2;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        // Without a letter that shows the base line. That of Arabic is no measure, and its commas are others.
        if (characters.size() == 1 || std::ranges::any_of(characters, IsArabicLetter))
            continue;
        for (CTextCharacter& mark : characters) {
            if (!IsAmong(mark.character, u".:") || MeasureDepth(word, mark, xHeight) <= leastDepth)
                continue;
            if (mark.character == u':' && mark.rect.Height() > (1 + leastDepth) * xHeight)
                mark.character = u';';
            else if (mark.character == u'.' && mark.rect.Height() >= LeastSlimness * mark.rect.Width())
                mark.character = u',';
        }
    }
}

// Between a label and its amount, a full stop with a space on either side is a colon whose upper dot is too faint.
void TellLoneColons(CWords& words, int xHeight)
{
    constexpr size_t PointFromEnd = 3;
    for (auto word = std::next(words.begin()); word != words.end() && std::next(word) != words.end(); ++word) {
        const char16_t labelEnd = std::prev(word)->Best().characters.back().character;
        const std::u16string amount = std::next(word)->Best().Text();
        const bool hasCents = amount.size() > PointFromEnd && IsAmong(amount[amount.size() - PointFromEnd], u".,");
        if (word->Best().Text() == u"." && HasRoom(words, word, 0, xHeight) && IsFigure(amount.front()) && hasCents
            && (u_isalpha(labelEnd) || labelEnd == u')'))
            CharactersOf(*word).front().character = u':';
    }
}

// Cut in two, the sign of "4.2%" passes for "96". It is no higher than wide, which two figures are not.
void JoinPercentSigns(CWords& words)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto areHalves = [](const CTextCharacter& left, const CTextCharacter& right) {
            const CRect whole = left.rect | right.rect;
            return left.character == u'9' && right.character == u'6' && right.rect.left <= left.rect.right
                   && whole.Width() < whole.Height();
        };
        const auto left = std::ranges::adjacent_find(characters, areHalves);
        if (left != characters.end())
            JoinWithNext(characters, left, u'%');
    }
}

} // namespace

CSignMeasures MeasureSigns(std::span<CPageBlock> blocks)
{
    constexpr double UsualTail = 0.2;
    constexpr double ShareOfTail = 0.65;
    constexpr double LeastDepth = 0.1;
    CSignMeasures measures;
    std::vector<double> widths; // of the full stops
    std::vector<double> stops;
    std::vector<double> commas;
    for (CRecognizerTextLine& line : LinesOf(blocks)) {
        const int xHeight = std::max(GetXHeight(line), 1);
        measures.isCyrillic |= HasCyrillic(line.words);
        for (CRecognizerTextWord& word : line.words)
            for (const CTextCharacter& mark : CharactersOf(word))
                if (mark.character == u'.') {
                    widths.push_back(double(mark.rect.Width()) / xHeight);
                    stops.push_back(MeasureDepth(word, mark, xHeight));
                } else if (mark.character == u',') {
                    commas.push_back(MeasureDepth(word, mark, xHeight));
                }
    }
    if (!widths.empty())
        measures.fullStop = Median(widths);
    // Some of the full stops are commas, which lie lower.
    std::ranges::sort(stops);
    const double stop = stops.empty() ? 0 : stops[stops.size() / 4];
    const double comma = commas.empty() ? stop + UsualTail : Median(commas);
    measures.leastCommaDepth = std::max(std::lerp(stop, comma, ShareOfTail), LeastDepth);
    return measures;
}

void TellSigns(CRecognizerTextLine& line, int xHeight, const CSignMeasures& page)
{
    CWords& words = line.words;
    TellCommas(words, xHeight, page.leastCommaDepth);
    if (page.fullStop)
        TellMiddleDots(words, xHeight, *page.fullStop);
    TellLoneColons(words, xHeight);
    TellTimesSigns(words, xHeight);
    JoinPercentSigns(words);
    TellMinusSigns(words, xHeight);
    TellRaisedSigns(words, xHeight, page.isCyrillic);
}

} // namespace Kestrel
