// The lines of a page, found from the places of the characters in its text layer.
#pragma once

#include "RightToLeft.h"

#include <Kestrel/TextLayer.h>

#include <algorithm>
#include <cstdlib>
#include <span>
#include <unicode/uchar.h>

namespace Kestrel {

// Marks a glyph that is raised or lowered. It may be read as another, which says nothing about its code.
constexpr uint32_t ShiftedGlyph = 0x40000000;

// Of the first glyph of each part of a fraction.
enum class FractionPlace { None, Numerator, Denominator };

// At first one string as it was painted, in the end a whole line.
struct CLayerLine {
    struct CInkGlyph {
        const CLayerRun* run;
        const CLayerCharacter* character;
        bool followsSpace;
        FractionPlace place = FractionPlace::None;
        // Over or under a bar beside the line.
        bool isRaised = false;
    };

    // From left to right, without spaces.
    std::vector<CInkGlyph> glyphs;
    CRect box;
    // Of the print that most of it is in.
    int baseLine = 0;
    double fontSize = 0;
    double xHeight = 0;
    // The white beside every letter, if the print is spaced out.
    double letterSpacing = 0;
    // A large letter that the next lines stand around. It begins the first of them.
    bool isInitial = false;

    // Rather than a heading, a label or a number.
    bool IsRunningText() const
    {
        constexpr size_t ShortestText = 25;
        return glyphs.size() >= ShortestText;
    }
    void TakeGlyphs(CLayerLine& part)
    {
        box |= part.box;
        glyphs.insert(glyphs.end(), part.glyphs.begin(), part.glyphs.end());
        part.glyphs.clear();
    }
};

inline bool BeginsRightToLeft(const CLayerLine& line)
{
    return IsRightToLeft(line.glyphs.front().character->code);
}

inline size_t CountLetters(const CLayerLine& line)
{
    return std::ranges::count_if(
        line.glyphs, [](const auto& glyph) { return u_isalpha(glyph.character->code); });
}

// Negative if one stands over or under the other.
inline int GapBetweenLines(const CLayerLine& a, const CLayerLine& b)
{
    return std::max(a.box.left - b.box.right, b.box.left - a.box.right);
}

inline int ShiftBetween(const CLayerLine& a, const CLayerLine& b)
{
    return std::abs(a.baseLine - b.baseLine);
}

// As the cells of a row are, rather than the lines of cells that are centred beside each other.
inline bool AreInOneRow(const CLayerLine& a, const CLayerLine& b)
{
    constexpr double MaxSlip = 0.2;
    return ShiftBetween(a, b) <= MaxSlip * std::min(a.fontSize, b.fontSize);
}

// In ems; 0 unless the line stands under the other.
inline double GetPitch(const CLayerLine& above, const CLayerLine& line)
{
    const int pitch = line.baseLine - above.baseLine;
    return pitch > 0 && GapBetweenLines(above, line) < 0 ? pitch / std::min(above.fontSize, line.fontSize) : 0;
}

// Of the lines of a paragraph.
constexpr double MaxLinePitch = 1.45;

inline bool StandsRightUnder(const CLayerLine& above, const CLayerLine& line)
{
    const double pitch = GetPitch(above, line);
    return pitch > 0 && pitch <= MaxLinePitch;
}

// Each as long as every line goes on from the one before it.
template <typename Test>
std::vector<std::span<CLayerLine>> SplitRuns(std::span<CLayerLine> lines, Test goesOn)
{
    std::vector<std::span<CLayerLine>> runs;
    for (size_t first = 0, end = 0; first < lines.size(); first = end) {
        for (end = first + 1; end < lines.size() && goesOn(lines[end - 1], lines[end]);)
            ++end;
        runs.push_back(lines.subspan(first, end - first));
    }
    return runs;
}

} // namespace Kestrel
