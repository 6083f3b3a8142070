#include "Pdf/LayerLines.h"

#include "Pdf/Fractions.h"
#include "Pdf/Initials.h"
#include "Pdf/MarginNotes.h"
#include "Pdf/SpacedRuns.h"
#include "Pdf/StrayParts.h"
#include "Pdf/WovenColumns.h"
#include "RightToLeft.h"

#include <cmath>
#include <map>
#include <unicode/uchar.h>
#include <utility>

namespace Kestrel {
namespace {

// In ems.
constexpr double MaxShiftOfCell = 0.2;
constexpr double MaxGapWithinLine = 0.7;
constexpr double MaxSpace = 0.45;

bool HasSmallerPrint(const CLayerLine& a, const CLayerLine& b)
{
    return a.fontSize < b.fontSize;
}

bool AreClose(const CLayerLine& a, const CLayerLine& b, double maxGap = MaxGapWithinLine)
{
    return GapBetween(a, b) < maxGap * std::min(a.fontSize, b.fontSize);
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
    return small.fontSize <= LargestScript * large.fontSize && ShiftBetween(small, large) <= maxShift * large.fontSize
           && AreClose(small, large);
}

// The lines of cells that are centred beside each other lie half a line apart, and those beside an initial as it falls.
bool AreLevel(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double SmallestScript = 0.45;
    constexpr double MaxSlip = 0.4;
    constexpr double MaxSlipOfUnit = 0.05;
    const auto [small, large] = std::minmax(a, b, HasSmallerPrint);
    // As the unit of a large price.
    if (large.glyphs.size() > 1 && ShiftBetween(a, b) <= MaxSlipOfUnit * small.fontSize && AreClose(a, b, MaxSpace))
        return true;
    return small.fontSize >= SmallestScript * large.fontSize
           && (ShiftBetween(a, b) <= MaxSlip * small.fontSize || IsScript(small, large));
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

// Whether the last line stands at the lower side of a cell that has more lines, so that what follows is another cell.
bool EndsWrappedCell(std::span<const CLayerLine> lines, const CLayerLine& next, std::span<const CRect> rulings)
{
    constexpr double MaxPitch = 1.45;
    constexpr double LowestUnderline = 0.3;
    constexpr double LowestSide = 1.4;
    if (lines.size() < 2)
        return false;
    const CLayerLine& line = lines.back();
    const CLayerLine& above = lines[lines.size() - 2];
    const int pitch = line.baseLine - above.baseLine;
    const bool isOneCell = above.box.left < line.box.right && line.box.left < above.box.right
                           && above.box.right < next.box.left && pitch > 0 && pitch <= MaxPitch * line.fontSize;
    const auto hasRule = [&](double top, double bottom) {
        return std::ranges::any_of(rulings, [&](const CRect& ruling) {
            return ruling.left < line.box.right && line.box.left < ruling.right
                   && ((top < ruling.top && ruling.top < bottom) || (top < ruling.bottom && ruling.bottom < bottom));
        });
    };
    return isOneCell && !hasRule(above.baseLine, line.baseLine)
           && hasRule(line.baseLine + LowestUnderline * line.fontSize, line.baseLine + LowestSide * line.fontSize);
}

bool RunsRightToLeft(const CTextLayer& layer)
{
    int balance = 0;
    for (const CLayerRun& run : layer.runs)
        for (const CLayerCharacter& character : run.characters) {
            balance += IsRightToLeft(character.code);
            balance -= u_charDirection(character.code) == U_LEFT_TO_RIGHT;
        }
    return balance > 0;
}

// Far apart, only the cells of one row are one line, and not the two halves of a letterhead. Hebrew and Arabic rows may
// be drawn either way.
bool GoesOnInRow(const CLayerLine& line, const CLayerLine& part, bool isRightToLeft, std::optional<int> gutter)
{
    const bool isParted = gutter && line.box.right <= *gutter && *gutter <= part.box.left;
    return (isRightToLeft || part.box.left > line.box.left) && !isParted
           && ShiftBetween(line, part) <= MaxShiftOfCell * std::min(line.fontSize, part.fontSize);
}

// From right to left, a letter is drawn before the space that it stands behind.
void NoteSpaceBefore(CLayerLine::CInkGlyph& glyph, const CLayerCharacter& space)
{
    const CRect& box = glyph.character->box;
    glyph.followsSpace |= space.box.left < box.left && box.top < space.origin.y && space.origin.y < box.bottom;
}

// Strings that are drawn one after the other without much white between them.
std::vector<CLayerLine> FollowRuns(const CTextLayer& layer)
{
    std::vector<CLayerLine> parts;
    const CLayerCharacter* space = nullptr;
    for (const CLayerRun& run : layer.runs) {
        CLayerLine part{ .fontSize = run.fontSize };
        for (const CLayerCharacter& character : run.characters) {
            if (character.code == u' ') {
                space = &character;
                if (CLayerLine& line = part.glyphs.empty() && !parts.empty() ? parts.back() : part;
                    !line.glyphs.empty())
                    NoteSpaceBefore(line.glyphs.back(), *space);
                continue;
            }
            part.glyphs.push_back({ &run, &character, space && space->box.left < character.box.left });
            part.box |= character.box;
            part.baseLine = character.origin.y;
            space = nullptr;
        }
        if (part.glyphs.empty())
            continue;
        if (!parts.empty() && AreLevel(parts.back(), part) && AreClose(parts.back(), part))
            Absorb(parts.back(), part);
        else
            parts.push_back(std::move(part));
    }
    return parts;
}

// What is drawn from left to right at one level is one line, such as the row of a table.
std::vector<CLayerLine> JoinCells(std::span<const CLayerLine> parts, std::span<const CRect> rulings, bool isRightToLeft,
                                  std::optional<int> gutter)
{
    std::vector<CLayerLine> lines;
    for (size_t index = 0; index < parts.size(); ++index) {
        CLayerLine part = parts[index];
        const bool isCellOfRow = !lines.empty() && GoesOnInRow(lines.back(), part, isRightToLeft, gutter);
        part.endsRow = isCellOfRow && EndsWrappedCell(lines, part, rulings);
        const bool isOneLine = !lines.empty() && AreLevel(lines.back(), part) && isCellOfRow && !part.endsRow
                               && !ResumesBesideNote(lines, part)
                               && (isRightToLeft || !EndsAtMargin(parts, parts[index - 1]));
        if (isOneLine)
            Absorb(lines.back(), part);
        else
            lines.push_back(std::move(part));
    }
    return lines;
}

// Whether it begins right under or over the line that was drawn before or after it.
bool IsInColumn(std::span<const CLayerLine> lines, const CLayerLine& line)
{
    constexpr double MaxPitch = 1.6;
    constexpr double MaxIndent = 0.1;
    const auto adjoins = [&](const CLayerLine& other) {
        return ShiftBetween(line, other) > 0 && ShiftBetween(line, other) <= MaxPitch * line.fontSize
               && std::abs(line.box.left - other.box.left) <= MaxIndent * line.fontSize;
    };
    return (&line > &lines.front() && adjoins(*(&line - 1))) || (&line < &lines.back() && adjoins(*(&line + 1)));
}

// Whether a side of a cell stands between them.
bool HaveSideBetween(const CLayerLine& a, const CLayerLine& b, std::span<const CRect> rulings)
{
    const int first = std::min(a.box.right, b.box.right);
    const int last = std::max(a.box.left, b.box.left);
    const auto isBetween = [&](int side) { return first <= side && side <= last; };
    return GapBetween(a, b) >= 0 && std::ranges::any_of(rulings, [&](const CRect& ruling) {
               return ruling.top < a.baseLine - a.fontSize / 2 && a.baseLine < ruling.bottom
                      && (isBetween(ruling.left) || isBetween(ruling.right));
           });
}

// A line may be drawn in several goes: font by font, or twice for a shadow. The lines of two columns or cells may be as
// close.
void JoinParts(std::vector<CLayerLine>& lines, std::span<const CRect> rulings)
{
    const auto areApart = [&](const CLayerLine& a, const CLayerLine& b) {
        const bool mayBeColumns = !AreClose(a, b, MaxSpace) || (a.IsRunningText() && b.IsRunningText());
        return (mayBeColumns && GapBetween(a, b) >= 0 && IsInColumn(lines, a) && IsInColumn(lines, b))
               || HaveSideBetween(a, b, rulings);
    };
    std::multimap<int, CLayerLine*> byBaseLine;
    for (CLayerLine& part : lines) {
        CLayerLine* line = &part;
        const int reach = static_cast<int>(part.fontSize);
        const auto end = byBaseLine.upper_bound(part.baseLine + reach);
        for (auto near = byBaseLine.lower_bound(part.baseLine - reach); near != end; ++near) {
            CLayerLine* const other = near->second;
            if (!other->glyphs.empty() && AreLevel(*line, *other) && AreClose(*line, *other)
                && !areApart(*line, *other)) {
                CLayerLine* const earlier = std::min(line, other);
                Absorb(*earlier, *std::max(line, other));
                line = earlier;
            }
        }
        if (line == &part)
            byBaseLine.emplace(part.baseLine, line);
    }
    std::erase_if(lines, [](const CLayerLine& line) { return line.glyphs.empty(); });
}

void Measure(CLayerLine& line)
{
    std::vector<CLayerLine::CInkGlyph> glyphs = line.glyphs;
    std::erase_if(glyphs, [](const CLayerLine::CInkGlyph& glyph) { return glyph.isRaised; });
    const auto middle = glyphs.begin() + std::ssize(glyphs) / 2;
    std::ranges::nth_element(glyphs, middle, {}, [](const auto& glyph) { return glyph.run->glyphHeight; });
    line.fontSize = middle->run->fontSize;
    line.xHeight = middle->run->glyphHeight;
    std::ranges::nth_element(glyphs, middle, {}, [](const auto& glyph) { return glyph.character->origin.y; });
    line.baseLine = middle->character->origin.y;
    std::ranges::stable_sort(line.glyphs, {}, [](const auto& glyph) { return glyph.character->box.left; });
}

} // namespace

std::vector<CLayerLine> FindLayerLines(const CTextLayer& layer, std::span<const CRect> rulings)
{
    const std::vector<CRect> bars = FindBars(rulings, layer.paths);
    std::vector<CLayerLine> parts = FollowRuns(layer);
    JoinFractions(parts, bars);
    const std::optional<int> gutter = FindWovenColumns(parts);
    std::vector<CLayerLine> lines = JoinCells(parts, rulings, RunsRightToLeft(layer), gutter);
    JoinParts(lines, rulings);
    JoinStrayParts(lines);
    for (CLayerLine& line : lines) {
        Measure(line);
        OrderFractions(line, bars);
    }
    if (gutter)
        PartColumns(lines, *gutter);
    PlaceMarginNotes(lines);
    PlaceInitials(lines);
    MeasureLetterSpacing(lines);
    return lines;
}

} // namespace Kestrel
