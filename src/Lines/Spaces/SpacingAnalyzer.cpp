/*
 * Sorts the gaps of letter-spaced stretches anew. Run first sets aside stray marks at both ends of
 * the line. FindStretch then follows single letters from one space to a later one, FindThresholds
 * measures the gaps between them, and ApplyLetterSpacing writes the new kinds. The gap list
 * belongs to the finder and is changed in place, so the spaces must be marked before Run, and
 * later tests see earlier changes.
 */
#include "Lines/Spaces/SpacingAnalyzer.h"

#include "Lines/Spaces/SpaceThresholdFinder.h"

namespace Kestrel {

// With both thresholds at 20 the limit is 18, so gaps just short of a space count as wide too.
CSpacingAnalyzer::CSpacingAnalyzer(CGapFinder& gaps, const CColumnProfiles& profiles, const CLineParams& line,
                                   CSpaceThresholds thresholds)
    : finder_(gaps),
      gaps_(gaps.Gaps()),
      profiles_(profiles),
      line_(line),
      thresholds_(thresholds),
      letterGapLimit_(std::min(thresholds.lower, 9 * thresholds.upper / 10))
{
}

void CSpacingAnalyzer::Run()
{
    int first = 0;
    int last = static_cast<int>(gaps_.size()) - 1;
    while (first < last && IsStrayMark(first, first + 1))
        ++first;
    while (last > first && IsStrayMark(last - 1, last - 1))
        --last;
    for (int gap = first; gap < last; ++gap) {
        if (gaps_[gap].kind != GapKind::Space)
            continue;
        if (const std::optional<CStretch> stretch = FindStretch(gap, last)) {
            ApplyLetterSpacing(gap, *stretch);
            gap = stretch->lastGap;
        }
    }
}

// Whether the ink after a gap is small and far from the text.
bool CSpacingAnalyzer::IsStrayMark(int gap, int gapTowardsText) const
{
    const int left = gaps_[gap].end;
    const int right = gaps_[gap + 1].start;
    // At an x-height of 30, a stray mark is at most 20 columns wide and more than 60 away from the
    // text.
    if (finder_.GetGapWidth(gapTowardsText) <= 2 * line_.xHeight || right - left > 2 * line_.xHeight / 3)
        return false;
    int upper = 0;
    int lower = 0;
    for (int x = left; x < right; ++x) {
        upper = std::max(upper, profiles_.upper[x]);
        lower = std::max(lower, profiles_.lower[x]);
    }
    return upper + lower - profiles_.height <= line_.xHeight / 2;
}

bool CSpacingAnalyzer::IsWide(int gap) const
{
    return gaps_[gap].kind == GapKind::Space || finder_.GetGapWidth(gap) >= letterGapLimit_;
}

// The next wide gap, if what lies before it can be a single letter.
std::optional<int> CSpacingAnalyzer::FindLetterEnd(int gap, int lastGap) const
{
    constexpr int MaxBreaksInLetter = 2;
    int breaks = 0;
    for (int next = gap + 1; next <= lastGap && breaks <= MaxBreaksInLetter; ++next) {
        if (gaps_[next].start - gaps_[gap].end > 5 * line_.xHeight / 2)
            break;
        // A speck must not hide a wide gap. At an x-height of 30 and a limit of 10, two gaps of 5
        // around a speck of one column make 11 together and end the letter.
        const bool followsSpeck = next > gap + 1 && gaps_[next].start - gaps_[next - 1].end < line_.xHeight / 15;
        if (IsWide(next) || (followsSpeck && gaps_[next].end - gaps_[next - 1].start > letterGapLimit_))
            return next;
        breaks += gaps_[next].Width() > 0;
    }
    return std::nullopt;
}

// The longest row of single letters from one space to another.
std::optional<CSpacingAnalyzer::CStretch> CSpacingAnalyzer::FindStretch(int firstGap, int lastGap) const
{
    std::optional<CStretch> longest;
    int letters = 0;
    int wideLetters = 0;
    int innerGaps = 0;
    int gap = firstGap;
    while (const std::optional<int> end = FindLetterEnd(gap, lastGap)) {
        ++letters;
        wideLetters += gaps_[*end].start - gaps_[gap].end > line_.xHeight / 2;
        innerGaps += *end - gap - 1;
        // A stretch ends only at a space, and later ends replace earlier ones, so the longest
        // remains. With 9 wide letters it is evident if they hold at most 2 inner gaps.
        if (gaps_[*end].kind == GapKind::Space && (wideLetters >= 3 || letters >= 4) && innerGaps <= letters / 2)
            longest = CStretch{ *end, (wideLetters >= 8 || letters >= 12) && innerGaps < wideLetters / 3 };
        gap = *end;
    }
    return longest;
}

CSpaceThresholds CSpacingAnalyzer::FindThresholds(int firstGap, int lastGap) const
{
    int count = 0;
    int sum = 0;
    int spaces = 0;
    for (int gap = firstGap + 1; gap < lastGap; ++gap) {
        if (IsWide(gap)) {
            ++count;
            sum += finder_.GetGapWidth(gap);
            spaces += finder_.GetGapWidth(gap) > thresholds_.upper;
        }
    }
    // Taking off the usual spacing leaves what the spaces have beyond it. At an x-height of 30,
    // wide gaps of 20, 20, 20 and 44 average 26 and enter the histogram as 0, 0, 0 and 18.
    const int spacing = std::max(Vsk::RoundDivideAwayFromZero(sum, std::max(count, 1)), 3 * line_.xHeight / 5);
    // There is always a value here, as this constructor leaves the simple search off and the
    // iterative one falls back on defaults.
    CSpaceThresholds own = CSpaceThresholdFinder(line_, finder_, firstGap, lastGap, {}, spacing).Find().value();
    own = { .upper = std::max(thresholds_.upper, own.upper), .lower = std::max(thresholds_.lower, own.lower) };
    // The few gaps that the line took for spaces may well be spaces.
    if (spaces >= 1 && 4 * spaces < count)
        own.lower = std::min(own.lower, thresholds_.upper);
    return own;
}

void CSpacingAnalyzer::ApplyLetterSpacing(int firstGap, CStretch stretch)
{
    // Must come before the loop, because IsWide reads the kinds that the loop changes.
    const CSpaceThresholds own = FindThresholds(firstGap, stretch.lastGap);
    for (int index = firstGap + 1; index < stretch.lastGap; ++index) {
        CGap& gap = gaps_[index];
        const int width = finder_.GetGapWidth(index);
        if (width >= own.upper) {
            gap.SetKind(GapKind::Space);
            continue;
        }
        // Former spaces below the threshold become letter gaps too. The spaces that bound the
        // stretch lie outside the loop and keep their kind.
        gap.SetKind(gap.kind == GapKind::Narrow ? GapKind::Narrow : GapKind::Letter);
        if (stretch.isEvident) {
            gap.allowsSureSpace = false;
            // The left neighbour already has its new kind here, the right one still its old.
            gap.allowsPossibleSpace = width >= own.lower || !IsWide(index - 1) || !IsWide(index + 1);
        }
        if (line_.textType.Has(TextType::Gothic))
            gap.gothicSpacing = stretch.isEvident ? GothicSpacing::Evident : GothicSpacing::Likely;
    }
}

} // namespace Kestrel
