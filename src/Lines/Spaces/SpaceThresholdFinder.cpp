/*
 * Sorts gap widths into a histogram and derives from it the two widths that part letter gaps from
 * spaces. The constructors fill counts_ and CleanHistogram prepares it; Find then searches it,
 * unless the parameters fix the width of a space. The search steps hand their results on in upper_
 * and lower_, where a failed step may still leave a lower threshold. Widths in the histogram are
 * lessened by widthOffset_, which Find adds back. The iterative search thins out counts_ itself,
 * so an object serves for one call of Find.
 */
#include "Lines/Spaces/SpaceThresholdFinder.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Line.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

struct CSpaceThresholdFinder::CStatistics {
    int count = 0; // at least 1
    double mean = 0;
    double variance = 0;
};

namespace {

// Leans towards the letter gaps: a run from 4 to 16 gives 8, not 10.
int GeometricMean(int a, int b)
{
    return static_cast<int>(std::sqrt(double(a) * b));
}

bool AreCountsOnMultiples(std::span<const int> counts, int step)
{
    // The last count is left out: it also gathers all wider gaps, so it proves nothing about
    // multiples.
    for (int width = 1; width + 1 < std::ssize(counts); ++width)
        if (width % step != 0 && counts[width] != 0)
            return false;
    return true;
}

// In an enlarged image all widths are multiples of its scale; the widths between them must not pass for empty.
void UnfoldQuantizedCounts(std::span<int> counts)
{
    if (std::ranges::count_if(counts, [](int count) { return count > 0; }) < 5)
        return;
    int step = 1;
    while (step < 8 && AreCountsOnMultiples(counts, 2 * step))
        step *= 2;
    // With a step of 4, three gaps of width 8 also count at 9, 10 and 11. Multiples copy
    // themselves, so this works in place.
    for (int width = 0; width < std::ssize(counts); ++width)
        counts[width] = counts[width - width % step];
}

void SlidingWindowSums(std::span<int> counts, int window)
{
    // Works in place because a sum reads only entries that are not yet overwritten. With a window
    // of 2, a gap of width 7 counts at 6 and 7, which closes holes of a single width.
    for (int width = 0; width + window + 1 < std::ssize(counts); ++width)
        counts[width] = std::reduce(&counts[width], &counts[width + window]);
}

} // namespace

// The x-height must not be 0, as text lengths are divided by it. At 20 the histogram covers the
// widths 0 to 30, or 0 to 50 for Gothic text; wider gaps go into the last count.
CSpaceThresholdFinder::CSpaceThresholdFinder(TextTypes textType, int xHeight, Vsk::rational resolution,
                                             int innerGapCount)
    : textType_(textType),
      xHeight_(xHeight),
      innerGapCount_(innerGapCount),
      sizeClass_(std::max(0, (10 * xHeight / resolution).Round() - 1)),
      counts_((textType.Has(TextType::Gothic) ? 5 : 3) * xHeight / 2 + 1)
{
}

CSpaceThresholdFinder::CSpaceThresholdFinder(const CLineParams& line, const CGapFinder& gaps, int firstGap, int lastGap,
                                             std::span<const CLeaderRecord> leaders, int widthOffset)
    : CSpaceThresholdFinder(line.textType, line.xHeight, line.resolution, lastGap - firstGap - 1)
{
    widthOffset_ = widthOffset;
    int inkLength = 0;
    for (int index = firstGap + 1; index <= lastGap; ++index) {
        const CGap& gap = gaps.Gaps()[index];
        const auto leader = std::ranges::lower_bound(leaders, gap.end, {}, [](auto& next) { return next.rect.right; });
        if (index < lastGap) {
            if (leader != leaders.end() && leader->rect.left <= gap.start)
                continue;
            AddGap(gaps.GetGapWidth(index) - widthOffset);
        }
        inkLength += std::max(0, gap.start - gaps.Gaps()[index - 1].end);
    }
    textLength_ = inkLength / xHeight_;
    CleanHistogram();
}

CSpaceThresholdFinder::CSpaceThresholdFinder(const CLine& line, TextTypes textType, int xHeight,
                                             std::span<const int> gapWidths, int cellsWidth)
    : CSpaceThresholdFinder(textType, xHeight != 0 ? xHeight : line.XHeight(), line.Params().resolution,
                            static_cast<int>(gapWidths.size()))
{
    isLenient_ = line.Pieces().size() == 1 && line.Params().flags.Has(LineFlag::WholeLine);
    isSimpleSearch_ = innerGapCount_ < 12;
    // Thickened strokes have a negative offset, so subtracting it widens their gaps again. Find
    // does not undo this: the thresholds hold for widths corrected alike.
    for (const int width : gapWidths)
        AddGap(width - line.Params().strokeOffset);
    textLength_ = cellsWidth / xHeight_;
    CleanHistogram();
}

void CSpaceThresholdFinder::CleanHistogram()
{
    // Dot-matrix letters leave more tiny gaps than there are letters.
    if (textType_.Has(TextType::Printer)) {
        // At an x-height of 30, with 40 gaps and a text length of 20, the widths 0 to 3 are
        // cleared when they hold more than 30 gaps.
        const int tinyEnd = std::min(xHeight_ / 10, MaxWidth() - 1) + 1;
        if (Count(0, tinyEnd) > std::max({ 10, innerGapCount_ / 2, 3 * textLength_ / 2 }))
            std::fill_n(counts_.begin(), tinyEnd, 0);
    }
    // Must come before the window sums, which fill the widths between the multiples and would hide
    // the step.
    if (innerGapCount_ >= 10)
        UnfoldQuantizedCounts(counts_);
    if (xHeight_ > 40)
        SlidingWindowSums(counts_, xHeight_ / 20);
    total_ = Count(0, MaxWidth() + 1);
}

int CSpaceThresholdFinder::Count(int from, int end) const
{
    end = std::min(end, MaxWidth() + 1);
    return from < end ? std::reduce(counts_.begin() + from, counts_.begin() + end) : 0;
}

// The range must end within the histogram, as only Count limits it. An empty range gives a mean
// and a variance of 0.
CSpaceThresholdFinder::CStatistics CSpaceThresholdFinder::Statistics(int from, int end) const
{
    double sum = 0;
    double squares = 0;
    for (int width = from; width < end; ++width) {
        sum += double(counts_[width]) * width;
        squares += double(counts_[width]) * width * width;
    }
    const int count = std::max(Count(from, end), 1);
    const double mean = sum / count;
    return { count, mean, std::max(0.0, squares / count - mean * mean) };
}

std::vector<CSpaceThresholdFinder::CEmptyRun> CSpaceThresholdFinder::FindEmptyRuns() const
{
    std::vector<CEmptyRun> runs;
    int first = 0; // 0 before the first gap
    // Only runs with gaps on both sides are listed: gaps of width 2, 3 and 9 give the run [4, 9).
    for (int width = 0; width <= MaxWidth(); ++width) {
        if (counts_[width] != 0) {
            if (first > 0 && first < width)
                runs.push_back({ first, width });
            first = width + 1;
        }
    }
    return runs;
}

std::optional<CSpaceThresholds> CSpaceThresholdFinder::Find()
{
    if (const std::optional<int> percent = CurrentParams().params.spaceWidthPercent) {
        VSK_ASSERT(*percent >= 1);
        upper_ = lower_ = Vsk::rational(std::int64_t{ xHeight_ } * *percent, 100).Round();
    } else if (!isSimpleSearch_) {
        SearchIteratively();
    } else if (!FindByEmptyRun()) {
        // FindByEmptyRun may fail and still leave a lower threshold. Then some gaps may be spaces,
        // but none surely is.
        return lower_ != 0 ? std::optional<CSpaceThresholds>({ CSpaceThresholds::NoSpace, lower_ }) : std::nullopt;
    }
    if (lower_ == 0 || lower_ > upper_)
        lower_ = upper_;
    return CSpaceThresholds{ upper_ + widthOffset_, lower_ + widthOffset_ };
}

// While no split shows, the rarest widths are taken for stray ones and left out.
void CSpaceThresholdFinder::SearchIteratively()
{
    constexpr int MaxPasses = 5;
    constexpr int MaxLettersPerWord = 15;
    int leastLower = 0;
    for (int pass = 0; pass < MaxPasses; ++pass) {
        const int previousLower = lower_;
        const bool isFound = FindByEmptyRun() || FindByBestSplit();
        if (!isFound) {
            lower_ = previousLower != 0 ? previousLower : lower_;
            UseDefaultThresholds();
        }
        if (lower_ != 0 && (leastLower == 0 || lower_ < leastLower))
            leastLower = lower_;
        const int words = Count(upper_ + 1, MaxWidth() + 1) + 1;
        // Only a long text in a lenient search gets another pass, and only if its words look too
        // long: 60 gaps up to the upper threshold and 2 above it make 3 words of 20.
        if (isFound || !isLenient_ || !IsLongText() || Count(0, upper_ + 1) / words < MaxLettersPerWord)
            break;
        for (int& count : counts_)
            count = std::max(0, count - 1);
        total_ = Count(0, MaxWidth() + 1);
    }
    // The lowest value of all passes is kept, while the upper threshold is that of the last pass.
    lower_ = leastLower;
}

void CSpaceThresholdFinder::UseDefaultThresholds()
{
    const int half = std::max(1, xHeight_ / 2);
    upper_ = textType_.Has(TextType::RuledText) ? std::max(1, 3 * xHeight_ / 5) : half;
    // At an x-height of 30, outside ruled text, this looks from 15 to 20 for a width without gaps.
    // If 15 and 16 occur and 17 does not, 17 becomes the upper threshold.
    for (int width = upper_; width <= std::min(upper_ + std::max(1, xHeight_ / 6), MaxWidth() - 1); ++width) {
        if (counts_[width] == 0) {
            upper_ = width;
            break;
        }
    }
    if (isLenient_ && IsLongText()) {
        if (lower_ == 0 || lower_ > upper_)
            lower_ = std::max(1, xHeight_ / 3);
        else if (lower_ > half)
            upper_ = lower_;
    } else if (!isLenient_ && innerGapCount_ <= 12) {
        lower_ = 0;
    }
}

bool CSpaceThresholdFinder::FindByEmptyRun()
{
    upper_ = lower_ = 0;
    bool hasSeparatedLower = false;
    const int widestLetterGap = (textType_.Has(TextType::Gothic) ? 4 : 3) * xHeight_ / 5;
    for (const CEmptyRun run : FindEmptyRuns()) {
        const int threshold = GeometricMean(run.first, run.next);
        // At an x-height of 30 the run must be at least 10 long, start at 18 or below (24 in
        // Gothic text) and end above 18. The run [6, 24) gives 12, if a twentieth of the gaps lie
        // beyond it.
        if (run.next - run.first >= xHeight_ / 3 && run.first <= widestLetterGap && run.next > 3 * xHeight_ / 5) {
            const int spaces = Count(run.next, MaxWidth() + 1);
            // One or two very wide gaps say nothing about the spaces.
            if (run.next == MaxWidth() && spaces <= 2)
                return false;
            if (20 * spaces >= total_) {
                upper_ = threshold;
                return true;
            }
        }
        // The first possible split sets the lower threshold, and the first one that also separates
        // the groups replaces it for good.
        if (!hasSeparatedLower && TestSplit(run)) {
            hasSeparatedLower = TestSeparation(run) != Separation::None;
            lower_ = lower_ == 0 || hasSeparatedLower ? threshold : lower_;
        }
    }
    return false;
}

bool CSpaceThresholdFinder::FindByBestSplit()
{
    // Returns before the reset, so that a lower threshold from FindByEmptyRun survives.
    if (innerGapCount_ < 5)
        return false;
    upper_ = lower_ = 0;
    std::optional<double> bestSpread;
    int firstOutdone = 0;
    // Runs come from narrow to wide, and the search ends once the spread grows. Say threshold 3
    // has no separation, while 5 with a spread of 9 and 11 with a spread of 4 are weakly
    // separated: the upper threshold becomes 11 and the lower one 5, the first to be outdone.
    for (const CEmptyRun run : FindEmptyRuns()) {
        const std::optional<double> spread = TestSplit(run);
        if (!spread)
            continue;
        const int threshold = GeometricMean(run.first, run.next);
        if (const Separation separation = TestSeparation(run); separation != Separation::None) {
            if (bestSpread && *spread > *bestSpread)
                break;
            firstOutdone = firstOutdone != 0 ? firstOutdone : upper_;
            upper_ = threshold;
            bestSpread = spread;
            if (separation == Separation::Strict)
                break;
        }
        lower_ = lower_ != 0 ? lower_ : threshold;
    }
    lower_ = std::max(lower_, firstOutdone);
    return bestSpread.has_value();
}

// How much the two groups spread, if the run could lie between the letter gaps and the spaces.
std::optional<double> CSpaceThresholdFinder::TestSplit(CEmptyRun run) const
{
    if (run.next <= Vsk::RoundDivide(xHeight_, sizeClass_ + 6))
        return std::nullopt;
    const CStatistics letters = Statistics(0, run.first);
    const CStatistics spaces = Statistics(run.next, MaxWidth() + 1);
    const bool hasEnoughLetters = 2 * letters.count >= total_ || (isLenient_ && run.next > (xHeight_ + 1) / 3);
    if (!hasEnoughLetters || run.next < 2 * letters.mean || 30 * spaces.count < total_)
        return std::nullopt;
    // A smaller value is a better split. Spaces of one and the same width still add 0.5.
    return letters.variance + std::max(spaces.variance, 0.5);
}

CSpaceThresholdFinder::Separation CSpaceThresholdFinder::TestSeparation(CEmptyRun run) const
{
    const int length = run.next - run.first;
    const CStatistics letters = Statistics(0, run.first);
    const bool exceedsSpread = std::sqrt(letters.variance) < length;
    const bool exceedsMean = run.next >= 3 * letters.mean;
    const bool isClear = exceedsSpread && exceedsMean && run.next >= 2 * run.first - 2;
    // With a mean letter gap of 3, an x-height of 30 and size class 4, the run [5, 12) is strict
    // if the letter gaps spread by less than 7: 12 reaches both 9 and 8 and exceeds 4.
    if (isClear && run.next > Vsk::RoundDivide(xHeight_, sizeClass_ + 3))
        return Separation::Strict;
    // A short text must pass all of these tests, a long one just one of two. The offset is added
    // back because the x-height is compared with real widths.
    const bool isEnough = IsLongText() ? exceedsSpread || exceedsMean
                                       : isClear && widthOffset_ + run.next > (xHeight_ + 1) / 3
                                             && std::sqrt(Statistics(run.next, MaxWidth() + 1).variance) < length;
    return isLenient_ && isEnough ? Separation::Weak : Separation::None;
}

} // namespace Kestrel
