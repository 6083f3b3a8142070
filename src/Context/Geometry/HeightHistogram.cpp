/*
 * Estimates the height of the small letters from the tops of the letters seen so far. A word's
 * letters become weighted samples, tall ones converted to the small height they imply, and the
 * samples pile up in bins whose index is the height. The heaviest narrow stretch of bins gives the
 * height, and a second one is kept to tell when two sizes compete. From line to line the bins are
 * scaled down by how much the lines differ. The estimate is cached, so whatever changes the bins
 * must also reset it.
 */
#include "Context/Geometry/HeightHistogram.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Geometry/GeometryAnalyzer.h"
#include "Context/Variants/LetterCaseSets.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

// What one letter adds whose top can only be that of a small letter; of a tall letter; of either.
constexpr int SmallLetterWeight = 500;
constexpr int TallLetterWeight = 200;
constexpr int EitherLetterWeight = 100;
// Reached by three sure small letters, 1500, or by two of them with two sure tall ones, 1400, if
// they fall into one peak.
constexpr int EstablishedWeight = 1400;
// Just above the established weight, so a heavy peak carried over whole stays established, but one
// faded to 0.9 drops to 1350 and needs new letters.
constexpr int MaxCarriedWeight = 1500;
constexpr int MinCarriedWeight = 50;

// A tall height of 29 gives 20 in ordinary type, as 2900 / 145, and 27 gives 20 on a typewriter.
// Armenian is tested first and so keeps its own ratio there too.
int SmallHeightFromTall(int height, TextTypes textType, WritingSystem writingSystem)
{
    const int tallPercent = writingSystem == WritingSystem::Armenian ? 175
                            : textType.Has(TextType::Typewriter)     ? 135
                                                                     : 145;
    return Vsk::RoundDivide(100 * height, tallPercent);
}

// Covers the heights from start up to but not including end.
struct CWindow {
    int start = 0;
    int end = 0;
    int weight = 0;
};

// The heaviest stretch of [from, to) that is a fifth of its height wide, or `best` if none is heavier.
CWindow FindPeak(std::span<const int> bins, int from, int to, CWindow best = {})
{
    // The weight is updated as the window slides instead of being summed again. The width grows
    // with the height: from 20 it covers 20 to 23, and low down it is at least 2 bins unless `to`
    // cuts it off. The search ends with the first window that touches `to`, as those after it
    // would be parts of that one.
    for (CWindow window{ from, from, 0 }; window.end < to; window.weight -= bins[window.start++]) {
        const int end = std::min(window.start + std::max(Vsk::RoundDivide(window.start, 5), 2), to);
        while (window.end < end)
            window.weight += bins[window.end++];
        // On a tie the lower window stays, and so does a `best` that was handed in.
        if (window.weight > best.weight)
            best = window;
    }
    return best;
}

// Needs a window of nonzero weight. Weights of 500 at 20 and 1000 at 21 give 31000 / 1500, rounded
// to 21.
int MeanHeight(std::span<const int> bins, CWindow window)
{
    int64_t sum = 0;
    for (int height = window.start; height < window.end; ++height)
        sum += int64_t{ bins[height] } * height;
    return Vsk::RoundDivide(sum, window.weight);
}

// 1 while the difference is within the tolerance, falling to 0 over the next `range`.
double Fade(double difference, double tolerance, double range)
{
    // With a tolerance of 2 and a range of 3, a difference of 2 gives 1, 3.5 gives 0.5 and 5 gives
    // 0.
    return std::clamp(1 - (difference - tolerance) / range, 0.0, 1.0);
}

// A word with a sure capital and a sure small letter has had its case settled by something other than heights.
bool IsCaseDecided(const CContextFragment& word)
{
    const CContextVariant& best = word.Best();
    return (word.ReferenceHeight() != 0 || best.IsSmallCaps())
           && !AllOffer(best.Word(), LetterCaseSet(CaseMask::LowerOrCaseless))
           && !AllOffer(best.Word(), LetterCaseSet(CaseMask::UpperOrCaseless));
}

// Turns the edges of cells into samples for one word. It holds references to the word and to the
// vector it appends to, so both must outlive it.
class CLetterSampler {
public:
    CLetterSampler(const CContextFragment& word, std::vector<CHeightSample>& samples)
        : word_(word), samples_(samples), writingSystem_(GetLanguageWritingSystem(word.LeftContext().language))
    {
    }

    void Sample(const CCellSummary& cell, const CGeometryList& records)
    {
        const int count = std::ssize(records);
        // Counts the records that have the given band at the given edge; a result equal to count
        // means that they agree. With no records that holds trivially, and the letter then passes
        // for a small one.
        const auto countOf = [&](CGeometryDescription CGeometryRecord::*edge, const CGeometryDescription& description) {
            return std::ranges::count_if(records,
                                         [&](const CGeometryRecord* record) { return record->*edge == description; });
        };
        // A letter that stands on the base line shows where that really is.
        int depth = 0;
        if (countOf(&CGeometryRecord::bottom, Geometry::BaseLineBottom) == count)
            depth = cell.descent;
        else if (cell.lowerStep != CMetricImage::Unset
                 && countOf(&CGeometryRecord::alternativeBottom, Geometry::BaseLineBottom) == count)
            depth = cell.lowerStep;

        const int smallTops = countOf(&CGeometryRecord::top, Geometry::SmallTop);
        const int tallTops = countOf(&CGeometryRecord::top, Geometry::CapitalTop);
        // Sampled if the records agree on one height or offer both. One small top beside one of
        // neither kind is dropped, since the height then points to nothing sure.
        if (smallTops == count || tallTops == count || (smallTops > 0 && tallTops > 0))
            Add(cell.ascent + depth + word_.StrokeOffset(), smallTops > 0 || count == 0, tallTops > 0, 1);

        // The inner step is held to a stricter rule: each record must put it at a small or a
        // capital height. It has half the weight of the outer top and takes no stroke offset.
        const int smallBodies = countOf(&CGeometryRecord::alternativeTop, Geometry::SmallTop);
        const int tallBodies = countOf(&CGeometryRecord::alternativeTop, Geometry::CapitalTop);
        if (cell.upperStep != CMetricImage::Unset && smallBodies + tallBodies == count)
            Add(cell.upperStep + depth, smallBodies > 0 || count == 0, tallBodies > 0, 2);
    }

private:
    const CContextFragment& word_;
    std::vector<CHeightSample>& samples_;
    WritingSystem writingSystem_;

    // A letter that may be either is entered twice: in ordinary type an outer top of 29 adds 100
    // at 29 and 100 at 20, and other letters tip the balance.
    void Add(int height, bool mayBeSmall, bool mayBeTall, int weightDivisor)
    {
        if (mayBeSmall)
            samples_.push_back({ height, (mayBeTall ? EitherLetterWeight : SmallLetterWeight) / weightDivisor });
        if (mayBeTall) {
            samples_.push_back({ SmallHeightFromTall(height, word_.LineFlags(), writingSystem_),
                                 (mayBeSmall ? EitherLetterWeight : TallLetterWeight) / weightDivisor });
        }
    }
};

} // namespace

std::vector<CHeightSample> SampleHeights(const CContextFragment& word)
{
    constexpr int MinQuality = 30;
    std::vector<CHeightSample> samples;
    const CContextVariant& best = word.Best();
    if (best.Has(ReadingFlag::OldStyleDigits))
        return samples;

    const CContextAnalyzer& analyzer = word.Analyzer();
    const bool isCaseDecided = IsCaseDecided(word);
    CLetterSampler sampler(word, samples);
    CGeometryList records;
    for (int i = 0; i < best.LetterCount(); i = best.NextGroup(i)) {
        const CLetter& letter = best.letters[i];
        if (letter.cell->Has(CellFlag::DropCapital) || letter.Position() != ScriptPosition::Normal
            || letter.cell->TopQuality() < MinQuality)
            continue;
        records.clear();
        // With the case settled, the characters of the reading supply the bands. Otherwise the
        // alphabet's characters of this shape do, so that a doubtful "o" can come in as small or
        // capital and does not confirm its own guess.
        if (isCaseDecided) {
            for (const char16_t c : letter.alternatives)
                CollectTranslationGeometries(records, best, letter, c);
        } else {
            analyzer.TranslationTable().CollectGeometriesInSet(records, letter.grapheme,
                                                               analyzer.Alphabets().allCharacters, best.IsSmallCaps());
        }
        sampler.Sample(letter.cell->Summary(), records);
    }
    return samples;
}

void CHeightHistogram::Add(std::span<const CHeightSample> samples)
{
    estimate_.reset();
    for (const auto& [height, weight] : samples) {
        // A negative height would index outside the bins, and bin 0 stays empty to match the
        // search, which starts at 1.
        if (height < 1)
            continue;
        bins_.resize(std::max<size_t>(bins_.size(), height + 1));
        bins_[height] += weight;
    }
}

void CHeightHistogram::Clear()
{
    bins_.clear();
    estimate_.reset();
}

void CHeightHistogram::CarryTo(const CLineLook& line, WritingSystem writingSystem)
{
    // The new line is remembered at once, so it is the one to compare with next time even if the
    // function returns early.
    const CLineLook last = std::exchange(lastLine_, line);
    if ((last.textType ^ line.textType).HasAny({ TextType::TableCell, TextType::RuledText }))
        Clear();
    // A height of 0 means no peak or two rival ones; the bins then stay as they are. Past this
    // point the weight is nonzero, as Rescale needs for its division.
    if (GetHeight() == 0 || last.height == 0)
        return;

    // The height measured on a line of capitals is that of the capitals.
    const int heightChange =
        std::min(std::abs(last.height - line.height),
                 std::abs(last.height - SmallHeightFromTall(line.height, line.textType, writingSystem)));
    // Take a change from 20 to 24 in ordinary type: read as capitals, 24 means 17, which is off by
    // 3 and not 4. A tenth of 20 is tolerated and the next 3 fade, so the likeness is 1 - 1/3.
    double likeness = Fade(heightChange, std::max(Vsk::RoundDivide(last.height, 10), 1), 0.15 * last.height);
    if (last.strokeWidth != 0 && line.strokeWidth != 0)
        likeness *= Fade(std::abs(last.strokeWidth - line.strokeWidth) / line.strokeWidth, 0.1, 0.1);

    // A weight of 3000 at a likeness of 2/3 falls to 1000, and at 0 it falls to 50, which a single
    // sure small letter outweighs. A weight under 50 is left as it is.
    const int weight = Estimate().weight;
    Rescale(weight, std::max<int>(std::lround(std::min(weight, MaxCarriedWeight) * likeness),
                                  std::min(weight, MinCarriedWeight)));
}

// The reference holds until the bins next change, so copy what is needed before changing them.
const CHeightHistogram::CEstimate& CHeightHistogram::Estimate() const
{
    if (!estimate_)
        estimate_ = ComputeEstimate();
    return *estimate_;
}

int CHeightHistogram::GetHeight() const
{
    return Estimate().hasTwoPeaks ? 0 : Estimate().height;
}

// Gives 0 as well when two peaks compete, however heavy they are.
int CHeightHistogram::GetEstablishedHeight() const
{
    return Estimate().weight >= EstablishedWeight ? GetHeight() : 0;
}

CHeightHistogram::CEstimate CHeightHistogram::ComputeEstimate() const
{
    const int size = std::ssize(bins_);
    const CWindow first = FindPeak(bins_, 1, size);
    if (first.weight == 0)
        return {};
    CEstimate estimate{ first.weight, MeanHeight(bins_, first) };
    // The second peak is sought below the first and then above it, the lower result being passed
    // on as the one to beat. The first window is left out, or it would be found again.
    if (const CWindow second = FindPeak(bins_, first.end, size, FindPeak(bins_, 1, first.start)); second.weight > 0) {
        estimate.secondHeight = MeanHeight(bins_, second);
        // A rival within a sixth counts: against 1200, 1000 does and 999 does not.
        estimate.hasTwoPeaks = first.weight - second.weight <= first.weight / 6;
    }
    return estimate;
}

void CHeightHistogram::Rescale(int from, int to)
{
    // The wide product cannot overflow. Small bins may round away: 20 scaled from 3000 to 50
    // becomes 0.
    for (int& bin : bins_)
        bin = Vsk::RoundDivide(int64_t{ bin } * to, from);
    // Empty bins at the top would only lengthen later searches.
    while (!bins_.empty() && bins_.back() == 0)
        bins_.pop_back();
    estimate_.reset();
}

} // namespace Kestrel
