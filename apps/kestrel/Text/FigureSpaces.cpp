#include "Text/Cjk/CjkCharacters.h"
#include "Text/TypographyRules.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <optional>
#include <string_view>

namespace Kestrel {
namespace {

// In heights of a figure. A space is about 0.35 of them.
constexpr double NarrowestFigureSpace = 0.3;
constexpr double NarrowestSpaceAmongIdeographs = 0.5;
constexpr double WidestSpace = 1; // between words; more parts the cells of a table
constexpr double Tolerance = 0.05;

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

// How much white a 1 has on either side beyond that of another figure; no number if nothing tells.
struct COneMargins {
    double left = std::numeric_limits<double>::quiet_NaN();
    double right = left;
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

// In most faces all figures are equally broad, so a 1 has the white beside it that it lacks in width. A space is more.
COneMargins MeasureOnes(std::span<const CLineCharacters> lines)
{
    const std::optional<CFigureMeasures> usual = MeasureFigures(lines);
    std::vector<double> before;
    std::vector<double> after;
    for (const CLineCharacters& line : lines)
        for (size_t index = 1; usual && index < line.size(); ++index) {
            const CTextCharacter& left = *line[index - 1];
            const CTextCharacter& right = *line[index];
            if (!(IsOne(left) && IsWideFigure(right)) && !(IsWideFigure(left) && IsOne(right)))
                continue;
            const CRect& one = IsOne(left) ? left.rect : right.rect;
            const double margin = MeasureGap(left, right) - usual->gap;
            if (margin <= usual->width - double(one.Width()) / std::max(one.Height(), 1) + Tolerance)
                (IsOne(left) ? after : before).push_back(margin);
        }
    COneMargins margins;
    if (!before.empty() || !after.empty())
        margins = { Median(before.empty() ? after : before), Median(after.empty() ? before : after) };
    return margins;
}

bool IsAlphanumericOr(const CTextCharacter& character, std::u16string_view signs)
{
    return IsAsciiAlphanumeric(character) || IsAmong(character.character, signs);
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

// Two ones have much white between them anyway, so the library closes up "1 1/2", which has more than a usual space.
void SettleSpaces(CRecognizerTextLine& line, const COneMargins& margins)
{
    constexpr double LeastSpace = 1.3;   // between ones
    constexpr double WidestJoint = 0.75; // in narrowest spaces
    const double usualSpace = MeasureSpaces(line);
    // Among these, figures may have a cell of their own.
    const auto isIdeograph = [](const CTextCharacter* sign) { return IsIdeograph(sign->character); };
    const double narrowestSpace = std::ranges::any_of(ListCharacters(line), isIdeograph)
                                      ? NarrowestSpaceAmongIdeographs
                                      : std::max(NarrowestFigureSpace, usualSpace / 2);
    for (auto word = line.words.begin(); std::next(word) != line.words.end(); ++word) {
        const CTextCharacter& left = word->Best().characters.back();
        const CTextCharacter& right = std::next(word)->Best().characters.front();
        const double gap = MeasureGap(left, right);
        if (usualSpace > 0 && IsDigit(left) && IsDigit(right) && gap >= LeastSpace * usualSpace) {
            SetSpaceAfter(*word, true);
        } else if ((IsDigit(left) || IsDigit(right)) && IsAlphanumericOr(left, u"-–/,:;([")
                   && IsAlphanumericOr(right, u"'-–/%)]")) {
            const double space = gap - (IsOne(left) ? margins.right : 0) - (IsOne(right) ? margins.left : 0);
            if (space < WidestJoint * narrowestSpace && !IsSmallLetter(left) && !IsAsciiLetter(right))
                SetSpaceAfter(*word, false);
            else if (space > (IsOne(left) && IsOne(right) ? LeastSpace : 1) * narrowestSpace)
                SetSpaceAfter(*word, true);
        }
    }
}

} // namespace

void SettleFigureSpaces(std::span<CPageBlock> blocks)
{
    std::vector<CLineCharacters> lines;
    std::ranges::transform(LinesOf(blocks), std::back_inserter(lines), ListCharacters);
    const COneMargins margins = MeasureOnes(lines);
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            if (!line.words.empty() && !block.flags.Has(BlockFlag::Vertical))
                SettleSpaces(line, margins);
}

} // namespace Kestrel
