/*
 * Measures where the letters of a line stand by counting strokes and ink row by row.
 * MeasureBaseLines takes a window of a few letters from CWindowWalker and, if its base line is far
 * from the expected one, asks for a second window to judge the first by; without a usable window
 * it may measure the whole image. EstimateBaseLine goes straight to the whole image. Both rest on
 * CRowProfiles, whose results are the row just below the ink, so a base line is an exclusive
 * bottom edge.
 */
#include "Lines/Measures/BaseLine.h"

#include "Lines/Cuts/ColumnProfiles.h"

#include <bit>
#include <climits>
#include <numeric>

namespace Kestrel {

namespace {

// An image row by row, without the peaks that serifs and rules make.
class CRowProfiles {
public:
    CRowProfiles(const CRLEImage& image, int xHeight) : xHeight_(xHeight)
    {
        for (const CRowProfile& row : CalculateRLERowProfiles(image.Runs(), image.Width(), image.Height())) {
            runs_.push_back(row.medianRunCount);
            ink_.push_back(row.blackLength);
        }
        // The scale is a power of two that grows with the print: an x-height of 40 gives 1, and
        // one of 100 gives bit_ceil(2 + 1) = 4.
        const int scale = static_cast<int>(std::bit_ceil(xHeight / 48u + 1));
        FlattenPeaks(runs_, scale);
        FlattenPeaks(ink_, scale);
    }

    // The maximum of an empty range is undefined, so the image must have at least one row.
    int MaxRuns() const { return std::ranges::max(runs_); }
    std::int64_t TotalInk() const { return std::reduce(ink_.begin(), ink_.end(), std::int64_t{ 0 }); }

    // Under the lowest rows that have two fifths, and three fifths, of the strokes of the busiest row.
    CBaseLines FindStrokeEnds() const { return { RowUnderShare(40), RowUnderShare(60) }; }

    // Boxed digits have no descenders: they end where their ink does.
    CBaseLines FindInkEnd() const
    {
        // Climbs from the bottom until 2% of the ink has been passed, so that specks below the
        // digits do not count. With 1000 pixels in 50 rows the allowance is 20; if the lowest rows
        // hold 5, 10 and 30, the third uses it up and the result is 48, just under that row.
        std::int64_t rest = TotalInk() * 2 / 100;
        int row = static_cast<int>(ink_.size());
        while (row > 1 && (rest -= ink_[row - 1]) > 0)
            --row;
        return { row, row };
    }

    CBaseLines Refine(CBaseLines rows, int expected) const
    {
        return { Refine(rows.first, expected), Refine(rows.second, expected) };
    }

private:
    int RowUnderShare(int percent) const
    {
        // At least one stroke is asked for, or blank rows would pass when the busiest row has few.
        // If that row has 20, a share of 40% asks for 8; when row 39 is the lowest with 8, the
        // result is 40.
        const int threshold = std::max(1, percent * MaxRuns() / 100);
        const auto row = std::find_if(runs_.rbegin(), runs_.rend(), [&](int runs) { return runs >= threshold; });
        return static_cast<int>(runs_.rend() - row);
    }

    // The base line that the host gave may lie outside the image.
    int InkAt(int row) const { return row >= 0 && row < std::ssize(ink_) ? ink_[row] : 0; }

    // Moves up to a row at which more ink ends than there is at the given one.
    int Refine(int row, int expected) const
    {
        int best = row;
        // The given row is rated as if it had no ink itself, which favours it; another must beat
        // this strictly, so a tie keeps the lower row.
        int bestDrop = InkAt(row - 2);
        // With both rows at 50 and an x-height of 30, the search runs from 49 up to 43, and
        // compares ink two rows apart.
        for (int y = row - 1; y >= std::max(std::min(row, expected) - 3 * xHeight_ / 10, 0) + 2; --y) {
            if (const int drop = InkAt(y - 2) - InkAt(y); drop > bestDrop) {
                best = y;
                bestDrop = drop;
            }
        }
        return best;
    }

    int xHeight_;
    std::vector<int> runs_;
    std::vector<int> ink_;
};

CBaseLines MeasureWholeImage(const CRLEImage& image, const CBaseLineGuess& guess, bool refine)
{
    const CRowProfiles profiles(image, guess.xHeight);
    if (profiles.MaxRuns() < 3)
        return { guess.baseLine, guess.baseLine };
    if (guess.textType.Has(TextType::Index))
        return profiles.FindInkEnd();
    CBaseLines rows = profiles.FindStrokeEnds();
    // The two shares agree with each other but not with the host, so the host's row becomes the
    // alternative. At an x-height of 30, rows 50 and 48 against a guess of 38 give 50 and 38.
    if (std::abs(rows.first - rows.second) < guess.xHeight / 5
        && std::abs(rows.first - guess.baseLine) > guess.xHeight / 3)
        rows.second = guess.baseLine;
    return refine ? profiles.Refine(rows, guess.baseLine) : rows;
}

struct CWindow {
    int middle = 0;
    CBaseLines rows;
};

// Hands out consecutive stretches of a line that hold about four letters' worth of ink.
class CWindowWalker {
public:
    CWindowWalker(const CRLEImage& image, const std::vector<CGap>& gaps, const CBaseLineGuess& guess, int rightLimit)
        : image_(image), gaps_(gaps), guess_(guess), rightLimit_(rightLimit)
    {
    }

    std::optional<CWindow> Next()
    {
        const int h = guess_.xHeight;
        // Signed, so that an empty list of gaps gives -1 and the walk ends at once.
        const int lastGap = static_cast<int>(gaps_.size()) - 1;
        // The first letter is left out: it may be an initial.
        while (gap_ < lastGap && InkAfter(gap_++) < h / 4) {}
        if (gap_ + 1 >= lastGap)
            return std::nullopt;
        const int left = gaps_[gap_].end;
        int inkLength = InkAfter(gap_++);
        // The ink length is the width between gaps, not a count of pixels. At an x-height of 20 a
        // window closes once it passes 80 columns of letters, and it is refused if it spans more
        // than 300.
        while (gap_ < lastGap && inkLength <= 4 * h && gaps_[gap_].start < rightLimit_
               && gaps_[gap_].start - left <= 12 * h)
            inkLength += InkAfter(gap_++);
        const int right = gaps_[gap_].start;
        const bool isValid = inkLength > 4 * h && right - left <= 15 * h && right < rightLimit_;
        return isValid ? Measure(left, right) : std::nullopt;
    }

private:
    int InkAfter(int gap) const { return gaps_[gap + 1].start - gaps_[gap].end; }

    std::optional<CWindow> Measure(int left, int right) const
    {
        CRLEImage window = image_.Crop({ left, 0, right, image_.Height() });
        // The profiles see the trimmed window, so the expected row loses `top` before the search
        // and the results regain it after.
        const int top = window.TrimMargins().top;
        const CRowProfiles profiles(window, guess_.xHeight);
        if (20 * profiles.TotalInk() < window.Rect().Area() || profiles.MaxRuns() < 6)
            return std::nullopt;
        const CBaseLines rows = guess_.textType.Has(TextType::Index)
                                    ? profiles.FindInkEnd()
                                    : profiles.Refine(profiles.FindStrokeEnds(), guess_.baseLine - top);
        return CWindow{ (left + right) / 2, { rows.first + top, rows.second + top } };
    }

    const CRLEImage& image_;
    const std::vector<CGap>& gaps_;
    CBaseLineGuess guess_;
    int rightLimit_;
    int gap_ = 0;
};

// Whether the next window shows that the first one's departure from the expected base line is no mere skew.
bool IsRefuted(const CWindow& first, const std::optional<CWindow>& next, int expected)
{
    // With nothing to confirm the first window, the host's base line stays as the alternative.
    if (!next)
        return true;
    // Steep means more than one row in 20 columns. If 50 is expected, the first window has 60 at
    // column 100 and the next 54 at column 200, then 120 > 100 and 8 <= 10: refuted.
    const bool isSteep = 20 * std::abs(next->rows.first - first.rows.first) > next->middle - first.middle;
    return isSteep && 2 * std::abs(next->rows.first - expected) <= std::abs(first.rows.first - expected);
}

} // namespace

CBaseLines MeasureBaseLines(const CRLEImage& image, const CGapFinder& gaps, const CBaseLineGuess& guess,
                            std::optional<int> rightLimit, bool mayUseWholeImage)
{
    CWindowWalker windows(image, gaps.Gaps(), guess, rightLimit.value_or(INT_MAX));
    CBaseLines rows{ guess.baseLine, guess.baseLine };
    if (const std::optional<CWindow> window = windows.Next()) {
        rows = window->rows;
        if (std::abs(rows.first - guess.baseLine) > 3 * guess.xHeight / 10
            && IsRefuted(*window, windows.Next(), guess.baseLine))
            rows.second = guess.baseLine;
    } else if (mayUseWholeImage && !rightLimit) {
        rows = MeasureWholeImage(image, guess, false);
    }
    // A host's row set above survives this, since it is more than three tenths of the x-height
    // away.
    if (std::abs(rows.first - rows.second) < guess.xHeight / 5)
        rows.second = rows.first;
    return rows;
}

int EstimateBaseLine(const CRLEImage& image, const CBaseLineGuess& guess)
{
    return MeasureWholeImage(image, guess, image.Width() >= 6 * guess.xHeight).first;
}

} // namespace Kestrel
