/*
 * Sorts the widths of the candidate gaps and looks for the split into narrow and wide that leaves
 * the least variance within the two groups. The answer is one less than the smallest width in the
 * wide group, or 0 when no split is worth making.
 */
#include "Hypotheses/Normal/SpaceThresholdSearch.h"

#include <algorithm>
#include <vector>

namespace Kestrel {

namespace {

double Variance(std::span<const int> values)
{
    double sum = 0;
    double squares = 0;
    for (const double value : values) {
        sum += value;
        squares += value * value;
    }
    const double mean = sum / values.size();
    return squares / values.size() - mean * mean;
}

} // namespace

int FindSpaceThreshold(std::span<const int> candidateWidths, int widestLetterGap)
{
    std::vector<int> widths(candidateWidths.begin(), candidateWidths.end());
    for (int& width : widths)
        width = std::max(width, 0);
    std::ranges::sort(widths);
    if (widths.empty() || widths.back() == 0 || widths.front() - widestLetterGap > widths.back() - widths.front())
        return 0;

    // From the widest down, each hole in the widths is a possible split: `upper` is the first width above it.
    const int count = static_cast<int>(widths.size());
    int threshold = 0;
    int countBelow = 0;
    // Exceeds the two variances together, so the first split tried is taken; later ones must be
    // strictly better, which leaves a tie with the wider threshold. For 2, 3, 10, 11 and a letter
    // gap of 4, the split at 10 gives 0.25 + 0.25, and the threshold is 9.
    double bestVariance = (widths.back() + 1.0) * (widths.back() + 1.0);
    int holeSum = 0;
    int widestHole = 0;
    int upper = count - 1;
    for (; upper > 0; --upper) {
        const int hole = widths[upper] - widths[upper - 1] - 1;
        if (hole <= 0)
            continue;
        if (widths[upper] <= widestLetterGap)
            break;
        const double variance = Variance(std::span(widths).first(upper)) + Variance(std::span(widths).subspan(upper));
        if (variance < bestVariance) {
            bestVariance = variance;
            threshold = widths[upper] - 1;
            countBelow = upper;
        }
        holeSum += hole;
        widestHole = std::max(widestHole, hole);
    }
    const int holeBelowAll = widths.front() - widestLetterGap - 1;
    const bool isOneGroup = upper == 0 && holeBelowAll > widestHole && holeBelowAll >= holeSum;
    const int countSeen = count - upper;
    constexpr int ManyCandidates = 10;
    // With 12 widths seen, a threshold with 3 or more below it is dropped.
    const bool dropsTooMany = countSeen >= ManyCandidates && 4 * countBelow >= countSeen;
    return isOneGroup || dropsTooMany ? 0 : threshold;
}

} // namespace Kestrel
