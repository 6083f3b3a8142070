/*
 * Measures the size of the characters in a line, the row where their cells end, and how much of
 * the line is CJK. DetectFromCells needs only the cell boxes and a pitch, and looks for the best
 * window in histograms of them. Compose sums up the recognized scripts into shares and a verdict.
 * DetectFromRecognition takes that composition and refines the sizes from the regular CJK cells
 * or, without evidence, estimates them from the ink profile. The ranges carry a weight that tells
 * how far to rely on them, and default ranges come back when there is too little to measure.
 */
#include "Cjk/Lines/CjkGeometryDetector.h"

#include "Cjk/Geometry/GeometryGroups.h"
#include "Images/Statistics/Histogram.h"
#include "Lines/Line.h"

#include <cmath>

namespace Kestrel {

namespace {

using Vsk::RoundDivideAwayFromZero;

// A range of values and how the samples of a histogram lie about it.
struct CWindow {
    int width;
    int inside;
    // Samples larger than the window. Those below it are the total less inside and above.
    int above;
    int total;
};

// The product of 64 for the share inside, 64 for narrowness and 8 for few samples above.
constexpr int FullScore = 32768;

// Falls as the window widens, with a bonus below half the widest that grows as the divisor
// shrinks. With widest 30 and divisor 31, width 1 gives 61 + 30 = 91, width 15 gives 33 and width
// 30 gives 2.
int GetNarrowness(int width, int widest, int bonusDivisor)
{
    const int bonus = width < widest / 2 ? ((widest / 2 - width) * 64 + 64) / bonusDivisor : 0;
    return (widest - width + 1) * 64 / (widest + 1) + bonus;
}

// The weight of the result is the score of the best window, in percent.
template <class Score>
CCjkSizeRange FindBestWindow(const CHistogram& samples, int widest, Score score)
{
    const int total = samples.Total();
    CCjkSizeRange best;
    // Only windows that begin and end on a value that occurs can score, since an empty edge merely
    // widens them. Among equal scores the first one found stays, which has the lowest start and
    // then the smallest width.
    for (int low = samples.Minimum(), before = 0; low <= samples.Maximum(); before += samples[low++]) {
        for (int high = low, inside = 0; samples[low] > 0 && high < low + widest && samples.Contains(high); ++high) {
            inside += samples[high];
            const int value =
                samples[high] > 0 ? score(CWindow{ high - low + 1, inside, total - before - inside, total }) : 0;
            if (value > best.weight)
                best = { .low = low, .high = high, .weight = value };
        }
    }
    best.typical = static_cast<int>(std::lround(samples.MeanInRange(best.low, best.high)));
    // The bonus for narrow windows can lift a score above FullScore, hence the cap.
    best.weight = std::min(100, Vsk::RoundDivide(100 * best.weight, FullScore));
    return best;
}

// Marks and kana are smaller than the characters that are looked for, but hardly anything is larger.
CCjkSizeRange FindLargestSize(const CHistogram& sizes, const CCjkSizeRange& pitch, int outlierDivisor)
{
    const int largest = sizes.FindLastAbove(sizes.Maximum(), sizes.Minimum(), 0);
    // The window spans at most a third of the pitch, or of the largest size seen while the pitch
    // is not reliable, but it may always span 5 values.
    const int widest = std::max(5, (pitch.weight >= ReliableCjkWeight ? pitch.typical : largest) / 3);
    const int outliers = (sizes.Total() + 4) / outlierDivisor;
    const CCjkSizeRange size = FindBestWindow(sizes, widest, [&](const CWindow& window) {
        // Samples above the window lower the score until too many rule it out. With 44 sizes and a
        // divisor of 16 three are tolerated: 0, 1, 2 and 3 above give the factors 8, 6, 4 and 2,
        // and a fourth gives 0. Samples below only reduce the share inside.
        const int fewAbove = window.above > outliers ? 0 : ((outliers - window.above) * 8 + 8) / (outliers + 1);
        return window.inside * 64 / (window.total + 1) * GetNarrowness(window.width, widest, widest + 1) * fewAbove;
    });
    return size.typical > 0 ? size : CCjkSizeRange();
}

CCjkSizeRange FindMajority(const CHistogram& values, int widest)
{
    return FindBestWindow(
        values, widest,
        [&](const CWindow& window) {
            // Only what exceeds half of the samples scores, so the window must hold a majority. Of
            // 20 samples, 15 inside give 5 * 64 / 11 = 29, and 10 inside give 0.
            const int half = window.total / 2;
            return std::max(0, window.inside - half) * 64 / (half + 1)
                   * GetNarrowness(window.width, widest, widest / 2 + 1);
        });
}

enum class Skew { Counts, Ignored };

// The range without its outliers. It weighs less the more the samples scatter, measured against the reference.
CCjkSizeRange PeakRange(CDynamicHistogram samples, int weight, int reference, Skew skew)
{
    if (samples.IsEmpty() || reference == 0)
        return {};
    // Taken before the trimming, to show afterwards how far the outliers had pulled the mean up.
    const int fullMean = samples.GetMean();
    const int outliers = Vsk::RoundDivide(samples.Total(), 30);
    samples.RemoveLowest(outliers);
    samples.RemoveHighest(outliers);
    const int mean = samples.GetMean();
    const std::int64_t variance = samples.GetSecondMoment(samples.Minimum(), samples.Maximum(), mean) / samples.Total();
    // Only an upper tail costs weight here, not a lower one. With a reference of 50, a mean that
    // drops by 2 costs 10 and a variance of 100 costs 6, so a weight of 80 becomes 67. Scatter
    // alone takes at most 40.
    const int skewLoss = skew == Skew::Counts ? Vsk::RoundDivide(std::max(0, fullMean - mean) * 250, reference) : 0;
    const int scatterLoss =
        static_cast<int>(std::min<std::int64_t>(40, Vsk::RoundDivide(variance * 150, reference * reference)));
    return { samples.Minimum(), mean, samples.Maximum(),
             std::max(0, Vsk::RoundDivide((100 - skewLoss - scatterLoss) * weight, 100)) };
}

// How far below its ink the cell of a grapheme may end, in percent of the height of a character.
struct CBottomVote {
    int maxDepth = 0;
    int weight = 0;
};

// A grapheme that belongs to no group or to several gets weight 0, as does a bracket of the other
// direction, and VoteForBottom then counts no votes for it.
CBottomVote GetBottomVote(GridId grapheme, bool isColumn)
{
    struct CRow {
        GeometryGroup group;
        CBottomVote inLine;
        CBottomVote inColumn;
    };
    static constexpr CRow Rows[] = {
        { GeometryGroup::Hieroglyph, { 0, 10 }, { 0, 10 } },
        { GeometryGroup::Bracket, { 20, 5 }, {} },
        { GeometryGroup::VerticalBracket, {}, { 20, 5 } },
        { GeometryGroup::Kana, { 15, 7 }, { 20, 3 } },
    };
    const std::span<const GeometryGroup> groups = GeometryGroups::GetGroups(grapheme);
    const auto row = groups.size() == 1 ? std::ranges::find(Rows, groups[0], &CRow::group) : std::end(Rows);
    if (row == std::end(Rows))
        return {};
    return isColumn ? row->inColumn : row->inLine;
}

CjkLineVerdict Judge(const CCjkLineComposition& line)
{
    // This verdict sends DetectFromRecognition to the ink profile, and spares
    // RefineFromRecognition a composition without regular cells.
    if (line.cjkCellCount < 2)
        return CjkLineVerdict::NoEvidence;
    const CCjkLineShares& shares = line.shares;
    // More than ten regular cells are enough by number; otherwise they must outnumber half of all
    // cells. Six of 11 pass, since 11 / 2 is 5, but six of 12 do not.
    const bool isClean = shares.free < 20 && (line.cjkCellCount > 10 || line.cjkCellCount > line.cellCount / 2)
                         && shares.european < 20 && shares.none < 20 && shares.european + shares.none < 30
                         && shares.cjk > 40 && shares.both + shares.gaps + shares.cjk > 60;
    return isClean ? CjkLineVerdict::CleanCjk : CjkLineVerdict::Cjk;
}

int& ShareOf(CCjkLineShares& shares, EuropeanOrCjk script)
{
    if (script == EuropeanOrCjk::Cjk || script == EuropeanOrCjk::European)
        return script == EuropeanOrCjk::Cjk ? shares.cjk : shares.european;
    return script == EuropeanOrCjk::Both ? shares.both : shares.none;
}

// The length must be positive, which the early return in MeasureShares ensures.
CCjkLineShares ToPercents(CCjkLineShares shares, int length)
{
    const std::array parts{ &shares.free, &shares.gaps, &shares.cjk, &shares.european, &shares.both, &shares.none };
    int excess = -100;
    for (int* part : parts)
        excess += * part = std::clamp(RoundDivideAwayFromZero(100 * *part, length), 0, 100);
    // Rounded parts need not add up to 100. The ambiguous share absorbs the difference if it can,
    // and grows when the sum falls short. Otherwise the loop takes the excess from the parts in
    // their listed order: with an excess of 2, free 1, gaps 8 and both 0, free ends at 0 and gaps
    // at 7.
    if (excess <= shares.both)
        shares.both -= std::exchange(excess, 0);
    for (int* part : parts) {
        const int taken = std::min(*part, excess);
        *part -= taken;
        excess -= taken;
    }
    return shares;
}

} // namespace

// The white after the stretch belongs to it, so neighbours in a chain leave no hole; only the
// right margin of the line is left out. With gaps 0 to 5, 20 to 24 and 40 to 45, the first stretch
// is 24 - 5 = 19 and the second 40 - 24 = 16, together the inner length of 35.
int CCjkGeometryDetector::LengthBetween(int startGap, int endGap) const
{
    const std::vector<CGap>& gaps = line_.Gaps();
    return (endGap + 1 == std::ssize(gaps) ? gaps[endGap].start : gaps[endGap].end) - gaps[startGap].end;
}

int CCjkGeometryDetector::InnerLength() const
{
    return line_.Gaps().back().start - line_.Gaps().front().end;
}

CCjkGeometryDetector::CCoverage CCjkGeometryDetector::MeasureCoverage() const
{
    const std::vector<CGap>& gaps = line_.Gaps();
    const auto distance = [&](int from, int to) { return std::max(0, gaps[to].start - gaps[from].end); };
    const std::span<const CCjkPrerecognizedCell> cells = cells_.Cells();
    CCoverage coverage;
    int end = 0;
    for (auto cell = cells.begin(); cell != cells.end();) {
        const int start = cell->start;
        coverage.uncovered += distance(end, start);
        // Cells that overlap or share a gap merge into one run, so nothing is counted twice. This
        // relies on cells ordered by start. Cells from gap 0 to 2, 1 to 3 and 5 to 6 form the runs
        // 0 to 3 and 5 to 6. The first cell always passes the test, so the outer loop advances.
        for (end = start; cell != cells.end() && cell->start <= end; ++cell)
            end = std::max(end, cell->end);
        coverage.covered += distance(start, end);
    }
    coverage.uncovered += distance(end, static_cast<int>(gaps.size()) - 1);
    return coverage;
}

CCjkLineGeometryInfoData CCjkGeometryDetector::DetectFromCells(const CCjkSizeRange& pitch) const
{
    const int rows = line_.Image().Height();
    CHistogram widths(0, 3 * rows);
    CHistogram heights(0, rows);
    CHistogram bottoms(0, rows);
    for (const CCjkPrerecognizedCell& cell : cells_.Cells()) {
        widths.AddClamped(cell.rect.Width());
        heights.AddClamped(cell.rect.Height());
        bottoms.AddClamped(cell.rect.bottom);
    }
    const auto [covered, uncovered] = MeasureCoverage();
    const int length = covered + uncovered;
    // Cells that cover less than half of the line tell too little. The test for zero also keeps
    // the division by length below from failing.
    if (covered == 0 || covered < uncovered)
        return {};

    const int h = line_.XHeight();
    const int bottomSpread = pitch.weight >= ReliableCjkWeight ? std::min(pitch.typical / 4, h) : h / 3;
    // The smaller divisor lets about twice as many heights as widths lie above the window.
    CCjkLineGeometryInfoData geometry{ FindLargestSize(widths, pitch, 16), FindLargestSize(heights, pitch, 8),
                                       FindMajority(bottoms, std::max(4, bottomSpread)) };
    for (CCjkSizeRange* record : { &geometry.width, &geometry.height, &geometry.bottom })
        record->weight = record->weight * covered / length;
    return geometry;
}

CCjkLineComposition CCjkGeometryDetector::Compose() const
{
    CCjkLineComposition composition{ .cellCount = cells_.Count(), .shares = MeasureShares() };
    int covered = 0;
    for (const CCjkPrerecognizedCell& cell : cells_.Cells()) {
        if (cell.IsRegularCjk()) {
            ++composition.cjkCellCount;
            composition.maxCjkCellWidth = std::max(composition.maxCjkCellWidth, cell.rect.Width());
            composition.maxCjkCellHeight = std::max(composition.maxCjkCellHeight, cell.rect.Height());
            covered += cell.rect.Width();
        }
    }
    // The widths are summed over all regular cells, and where these overlap the sum can exceed the
    // line, hence the cap.
    composition.cjkCoverage = std::min(100, 100 * covered / std::max(1, InnerLength()));
    // Comes last, since it reads the counts and shares filled in above.
    composition.verdict = Judge(composition);
    return composition;
}

CCjkLineShares CCjkGeometryDetector::MeasureShares() const
{
    constexpr int MinLength = 6;
    if (InnerLength() < MinLength)
        return {};
    // Starts as the whole inner length and loses each cell of the chain, so the rest is what no
    // cell accounts for.
    CCjkLineShares lengths{ .free = InnerLength() };
    for (const CCjkPrerecognizedCell* cell : cells_.FindChain()) {
        int white = 0;
        // Counts the same white that LengthBetween includes: the gaps inside the cell and the one
        // after it, but not the right margin. What remains of the length is ink for the share of
        // the script.
        for (int gap = cell->start + 1; gap <= cell->end && gap + 1 < std::ssize(line_.Gaps()); ++gap)
            white += std::max(0, line_.Gaps()[gap].Width());
        const int length = LengthBetween(cell->start, cell->end);
        lengths.free -= length;
        lengths.gaps += white;
        ShareOf(lengths, cell->reading.script) += length - white;
    }
    return ToPercents(lengths, InnerLength());
}

CIntervalSet CCjkGeometryDetector::FindCjkRuns() const
{
    CIntervalSet runs;
    for (const CCjkPrerecognizedCell* cell : cells_.FindChain()) {
        const int left = line_.Gaps()[cell->start].end;
        // A cell that may be either script is left out. The run takes in the white after the cell,
        // so neighbours join, and is at least one column long even where the gaps cross.
        if (cell->reading.script == EuropeanOrCjk::Cjk)
            runs.Insert(left, std::max(left + 1, line_.Gaps()[cell->end].end));
    }
    return runs;
}

CCjkLineGeometryInfoData CCjkGeometryDetector::DetectFromRecognition(const CCjkLineComposition& composition) const
{
    return composition.verdict == CjkLineVerdict::NoEvidence ? EstimateFromProfile()
                                                             : RefineFromRecognition(composition);
}

CCjkLineGeometryInfoData CCjkGeometryDetector::RefineFromRecognition(const CCjkLineComposition& composition) const
{
    const CCjkLineShares& shares = composition.shares;
    // Three quarters of regular cells already give 100. With 6 of 10 the regularity is 80; shares
    // of 60 free, 25 CJK and 10 none make the purity 100 - 5 - 5 = 90, and the weight is 72.
    const int regularity = std::min(100, Vsk::RoundDivide(400 * composition.cjkCellCount, 3 * composition.cellCount));
    const int purity =
        100 - std::max(0, (shares.free - 50) / 2) - std::max(0, 30 - shares.cjk) - std::max(0, (shares.none - 10) / 2);
    const int weight = std::max(0, RoundDivideAwayFromZero(regularity * purity, 100));
    // The smaller of the two maxima is used, so one cell that is only too wide or only too tall
    // does not inflate the reference and soften the losses in PeakRange.
    const int reference =
        std::max(line_.XHeight(), std::min(composition.maxCjkCellWidth, composition.maxCjkCellHeight));

    CDynamicHistogram widths;
    CDynamicHistogram heights;
    for (const CCjkPrerecognizedCell& cell : cells_.Cells()) {
        if (cell.IsRegularCjk()) {
            widths.Add(cell.rect.Width());
            heights.Add(cell.rect.Height());
        }
    }
    CCjkLineGeometryInfoData geometry;
    geometry.width = PeakRange(std::move(widths), weight, reference, Skew::Counts);
    geometry.height = PeakRange(std::move(heights), weight, reference, Skew::Counts);
    const int height = geometry.height.IsMeasured() ? geometry.height.typical : line_.XHeight();
    // The votes reach down by a part of the character height, so the heights must be measured
    // first. A tail of votes costs no skew here, only scatter.
    geometry.bottom = PeakRange(VoteForBottom(height), weight, height, Skew::Ignored);
    return geometry;
}

CDynamicHistogram CCjkGeometryDetector::VoteForBottom(int characterHeight) const
{
    const bool isColumn = line_.Params().flags.Has(LineFlag::VerticalCjk);
    CDynamicHistogram votes;
    for (const CCjkPrerecognizedCell& cell : cells_.Cells()) {
        if (cell.reading.result.empty())
            continue;
        const CRecVariant& best = cell.reading.result[0];
        const CBottomVote vote = GetBottomVote(best.grid, isColumn);
        const int depth = Vsk::RoundDivide(vote.maxDepth * characterHeight, 100);
        // The weight is spread evenly over the rows from the bottom of the ink down to the depth.
        // Kana in a horizontal line with height 40 has depth 6, and quality 50 gives 4 * 7 * 50 /
        // 7 = 200 votes in each of 7 rows. A quality of 0 or less gives none.
        const int count = Vsk::RoundDivide(4 * vote.weight * std::max<int>(0, best.quality), depth + 1);
        for (int row = cell.rect.bottom; count > 0 && row <= cell.rect.bottom + depth; ++row)
            votes.Add(row, count);
    }
    return votes;
}

CCjkLineGeometryInfoData CCjkGeometryDetector::EstimateFromProfile() const
{
    constexpr int MinExtent = 5;
    constexpr int Weight = 50;
    const int extent = line_.Image().GetBlackBounds().Height() - 1;
    if (extent < MinExtent)
        return {};
    CDynamicHistogram rows = CDynamicHistogram::RowProfile(line_.Image());
    // A fifth of the ink goes from the top and from the bottom, so thin parts that stick out do
    // not stretch the core.
    const int fringe = rows.Total() / 5;
    rows.RemoveLowest(fringe);
    rows.RemoveHighest(fringe);
    const int core = std::min(rows.Maximum() - rows.Minimum(), extent);
    // Halfway between the core and the full extent: 24 and 40 give a size of 32, with widths from
    // 16 to 53 and heights from 24 to 40. The bottom stays unmeasured.
    const int size = (core + extent) / 2;
    return { .width = { size / 2, size, 5 * size / 3, Weight },
             .height = { core, size, extent, Weight },
             .bottom = {} };
}

} // namespace Kestrel
