/*
 * Reduces an image to one record per row and sums these records over bands into small feature
 * values. Scan must come first, and the later measures read the lines it left. Measure fills a
 * group except for the shares of ink, which WriteShares adds once the total to compare with is
 * known. MeasureDiagonals scans an image of its own, so the rows of the earlier image are gone
 * after it.
 */
#include "Patterns/Features/BandMeasures.h"

#include "Images/Statistics/Median.h"
#include "Patterns/Features/CharacterFeatures.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <span>

namespace Kestrel {
namespace {

// The order of the measures of one band.
enum Measure { Runs, Lead, Trail, Ink, Squares, LeadJumps, TrailJumps, InkVariation };

constexpr int MaxCountedRuns = 6;
// An image with fewer scan lines is one band.
constexpr int MinLinesForBands = 5;
constexpr int MinBandLines = 4;

void WriteShares(uint8_t* group, const CInkTotals& band, const CInkTotals& whole)
{
    group[Ink] = ToShare(band.ink, whole.ink);
    group[Squares] = ToShare(band.squares, whole.squares);
}

} // namespace

uint8_t ToShare(int64_t part, int64_t whole)
{
    // A whole of zero or less counts as 1, and a part larger than the whole gives the maximum.
    return static_cast<uint8_t>(
        std::min<int64_t>(part * MaxFeatureValue / std::max<int64_t>(whole, 1), MaxFeatureValue));
}

void CBandMeasurer::Scan(const CRLEImage& image, int frame, Edges edges)
{
    frame_ = frame;
    width_ = image.Width();
    // Zero below a width of 256, then two bits more with each doubling: width 600 gives 600 / 256
    // = 2, two bits, a shift of 4. All lines are shifted alike, so shares of squares within one
    // scan remain comparable.
    const int squareShift = 2 * std::bit_width(static_cast<unsigned>(width_ / 256));
    lines_.resize(image.Height());
    auto line = lines_.begin();
    for (const CRLERow& row : image.Rows()) {
        // A row without runs keeps the full width as both margins.
        CScanLine measured{ .lead = width_, .trail = width_ };
        for (const CRLERun run : row) {
            const int length = run.end - run.start;
            measured.lead = std::min<int>(measured.lead, run.start);
            measured.trail = width_ - run.end;
            ++measured.runs;
            measured.ink += length;
            measured.squares += length * length;
        }
        measured.squares >>= squareShift;
        *line++ = measured;
    }
    // Comes before the smoothing, so the cleared rows also act on their neighbours: the second
    // row's margin becomes the smaller of its own and the third's. Needs at least one row.
    if (edges == Edges::Cleared)
        lines_.front().lead = lines_.front().trail = lines_.back().lead = lines_.back().trail = 0;
    if (Count() > 2)
        for (const auto field : { &CScanLine::lead, &CScanLine::trail, &CScanLine::runs })
            Smooth(field);
}

void CBandMeasurer::Smooth(int CScanLine::*field)
{
    // Nothing is less than zero, so with it as the outer neighbour the end lines take the smaller of two.
    int previous = 0;
    for (int i = 0; i < Count(); ++i) {
        const int current = lines_[i].*field;
        lines_[i].*field = Median(previous, current, i + 1 < Count() ? lines_[i + 1].*field : 0);
        // Keeps the value from before the smoothing, since the line itself is already overwritten.
        // Margins of 3, 9, 4 thus turn the 9 into 4.
        previous = current;
    }
}

uint8_t CBandMeasurer::SumJumps(const CBand& band, int CScanLine::*margin) const
{
    int sum = 0;
    // Leaves out the image's first and last rows, whose margins may have been cleared, and pairs
    // that reach beyond the band.
    for (int i = std::max(band.first, 1); i < std::min(band.end, Count() - 1) - 1; ++i) {
        const int jump = std::abs(lines_[i + 1].*margin - lines_[i].*margin);
        // A larger jump is dropped, not capped: at width 40 a jump of 5 counts in full and one of
        // 6 adds nothing.
        sum += jump <= width_ / 8 ? jump : 0;
    }
    return ToShare(sum, width_);
}

// A single row that sticks out counts only by what remains of it in the next.
uint8_t CBandMeasurer::SumInkVariation(const CBand& band) const
{
    const int noise = std::max(width_ / 20, 1);
    int sum = 0;
    for (int i = std::max(band.first, 1); i < std::min(band.end, Count() - 1); ++i) {
        const int rise = lines_[i].ink - lines_[i - 1].ink;
        const int nextRise = lines_[i + 1].ink - lines_[i].ink;
        // Width 40 gives a noise of 2 and a cap of 10. Rows with 10, 14 and 9 pixels add 4 + 5 =
        // 9, while 10, 12 and 10 add |2 - 2| = 0.
        const bool isStroke = std::abs(rise) > noise && std::abs(nextRise) > noise;
        sum += std::min(isStroke ? std::abs(rise) + std::abs(nextRise) : std::abs(rise + nextRise), width_ / 4);
    }
    return ToShare(sum, 6 * width_);
}

CInkTotals CBandMeasurer::Measure(const CBand& band, uint8_t* group) const
{
    const int count = band.end - band.first;
    int runs = 0;
    int lead = 0;
    int trail = 0;
    CInkTotals totals;
    for (const CScanLine& line : std::span(lines_).subspan(band.first, count)) {
        runs += std::min(line.runs, MaxCountedRuns);
        lead += line.lead;
        trail += line.trail;
        totals.ink += line.ink;
        totals.squares += line.squares;
    }
    group[Runs] = ToShare(runs, MaxCountedRuns * count);
    // One pixel of margin per row is free. Ten rows with a lead of 4 leave 40 - 10 = 30, which is
    // set against marginRows frames. That number leaves out rows whose margins are cleared.
    group[Lead] = ToShare(std::max(lead - count, 0), band.marginRows * frame_);
    group[Trail] = ToShare(std::max(trail - count, 0), band.marginRows * frame_);
    group[LeadJumps] = SumJumps(band, &CScanLine::lead);
    group[TrailJumps] = SumJumps(band, &CScanLine::trail);
    // A group for the basic measures has no byte for this one, so writing it would run into what
    // follows.
    if (measureCount_ > InkVariation)
        group[InkVariation] = SumInkVariation(band);
    return totals;
}

CInkTotals CBandMeasurer::MeasureThreeBands(int outerSize, const std::array<uint8_t*, 3>& groups) const
{
    const int count = Count();
    std::array<CBand, 3> bands;
    // Three equal bands count the ink three times, in the shares and in the returned total alike,
    // so each band gets a third.
    if (count < MinLinesForBands) {
        bands.fill(GetOnlyBand());
    } else {
        const int outer = std::max(outerSize, MinBandLines);
        // The middle band has at least four rows and may overlap the outer ones. With 20 rows and
        // outerSize 5 the bands are [0, 5), [5, 15) and [15, 20); with 6 rows and outerSize 2 they
        // are [0, 4), [1, 5) and [2, 6), and shared rows count more than once in the total.
        const int first = std::min(outerSize, count / 2 - MinBandLines / 2);
        const int end = std::max(count / 2 + MinBandLines / 2, count - outerSize);
        bands = { { { 0, outer, outer - 1 }, { first, end, end - first }, { count - outer, count, outer - 1 } } };
    }
    std::array<CInkTotals, 3> inks;
    for (size_t i = 0; i < bands.size(); ++i)
        inks[i] = Measure(bands[i], groups[i]);
    const CInkTotals whole = inks[0] + inks[1] + inks[2];
    for (size_t i = 0; i < bands.size(); ++i)
        WriteShares(groups[i], inks[i], whole);
    return whole;
}

void CBandMeasurer::MeasureInnerBands(const CInkTotals& whole, uint8_t* firstGroup, uint8_t* secondGroup) const
{
    const int count = Count();
    if (count < MinLinesForBands) {
        for (uint8_t* group : { firstGroup, secondGroup }) {
            Measure(GetOnlyBand(), group);
            group[Ink] = group[Squares] = MaxFeatureValue;
        }
        return;
    }
    const int eighth = count / 8;
    // 40 rows give [10, 20) and, mirrored, [20, 30). In small images the bands overlap: 8 rows
    // give [1, 5) and [3, 7).
    const int first = std::max(count / 2 - std::max(eighth, 2) - eighth, 0);
    const int end = first + std::max(count / 4, MinBandLines);
    // Row 0 is not counted, as its margins are normally cleared.
    const int marginRows = end - std::max(first, 1);
    WriteShares(firstGroup, Measure({ first, end, marginRows }, firstGroup), whole);
    WriteShares(secondGroup, Measure({ count - end, count - first, marginRows }, secondGroup), whole);
}

void CBandMeasurer::MeasureDiagonals(const CGraphemeImage& image, const CInkTotals& ink, Edges edges,
                                     uint8_t* firstGroup, uint8_t* secondGroup)
{
    const bool isWide = image.image.Width() > image.image.Height();
    // The strips are built from the upright form, at least as high as it is wide, and the frame is
    // taken from the same direction.
    Scan(BuildDiagonalBandImage(isWide ? image.transposedImage : image.image).Transpose(),
         isWide ? image.frameWidth : image.frameHeight, edges);
    const CInkTotals whole{ ink.ink / 2, ink.squares / 2 };
    const int half = Count() / 2;
    // The row at index half belongs to neither strip: 9 rows give [0, 4) and [5, 9).
    WriteShares(firstGroup, Measure({ 0, half, half }, firstGroup), whole);
    WriteShares(secondGroup, Measure({ half + 1, Count(), half }, secondGroup), whole);
    // Transposing reverses the direction of the second diagonal.
    if (isWide)
        std::swap(secondGroup[Lead], secondGroup[Trail]);
}

} // namespace Kestrel
