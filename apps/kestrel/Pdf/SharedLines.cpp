#include "Pdf/LayerSteps.h"

#include "RightToLeft.h"

#include <map>
#include <tuple>
#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// All distances are in ems.

using CLinesByBaseLine = std::multimap<int, CLayerLine*>;

// Those whose base lines are no further from that of the line.
auto FindLevel(const CLinesByBaseLine& lines, const CLayerLine& line, double maxShift)
{
    const int reach = static_cast<int>(maxShift * line.fontSize);
    return std::ranges::subrange(lines.lower_bound(line.baseLine - reach), lines.upper_bound(line.baseLine + reach));
}

void DropAbsorbed(std::vector<CLayerLine>& lines)
{
    std::erase_if(
        lines, [](const CLayerLine& line) { return line.glyphs.empty(); });
}

bool HasSmallerPrint(const CLayerLine& a, const CLayerLine& b)
{
    return a.fontSize < b.fontSize;
}

// Its limits may still follow.
bool EndsInIntegral(const CLayerLine& line)
{
    constexpr size_t LongestLimits = 8;
    const auto end = std::span(line.glyphs).last(std::min(line.glyphs.size(), LongestLimits));
    return std::ranges::any_of(end, [](const auto& glyph) { return glyph.character->code == u'∫'; });
}

// Raised or lowered beside the other.
bool IsScript(const CLayerLine& small, const CLayerLine& large)
{
    constexpr double LargestScript = 0.87;
    constexpr double MaxShift = 0.55;
    constexpr double MaxShiftOfLimit = 1.5;
    const double maxShift = EndsInIntegral(large) ? MaxShiftOfLimit : MaxShift;
    return small.fontSize <= LargestScript * large.fontSize && ShiftBetween(small, large) <= maxShift * large.fontSize;
}

// The lines of cells that are centred beside each other lie half a line apart, and those beside an initial as it falls.
bool AreLevel(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double SmallestScript = 0.45;
    constexpr double MaxSlip = 0.4;
    constexpr double MaxSlipOfUnit = 0.05;
    const auto [small, large] = std::minmax(a, b, HasSmallerPrint);
    // As the unit of a large price.
    if (large.glyphs.size() > 1 && ShiftBetween(a, b) <= MaxSlipOfUnit * small.fontSize)
        return true;
    return small.fontSize >= SmallestScript * large.fontSize
           && (ShiftBetween(a, b) <= MaxSlip * small.fontSize || IsScript(small, large));
}

bool Touch(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double MaxGap = 0.7;
    return AreLevel(a, b) && GapBetweenLines(a, b) < MaxGap * std::min(a.fontSize, b.fontSize);
}

// The larger print tells where the line lies, unless it is a single initial or sign.
void Absorb(CLayerLine& line, CLayerLine& part)
{
    const auto [small, large] = std::minmax(line, part, HasSmallerPrint);
    constexpr double MinInitialSize = 1.5;
    const bool isInitial =
        large.glyphs.size() == 1 && large.fontSize > MinInitialSize * small.fontSize && !EndsInIntegral(large);
    const CLayerLine& guide = isInitial ? small : large;
    std::tie(line.baseLine, line.fontSize) = std::tuple(guide.baseLine, guide.fontSize);
    line.TakeGlyphs(part);
}

// Whether it stands right under or over the line that was painted before or after it.
bool IsInColumn(std::span<const CLayerLine> lines, const CLayerLine& line)
{
    const auto adjoins = [&](const CLayerLine& other) {
        return StandsRightUnder(line, other) || StandsRightUnder(other, line);
    };
    return (&line > &lines.front() && adjoins(*(&line - 1))) || (&line < &lines.back() && adjoins(*(&line + 1)));
}

bool AreInTwoColumns(std::span<const CLayerLine> lines, const CLayerLine& a, const CLayerLine& b)
{
    return GapBetweenLines(a, b) >= 0 && IsInColumn(lines, a) && IsInColumn(lines, b);
}

// Only the cells of one row are level, and not the two halves of a letterhead. Hebrew and Arabic rows may be painted
// either way.
bool GoesOnInRow(const CLayerLine& line, const CLayerLine& next)
{
    return (next.box.left > line.box.left || BeginsRightToLeft(line) || BeginsRightToLeft(next)) && AreLevel(line, next)
           && AreInOneRow(line, next);
}

// Such as a price, a date, "12 kg" or "p. 5".
bool IsAmount(const CLayerLine& line)
{
    constexpr size_t LongestWithLetters = 10;
    return CountLetters(line) == 0
           || (line.glyphs.size() <= LongestWithLetters
               && std::ranges::any_of(line.glyphs, [](const auto& glyph) { return u_isdigit(glyph.character->code); }));
}

// Such as "Name:" or a bullet, but not the end of a sentence that a list or a formula follows.
bool IsLabel(const CLayerLine& line)
{
    const char16_t last = line.glyphs.back().character->code;
    return (last == u':' && !line.IsRunningText()) || (line.glyphs.size() == 1 && !u_isalnum(last));
}

// The numbers of steps may stand far apart. The time of a message may be painted before its text.
bool AreOfOneStack(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double MaxPitch = 2.5;
    if (IsAmount(a) && IsAmount(b))
        return GapBetweenLines(a, b) < 0;
    const double pitch = std::max(GetPitch(a, b), GetPitch(b, a));
    return pitch > 0 && pitch <= MaxPitch && !b.IsRunningText();
}

// What is painted between two lines of a paragraph parts them, such as the number of a clause.
bool IsWithinParagraph(std::span<const CLayerLine> lines, const CLayerLine& line)
{
    return &line > &lines.front() && line.IsRunningText() && StandsRightUnder(*(&line - 1), line);
}

// Whether the part belongs to the text beside it. Columns are painted from left to right, so what was painted the other
// way round is no column.
bool BelongsTo(const CLayerLine& text, const CLayerLine& part, bool isLabel, std::span<const CLayerLine> lines)
{
    constexpr double MaxGapBehindNumber = 8;
    if (part.box.right <= text.box.left)
        return (&part == &text + 1 || !IsWithinParagraph(lines, text))
               && GapBetweenLines(part, text) <= MaxGapBehindNumber * part.fontSize
               && (isLabel || (CountLetters(text) > 0 && &part + 1 >= &text));
    return text.box.right <= part.box.left && &text > &part && CountLetters(text) > 0;
}

} // namespace

void JoinTouching(std::vector<CLayerLine>& strings)
{
    // Only whole lines show that they are those of a column.
    std::vector<CLayerLine> lines;
    for (CLayerLine& string : strings)
        if (!lines.empty() && Touch(lines.back(), string))
            Absorb(lines.back(), string);
        else
            lines.push_back(std::move(string));

    CLinesByBaseLine byBaseLine;
    for (CLayerLine& part : lines) {
        CLayerLine* line = &part;
        for (const auto& [baseLine, other] : FindLevel(byBaseLine, part, 1))
            if (!other->glyphs.empty() && Touch(*line, *other) && !AreInTwoColumns(lines, *line, *other)) {
                CLayerLine* const earlier = std::min(line, other);
                Absorb(*earlier, *std::max(line, other));
                line = earlier;
            }
        if (line == &part)
            byBaseLine.emplace(part.baseLine, line);
    }
    DropAbsorbed(lines);
    strings = std::move(lines);
}

void JoinRows(std::vector<CLayerLine>& strings)
{
    // The cells of a row may be painted in any order. Two strings may be the halves of a letterhead, more are a row.
    for (const std::span<CLayerLine> row : SplitRuns(strings, AreInOneRow))
        if (row.size() > 2)
            std::ranges::sort(row, {}, [](const CLayerLine& cell) { return cell.box.left; });
    std::vector<CLayerLine> lines;
    for (CLayerLine& next : strings)
        if (!lines.empty() && GoesOnInRow(lines.back(), next))
            Absorb(lines.back(), next);
        else
            lines.push_back(std::move(next));
    strings = std::move(lines);
}

void JoinStrayParts(std::vector<CLayerLine>& lines)
{
    constexpr double MaxShift = 0.3;
    CLinesByBaseLine byBaseLine;
    for (CLayerLine& line : lines)
        byBaseLine.emplace(line.baseLine, &line);
    std::vector<std::pair<CLayerLine*, CLayerLine*>> joints;
    // Painted one after the other, in one column.
    for (const std::span<CLayerLine> stack : SplitRuns(lines, AreOfOneStack)) {
        const bool areLabels = std::ranges::all_of(stack, IsLabel);
        if (!areLabels && !std::ranges::all_of(stack, IsAmount))
            continue;
        const size_t known = joints.size();
        for (CLayerLine& part : stack) {
            CLayerLine* nearest = nullptr;
            for (const auto& [baseLine, text] : FindLevel(byBaseLine, part, MaxShift))
                if (BelongsTo(*text, part, areLabels, lines)
                    && (!nearest || GapBetweenLines(part, *text) < GapBetweenLines(part, *nearest)))
                    nearest = text;
            if (nearest)
                joints.emplace_back(&part, nearest);
        }
        // The numbers of a chart are level with a line of text here and there.
        if (4 * (joints.size() - known) < 3 * stack.size())
            joints.resize(known);
    }
    for (const auto& [part, text] : joints)
        if (!text->glyphs.empty())
            text->TakeGlyphs(*part);
    DropAbsorbed(lines);
}

} // namespace Kestrel
