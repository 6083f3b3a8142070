#include "Pdf/LayerLines.h"

#include <cmath>
#include <map>
#include <unicode/uchar.h>
#include <utility>

namespace Kestrel {
namespace {

// In ems.
constexpr double MaxScriptShift = 0.7;
constexpr double MaxGapWithinLine = 0.7;
constexpr double MinSpace = 0.13;
constexpr double MinWrittenSpace = 0.03;
constexpr double MinShift = 0.1;

// A glyph that is raised or lowered may be read as another, which must not be held against it where it is on the line.
constexpr uint32_t ShiftedGlyph = 0x40000000;

bool AreLevel(const CLayerLine& a, const CLayerLine& b)
{
    return std::abs(a.baseLine - b.baseLine) <= MaxScriptShift * std::min(a.fontSize, b.fontSize);
}

bool AreClose(const CLayerLine& a, const CLayerLine& b)
{
    return std::max(a.box.left - b.box.right, b.box.left - a.box.right)
           < MaxGapWithinLine * std::min(a.fontSize, b.fontSize);
}

// The larger print tells where the line lies, unless it is a single initial or sign.
void Absorb(CLayerLine& line, CLayerLine& part)
{
    const auto rank = [](const CLayerLine& of) { return std::tuple(of.glyphs.size() > 1, of.fontSize); };
    if (rank(part) > rank(line))
        std::tie(line.baseLine, line.fontSize) = std::tie(part.baseLine, part.fontSize);
    line.box |= part.box;
    line.glyphs.insert(line.glyphs.end(), part.glyphs.begin(), part.glyphs.end());
    part.glyphs.clear();
}

// What is drawn from left to right at one level is one line, such as the row of a table.
std::vector<CLayerLine> FollowRuns(const CTextLayer& layer)
{
    std::vector<CLayerLine> lines;
    bool followsSpace = false;
    for (const CLayerRun& run : layer.runs) {
        CLayerLine part{ .fontSize = run.fontSize };
        for (const CLayerCharacter& character : run.characters) {
            if (character.code != u' ') {
                part.glyphs.push_back({ &run, &character, followsSpace });
                part.box |= character.box;
                part.baseLine = character.origin.y;
            }
            followsSpace = character.code == u' ';
        }
        if (part.glyphs.empty())
            continue;
        if (!lines.empty() && AreLevel(lines.back(), part)
            && (part.box.left > lines.back().box.left || AreClose(lines.back(), part)))
            Absorb(lines.back(), part);
        else
            lines.push_back(std::move(part));
    }
    return lines;
}

// A line may be drawn in several goes: font by font, or twice for a shadow.
void JoinParts(std::vector<CLayerLine>& lines)
{
    std::multimap<int, CLayerLine*> byBaseLine;
    for (CLayerLine& part : lines) {
        CLayerLine* line = &part;
        const int reach = static_cast<int>(part.fontSize);
        const auto end = byBaseLine.upper_bound(part.baseLine + reach);
        for (auto near = byBaseLine.lower_bound(part.baseLine - reach); near != end; ++near) {
            CLayerLine* const other = near->second;
            if (!other->glyphs.empty() && AreLevel(*line, *other) && AreClose(*line, *other)) {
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
    std::vector<CLayerLine::CInkGlyph>& glyphs = line.glyphs;
    std::vector<CLayerLine::CInkGlyph> bySize = glyphs;
    std::ranges::stable_sort(bySize, {}, [](const CLayerLine::CInkGlyph& glyph) { return glyph.run->glyphHeight; });
    const CLayerLine::CInkGlyph& typical = bySize[bySize.size() / 2];
    line.baseLine = typical.character->origin.y;
    line.fontSize = typical.run->fontSize;
    line.xHeight = typical.run->glyphHeight;
    std::ranges::stable_sort(glyphs, {}, [](const CLayerLine::CInkGlyph& glyph) { return glyph.character->box.left; });
}

// The white beside every letter of a spaced-out heading; 0 in other lines. In small letters, "c d e f" is four words.
double MeasureLetterSpacing(const CLayerLine& line)
{
    constexpr size_t MinGaps = 4;
    const auto isCapital = [](const CLayerLine::CInkGlyph& glyph) { return u_isupper(glyph.character->code) != 0; };
    std::vector<int> gaps;
    for (size_t index = 1; index < line.glyphs.size(); ++index)
        if (isCapital(line.glyphs[index - 1]) && isCapital(line.glyphs[index]))
            gaps.push_back(line.glyphs[index].character->box.left - line.glyphs[index - 1].character->box.right);
    if (gaps.size() < MinGaps || 2 * gaps.size() < line.glyphs.size())
        return 0;
    const auto middle = gaps.begin() + std::ssize(gaps) / 2;
    std::ranges::nth_element(gaps, middle);
    return *middle > MinSpace * line.fontSize ? *middle : 0;
}

CLayerRun WithoutCharacters(CLayerRun run)
{
    run.characters = {};
    return run;
}

} // namespace

std::vector<CLayerLine> FindLayerLines(const CTextLayer& layer)
{
    std::vector<CLayerLine> lines = FollowRuns(layer);
    JoinParts(lines);
    std::ranges::for_each(lines, Measure);
    return lines;
}

void AppendSpacedRuns(const CLayerLine& line, int spaceFont, std::vector<CLayerRun>& runs)
{
    const double letterSpacing = MeasureLetterSpacing(line);
    const CLayerRun* openRun = nullptr;
    int reach = line.box.left;
    for (const auto& [run, character, followsSpace] : line.glyphs) {
        // Letters such as I have more white of their own than others.
        if (character->box.left - reach - 1.5 * letterSpacing
            > (followsSpace ? MinWrittenSpace : MinSpace) * std::max(run->fontSize, line.fontSize)) {
            const CRect gap(reach, character->box.top, character->box.left, character->box.bottom);
            runs.push_back({ .font = spaceFont,
                             .characters = { { u' ', u' ', { reach, character->origin.y }, gap } },
                             .paintOrder = run->paintOrder,
                             .fontSize = run->fontSize,
                             .glyphHeight = run->glyphHeight,
                             .fillColor = run->fillColor });
            openRun = nullptr;
        }
        if (std::exchange(openRun, run) != run)
            runs.push_back(WithoutCharacters(*run));
        runs.back().characters.push_back(*character);
        if (std::abs(character->origin.y - line.baseLine) > MinShift * line.fontSize)
            runs.back().characters.back().glyph ^= ShiftedGlyph;
        reach = std::max(reach, character->box.right);
    }
}

} // namespace Kestrel
