#include "Layout/Lines/LineInk.h"

#include <cmath>

namespace Kestrel {

namespace {

// Shares of the ink of a dot.
constexpr double MinFreeMark = 0.5;
constexpr double MinFullStop = 0.35;
constexpr double MinAccent = 0.25;
// In x-heights.
constexpr double NarrowCrack = 0.12;
constexpr double WideCrack = 0.5;
constexpr double MaxDotSize = 0.45;
constexpr double BaseLineReach = 0.15; // what ends no farther from the base line stands on it
constexpr double Thickening = 0.05;

// The ink of a small dot of an i, or of an Arabic letter.
double GetDotInk(const CScanLine& line)
{
    const double shareOfXHeightSquare = line.lettering == Lettering::Joined ? 0.02 : 0.03;
    return shareOfXHeightSquare * line.xHeight * line.xHeight;
}

bool IsSmall(const CBlob& blob, const CScanLine& line)
{
    return std::max(blob.Width(), blob.Height()) < MaxDotSize * line.xHeight;
}

// From the base line up to the blob, in x-heights.
double ElevationOf(const CBlob& blob, const CScanLine& line)
{
    return (line.base.Under(blob) - blob.scanBox.bottom) / line.xHeight;
}

// The letter that begins just below the blob, if that lies above the body of the line.
const CBlob* FindLetterBelow(const CBlob& blob, const CScanLine& line, const CBlobList& marks)
{
    if (ElevationOf(blob, line) <= 1)
        return nullptr;
    const int reach = int(0.8 * line.xHeight);
    const CRect below(blob.box.left - 1, blob.box.bottom, blob.box.right + 1, blob.box.bottom + reach);
    const auto letter = std::ranges::find_if(marks, [&](const CBlob* other) {
        return other->box.Intersects(below) && other->box.top >= blob.box.bottom && !IsSmall(*other, line);
    });
    return letter != marks.end() ? *letter : nullptr;
}

// The blobs that are large, or heavy enough. On a tinted page they are few among thousands.
CBlobList SelectMarks(const CScanLine& line, double minInk)
{
    CBlobList marks;
    for (const CBlob& blob : line.ink)
        if (blob.ink >= minInk || !IsSmall(blob, line))
            marks.push_back(&blob);
    return marks;
}

// Whether a dot of the same size lies below it on the base line, as in a colon.
bool IsUpperDot(const CBlob& blob, const CScanLine& line, const CBlobList& marks)
{
    const auto isLowerDot = [&](const CBlob* other) {
        return other->box.top > blob.box.bottom && std::abs(ElevationOf(*other, line)) < BaseLineReach
               && std::abs(other->box.left - blob.box.left) < 0.15 * line.xHeight
               && 2 * std::abs(other->ink - blob.ink) < other->ink;
    };
    return std::ranges::any_of(marks, isLowerDot);
}

// From 0 for whole letters to 1 for print that has lost its hairlines. That leaves many crumbs in the body of the line,
// whereas dirt is as common below it. A timetable is full of colons, which are no crumbs.
double MeasureFaintness(std::span<const CScanLine> lines)
{
    constexpr double CrumbShareOfFaintPrint = 0.08;
    constexpr double BandRatio = 1.25; // the band below the line is that much narrower
    constexpr int MinBlobs = 100;
    int blobs = 0;
    double crumbs = 0;
    for (const CScanLine& line : lines) {
        const CBlobList marks = SelectMarks(line, MinFreeMark * GetDotInk(line));
        for (const CBlob& blob : line.ink) {
            const double elevation = ElevationOf(blob, line);
            ++blobs;
            if (IsSmall(blob, line) && !IsUpperDot(blob, line, marks))
                crumbs += (elevation > BaseLineReach && elevation < 0.9) - BandRatio * (elevation < -0.25);
        }
    }
    return std::clamp(crumbs / (CrumbShareOfFaintPrint * std::max(blobs, MinBlobs)), 0.0, 1.0);
}

bool IsSpeck(const CBlob& blob, const CScanLine& line, const CBlobList& marks, double dotInk, double crackWidth)
{
    const double size = blob.ink / dotInk;
    if (size >= MinFreeMark || !IsSmall(blob, line))
        return false;
    const double elevation = ElevationOf(blob, line);
    if (size >= MinFullStop && elevation > -BaseLineReach && elevation < 1) {
        // A full stop, a hyphen, or the upper dot of a colon.
        const auto isBelow = [&](const CBlob* other) {
            return other->box.top > blob.box.bottom && std::abs(other->box.left - blob.box.left) < line.xHeight / 3;
        };
        if (elevation < BaseLineReach || 2 * blob.Width() > 3 * blob.Height() || std::ranges::any_of(marks, isBelow))
            return false;
    }
    const int crack = Round(crackWidth * line.xHeight);
    const CRect surroundings = blob.box.Inflated(crack, crack);
    const auto isBrokenOff = [&](const CBlob* other) { return other != &blob && other->box.Intersects(surroundings); };
    return !(size >= MinAccent && FindLetterBelow(blob, line, marks)) && std::ranges::none_of(marks, isBrokenOff);
}

// The marks of print have a letter beside them, or a mark of their own size in line with them, as in a colon or a row
// of dots. The dash of an empty cell has neither, but it is broader than a speck.
bool StandsAlone(const CBlob& blob, const CScanLine& line, const CBlobList& marks)
{
    constexpr double NarrowestDash = 0.4; // in x-heights
    if (!IsSmall(blob, line) || blob.Width() >= NarrowestDash * line.xHeight)
        return false;
    const int reach = Round(line.xHeight);
    const CRect surroundings = blob.box.Inflated(reach, reach);
    const auto isInLine = [&](const CBlob& other) {
        return std::min(std::abs(other.box.bottom - blob.box.bottom), std::abs(other.box.left - blob.box.left))
               < BaseLineReach * line.xHeight;
    };
    return std::ranges::none_of(marks, [&](const CBlob* other) {
        const bool isAlike = 2 * other->ink < 3 * blob.ink && 2 * blob.ink < 3 * other->ink;
        return other != &blob && other->box.Intersects(surroundings)
               && (!IsSmall(*other, line) || (isAlike && isInLine(*other)));
    });
}

// Grain comes in all sizes. Where most of what stands alone is finer than any mark, the rest is grain too.
bool HasGrain(std::span<const CScanLine> lines)
{
    int excess = 0;
    for (const CScanLine& line : lines) {
        const double leastInk = MinFreeMark * GetDotInk(line);
        const CBlobList marks = SelectMarks(line, leastInk);
        for (const CBlob& blob : line.ink)
            if (StandsAlone(blob, line, marks))
                excess += blob.ink < leastInk ? 1 : -1;
    }
    return excess > 0;
}

// Upwards and to the right, so that the letters stay on their base line. In Hebrew only the upright hairlines break,
// and its heavy bars would run together, so it grows upwards alone.
void Thicken(CScanLine& line)
{
    const int growth = Round(Thickening * line.xHeight);
    const int widening = line.lettering == Lettering::Square ? 0 : growth;
    for (CBlob& blob : line.ink) {
        const CPix pixels = Own(pixCreate(WidthOf(blob.pixels) + widening, HeightOf(blob.pixels) + growth, 1));
        for (int y = 0; y <= growth; ++y)
            for (int x = 0; x <= widening; ++x)
                Paint(pixels, blob.pixels, x, y);
        const auto grown = [&](const CRect& box) {
            return CRect(box.left, box.top - growth, box.right + widening, box.bottom);
        };
        blob = { pixels, grown(blob.scanBox), grown(blob.box), CountInk(pixels) };
    }
    line.xHeight += growth;
}

} // namespace

void Despeckle(std::span<CScanLine> lines)
{
    constexpr double MinFaintnessToThicken = 0.75;
    // The dots of Arabic would pass for crumbs, and thickening would join Thai marks to their letters.
    const double faintness = lines.empty() || HasStackedMarks(lines.front().lettering) ? 0 : MeasureFaintness(lines);
    const double crackWidth = std::lerp(NarrowCrack, WideCrack, faintness);
    const bool hasGrain = HasGrain(lines);
    for (CScanLine& line : lines) {
        const double dotInk = GetDotInk(line);
        const CBlobList marks = SelectMarks(line, MinAccent * dotInk);
        const auto isDirt = [&](const CBlob& blob) {
            return IsSpeck(blob, line, marks, dotInk, crackWidth) || (hasGrain && StandsAlone(blob, line, marks));
        };
        std::vector<CBlob> kept;
        std::ranges::remove_copy_if(line.ink, std::back_inserter(kept), isDirt);
        line.ink = std::move(kept);
        if (line.lettering == Lettering::Cased)
            MendHairlines(line);
        if (faintness > MinFaintnessToThicken)
            Thicken(line);
    }
}

} // namespace Kestrel
