#include "Text/TypographyRules.h"

#include <algorithm>

namespace Kestrel {
namespace {

// In heights of the small letters. An en dash has 0.75 to 1.1 of them, an em dash 1.2 to 2.2.
constexpr double ShortestEmDash = 1.25;
constexpr double ShortestExpectedEmDash = 1.05;
constexpr double ShortestEnDash = 0.68;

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

// Where the library takes an en dash for a hyphen: alone, in a range, and before a number. There many print a hyphen,
// so those of the page must be known. With a fixed pitch, a hyphen is as wide.
bool MayBeMisread(const CRecognizerTextWord& word, size_t dash, bool areHyphensKnown)
{
    const CCharacters& characters = word.Best().characters;
    const bool isBeforeNumber = areHyphensKnown && dash == 0 && characters.size() > 1 && IsDigit(characters[1]);
    return !word.Best().flags.Has(TextWordFlag::FixedPitch)
           && (characters.size() == 1 || isBeforeNumber || IsRange(characters, dash));
}

// The library has one long dash, and takes an en dash for it or for a hyphen. Print has three, which differ only in
// their width; that of a hyphen depends much on the face.
char16_t TellDash(const CTextCharacter& dash, bool mayBeMisread, int xHeight, double hyphen)
{
    // In hyphens of the page.
    constexpr double WidestHyphen = 1.2;
    constexpr double NarrowestEnDash = 1.4;
    const int width = dash.rect.Width();
    const double inHyphens = width / (hyphen * xHeight);
    const bool isWide = width > ShortestEnDash * xHeight && inHyphens > NarrowestEnDash;
    if (dash.character == u'-' && !(mayBeMisread && isWide && 2 * width > 5 * dash.rect.Height()))
        return u'-';
    if (width >= ShortestEmDash * xHeight)
        return u'—';
    return inHyphens < WidestHyphen ? u'-' : u'–';
}

// Russian sets an em dash between words, and Spanish one before and behind what the speaker does, as in "—dijo—".
bool IsEmDashExpected(const CCharacters& characters, size_t dash, bool isCyrillic)
{
    const bool followsLetter = dash > 0 && IsEuropeanLetter(characters[dash - 1]);
    const bool precedesLetter = dash + 1 < characters.size() && IsEuropeanLetter(characters[dash + 1]);
    return followsLetter != precedesLetter || (isCyrillic && characters.size() == 1);
}

// Old black letter sets two slanted strokes in the middle of the line on both sides of a quotation.
void TellStrokeQuotes(CCharacters& characters, int xHeight)
{
    const auto isStroke = [&](const CTextCharacter& sign) {
        return sign.character == u'-' && 2 * sign.rect.Height() > xHeight
               && 4 * sign.rect.Width() < 3 * sign.rect.Height();
    };
    for (size_t index = 0; index + 1 < characters.size(); ++index)
        if (isStroke(characters[index]) && isStroke(characters[index + 1]))
            JoinWithNext(characters, characters.begin() + index, index == 0 ? u'„' : u'"');
}

} // namespace

// Only those beside a letter are likely to be hyphens.
std::optional<double> MeasureHyphens(std::span<CPageBlock> blocks)
{
    constexpr size_t EnoughHyphens = 3;
    std::vector<double> widths;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words) {
            const CCharacters& characters = CharactersOf(word);
            for (size_t index = 1; index + 1 < characters.size(); ++index)
                if (characters[index].character == u'-'
                    && (IsEuropeanLetter(characters[index - 1]) || IsEuropeanLetter(characters[index + 1])))
                    widths.push_back(double(characters[index].rect.Width()) / std::max(GetXHeight(line), 1));
        }
    return widths.size() < EnoughHyphens ? std::nullopt : std::optional(Median(widths));
}

void TellDashes(CWords& words, int xHeight, std::optional<double> hyphen)
{
    constexpr double UsualHyphen = 0.48;
    const bool isCyrillic = HasCyrillic(words);
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        TellStrokeQuotes(characters, xHeight);
        for (size_t index = 0; index < characters.size(); ++index) {
            CTextCharacter& dash = characters[index];
            if (dash.character != u'-' && dash.character != u'—')
                continue;
            dash.character =
                TellDash(dash, MayBeMisread(word, index, hyphen.has_value()), xHeight, hyphen.value_or(UsualHyphen));
            if (dash.character == u'–' && dash.rect.Width() >= ShortestExpectedEmDash * xHeight
                && IsEmDashExpected(characters, index, isCyrillic))
                dash.character = u'—';
        }
    }
}

} // namespace Kestrel
