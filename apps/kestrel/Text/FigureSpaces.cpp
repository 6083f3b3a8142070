#include "Text/TypographyRules.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <string_view>

namespace Kestrel {
namespace {

// In heights of a figure. A space is about 0.35 of them.
constexpr double WidestJoint = 0.2;
constexpr double NarrowestFigureSpace = 0.3;
constexpr double WidestSpace = 1; // between words; more parts the cells of a table
constexpr double Tolerance = 0.1;

bool IsOne(const CTextCharacter& character)
{
    return character.character == u'1';
}

bool IsWideFigure(const CTextCharacter& character)
{
    return IsDigit(character) && !IsOne(character) && !character.rect.IsEmpty();
}

// The white between the ink of neighbours, in heights of the higher one.
double MeasureGap(const CTextCharacter& left, const CTextCharacter& right)
{
    return double(GapBetween(left, right)) / std::max({ left.rect.Height(), right.rect.Height(), 1 });
}

// How much white a 1 has on either side beyond that of another figure.
struct COneMargins {
    double left = 0;
    double right = 0;
};

using CLineCharacters = std::vector<CTextCharacter*>;

// The usual gap between two other figures, and their width.
struct CFigureMeasures {
    double gap = 0;
    double width = 0;
};

std::optional<CFigureMeasures> MeasureFigures(std::span<const CLineCharacters> lines)
{
    std::vector<double> gaps;
    std::vector<double> widths;
    for (const CLineCharacters& line : lines)
        for (size_t index = 1; index < line.size(); ++index)
            if (const double gap = MeasureGap(*line[index - 1], *line[index]);
                gap < WidestSpace && IsWideFigure(*line[index - 1]) && IsWideFigure(*line[index])) {
                gaps.push_back(gap);
                widths.push_back(double(line[index]->rect.Width()) / line[index]->rect.Height());
            }
    return gaps.empty() ? std::nullopt : std::optional(CFigureMeasures{ Median(gaps), Median(widths) });
}

// Where all figures are equally broad, a narrow 1 stands in the middle of its room. So one with a neighbour on a single
// side tells enough, unless there is a space between the two.
std::optional<COneMargins> MeasureOnesAtEnds(std::span<const CLineCharacters> lines, const CFigureMeasures& usual)
{
    constexpr double LeastMargin = 0.08;
    std::vector<double> margins;
    for (const CLineCharacters& line : lines)
        for (size_t index = 1; index < line.size(); ++index) {
            const CTextCharacter& left = *line[index - 1];
            const CTextCharacter& right = *line[index];
            if (!(IsOne(left) && IsWideFigure(right)) && !(IsWideFigure(left) && IsOne(right)))
                continue;
            const CRect& one = IsOne(left) ? left.rect : right.rect;
            const double margin = MeasureGap(left, right) - usual.gap;
            if (margin > LeastMargin
                && std::abs(2 * margin + double(one.Width()) / one.Height() - usual.width) <= Tolerance)
                margins.push_back(margin);
        }
    return margins.empty() ? std::nullopt : std::optional(COneMargins{ Median(margins), Median(margins) });
}

// Looks at ones between other figures. Only where these are as far apart as if they all were equally broad does the run
// hold no space, and has not been closed up by the layout. Where most are nearer, the 1 is narrow, and a run that seems
// to fit does hold a space.
std::optional<COneMargins> MeasureOnes(std::span<const CLineCharacters> lines)
{
    const std::optional<CFigureMeasures> usual = MeasureFigures(lines);
    if (!usual)
        return std::nullopt;
    std::vector<double> before;
    std::vector<double> after;
    size_t nearer = 0;
    for (const CLineCharacters& line : lines) {
        const auto isNoOne = [](const CTextCharacter* character) { return !IsOne(*character); };
        for (auto left = line.begin(); left != line.end(); ++left) {
            const auto right = std::find_if(std::next(left), line.end(), isNoOne);
            if (right == line.end() || !IsWideFigure(**left) || !IsWideFigure(**right) || right - left == 1)
                continue;
            const double expected = (right - left) * usual->gap + (right - left - 1) * usual->width;
            const double excess = MeasureGap(**left, **right) - expected;
            nearer += excess < -Tolerance;
            if (std::abs(excess) > Tolerance)
                continue;
            before.push_back(MeasureGap(**left, **std::next(left)) - usual->gap);
            after.push_back(MeasureGap(**std::prev(right), **right) - usual->gap);
        }
    }
    if (before.empty())
        return MeasureOnesAtEnds(lines, *usual);
    return nearer > 2 * before.size() ? std::nullopt : std::optional(COneMargins{ Median(before), Median(after) });
}

bool IsAlphanumericOr(const CTextCharacter& character, std::u16string_view signs)
{
    return IsAlphanumeric(character) || IsAmong(character.character, signs);
}

// The usual white between the words of a line, without that between the cells of a table; none for a line of one word.
// Other scripts have spaces of their own.
double MeasureSpaces(const CRecognizerTextLine& line)
{
    const auto isEuropean = [](const CTextCharacter& sign) { return IsDigit(sign) || IsEuropeanLetter(sign); };
    std::vector<double> gaps;
    for (auto word = line.words.begin(); std::next(word) != line.words.end(); ++word) {
        const CTextCharacter& left = word->Best().characters.back();
        const CTextCharacter& right = std::next(word)->Best().characters.front();
        const double gap = MeasureGap(left, right);
        if (!word->Best().flags.Has(TextWordFlag::Continued) && gap < WidestSpace && isEuropean(left)
            && isEuropean(right))
            gaps.push_back(gap);
    }
    return gaps.empty() ? 0 : Median(gaps);
}

// The y of "only 1.9%" and the j of "31 janvier" reach over the space beside them.
bool IsKnownWord(const CRecognizerTextWord& word)
{
    constexpr int ShortestWord = 3;
    return word.Best().flags.Has(TextWordFlag::InDictionary) && word.Best().coreLength >= ShortestWord
           && IsLetter(word.Best().characters.front());
}

// Two ones have much white between them anyway, so the library closes up "1 1/2", which has more than a usual space.
void SettleSpaces(CRecognizerTextLine& line, const std::optional<COneMargins>& margins)
{
    constexpr double LeastSpace = 1.3; // in usual ones
    const double usualSpace = MeasureSpaces(line);
    for (auto word = line.words.begin(); std::next(word) != line.words.end(); ++word) {
        const CTextCharacter& left = word->Best().characters.back();
        const CTextCharacter& right = std::next(word)->Best().characters.front();
        const double gap = MeasureGap(left, right);
        if (usualSpace > 0 && IsDigit(left) && IsDigit(right) && gap >= LeastSpace * usualSpace) {
            SetSpaceAfter(*word, true);
        } else if (margins && (IsOne(left) || IsOne(right)) && IsAlphanumericOr(left, u"-–/,;([")
                   && IsAlphanumericOr(right, u"-–/%)]")) {
            const double space = gap - (IsOne(left) ? margins->right : 0) - (IsOne(right) ? margins->left : 0);
            if (space < WidestJoint && !IsSmallLetter(left) && !IsLetter(right) && !IsKnownWord(*word))
                SetSpaceAfter(*word, false);
            else if (space > std::max(NarrowestFigureSpace, usualSpace / 2))
                SetSpaceAfter(*word, true);
        }
    }
}

} // namespace

void SettleFigureSpaces(std::span<CPageBlock> blocks)
{
    std::vector<CLineCharacters> lines;
    std::ranges::transform(LinesOf(blocks), std::back_inserter(lines), ListCharacters);
    const std::optional<COneMargins> margins = MeasureOnes(lines);
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            if (!line.words.empty() && !block.flags.Has(BlockFlag::Vertical))
                SettleSpaces(line, margins);
}

} // namespace Kestrel
