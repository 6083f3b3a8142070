/*
 * Finds rows of dots, dashes, underscores and rules in the column profiles of a line. Run first
 * collects stretches of columns whose ink is low enough, then splits them where the upper outline,
 * the lower outline or the amount of ink departs from its usual level. What remains are candidates
 * in order from left to right, which GroupDots joins into dot leaders and GroupDashes into the
 * other kinds. Dots must go first, because GroupDashes drops the candidates that it cannot use.
 * Most limits are fractions of the x-height, `h_`.
 */
#include "Lines/Measures/LeaderFinder.h"

#include "Images/Statistics/Histogram.h"

#include <numeric>

namespace Kestrel {

namespace {

using CRecords = std::vector<CLeaderRecord>;

// Calls `visit(start, end, class)` for every longest stretch of the columns [left, right) that is of one class.
template <class Classify, class Visit>
void ForEachStretch(int left, int right, Classify classify, Visit visit)
{
    for (int start = left, end = left; start < right; start = end) {
        const auto kind = classify(start);
        // `end` moves before it is tested, so a stretch has at least one column and `right` itself
        // is never classified.
        while (++end < right && classify(end) == kind) {}
        visit(start, end, kind);
    }
}

// The length of the run that starts the records, in which each is linked to the one before.
template <class Link>
std::size_t CountLinked(std::span<const CLeaderRecord> records, Link areLinked)
{
    // The first record counts without a test, so the span must not be empty, and callers that step
    // by the result always advance.
    std::size_t count = 1;
    while (count < records.size() && areLinked(records[count - 1], records[count]))
        ++count;
    return count;
}

int SumGaps(std::span<const CLeaderRecord> run)
{
    int white = run.back().rect.right - run.front().rect.left;
    for (const CLeaderRecord& record : run)
        white -= record.rect.Width();
    return white;
}

bool ShareRows(const CRect& a, const CRect& b)
{
    // Half of the lower height is enough: heights of 4 and 10 need two common rows.
    return std::min(a.bottom, b.bottom) - std::max(a.top, b.top) >= std::min(a.Height(), b.Height()) / 2;
}

class CLeaderFinder {
public:
    CLeaderFinder(const CColumnProfiles& profiles, int baseLine, int xHeight)
        : columns_(profiles), baseLine_(baseLine), h_(xHeight), histogram_(0, profiles.height)
    {
    }

    CRecords Run()
    {
        CRecords records = FindFlatStretches();
        // `exchange` moves the records into a temporary that lives as long as the loop and leaves
        // the vector empty, so the split can append to it while the old ones are read.
        for (const std::vector<int>* outline : { &columns_.upper, &columns_.lower })
            for (const CLeaderRecord& record : std::exchange(records, {}))
                SplitByOutline(record.rect.left, record.rect.right, *outline, records);
        for (const CLeaderRecord& record : std::exchange(records, {}))
            if (record.rect.Width() < 3 * h_ / 2)
                records.push_back(record);
            else
                SplitByInk(record.rect.left, record.rect.right, records);
        return GroupDashes(GroupDots(records));
    }

private:
    bool TouchesInk(int left, int right) const
    {
        // `right` is exclusive and may equal the width, so the ink profile needs an entry beyond
        // the last column.
        return (left > 0 && columns_.ink[left - 1] > 0) || columns_.ink[right] > 0;
    }
    bool IsPartOfLetter(int left, int right) const { return right - left < h_ / 2 && TouchesInk(left, right); }
    std::span<const int> Ink(int left, int right) const { return std::span(columns_.ink).subspan(left, right - left); }
    bool IsWhite(int left, int right) const
    {
        return std::ranges::all_of(
            Ink(left, right), [](int ink) { return ink == 0; });
    }
    bool HasWhiteColumn(int left, int right) const { return std::ranges::count(Ink(left, right), 0) > 0; }

    CLeaderRecord MakeRecord(int left, int right, LeaderKind kind = LeaderKind::Candidate, std::size_t count = 1) const
    {
        // `upper` counts from the bottom of the image and `lower` from its top, so in both a
        // larger value reaches further out. In an image of 60 rows, an upper value of 25 makes the
        // top 35.
        const int top = columns_.height - *std::max_element(&columns_.upper[left], &columns_.upper[right]);
        const int bottom = *std::max_element(&columns_.lower[left], &columns_.lower[right]);
        return { { left, top, right, bottom }, kind, static_cast<int>(count) };
    }

    int FindMode(const std::vector<int>& profile, int left, int right)
    {
        // The histogram is shared by all calls and has to be cleared. Recursive callers keep the
        // mode itself, so they may overwrite the counters.
        std::ranges::fill(histogram_.Counters(), 0);
        for (int x = left; x < right; ++x)
            ++histogram_[profile[x]];
        return histogram_.FindLastMaxInRange(0, columns_.height);
    }

    bool IsFlat(int x) const
    {
        const int ink = columns_.ink[x];
        if (ink == 0 || columns_.InkSpan(x) > std::max(2, 9 * h_ / 10))
            return false;
        // Ink of 4 spread over 8 rows is hollow, and ink of 10 over 13 is not, as 3 < 5. A hollow
        // column still passes beside a blank one, where a stretch begins or ends.
        const bool isHollow = columns_.InkSpan(x) - ink >= std::max(2, ink / 2);
        return !isHollow || x == 0 || columns_.ink[x - 1] == 0 || columns_.ink[x + 1] == 0;
    }

    CRecords FindFlatStretches() const
    {
        CRecords records;
        const auto isFlat = [&](int x) { return IsFlat(x); };
        ForEachStretch(0, columns_.width, isFlat, [&](int start, int end, bool flat) {
            if (flat && !IsPartOfLetter(start, end))
                records.push_back(MakeRecord(start, end));
        });
        return records;
    }

    // Keeps the stretches at the usual level of the outline as they are, and splits the others further.
    void SplitByOutline(int left, int right, const std::vector<int>& outline, CRecords& records)
    {
        const int usual = FindMode(outline, left, right);
        // Ink that sticks out is tolerated less than a dent, except in very narrow stretches. At
        // an x-height of 30, a usual level of 20 keeps 12 to 23 in a stretch of 10 columns or
        // more, and 12 to 28 in a narrower one.
        const int low = usual - std::max(1, (h_ + 2) / 4);
        const int high = usual + std::max(1, right - left < h_ / 3 ? (h_ + 2) / 4 : (h_ + 5) / 10);
        const auto deviation = [&](int x) { return (outline[x] > high) - (outline[x] < low); };
        // The columns at the usual level are never passed down, so each recursive call gets a
        // shorter stretch and the splitting ends.
        ForEachStretch(left, right, deviation, [&](int start, int end, int side) {
            if (!IsPartOfLetter(start, end))
                side == 0 ? records.push_back(MakeRecord(start, end)) : SplitByOutline(start, end, outline, records);
        });
    }

    void SplitByInk(int left, int right, CRecords& records)
    {
        // Twice the usual ink is thick, but never less than 4. The usual columns stay below that,
        // so here too the recursion shrinks.
        const int thick = 2 * std::max(2, FindMode(columns_.ink, left, right));
        const auto isThick = [&](int x) { return columns_.ink[x] >= thick; };
        ForEachStretch(left, right, isThick, [&](int start, int end, bool splitFurther) {
            if (!IsPartOfLetter(start, end))
                splitFurther ? SplitByInk(start, end, records) : records.push_back(MakeRecord(start, end));
        });
    }

    bool IsDot(const CRect& rect) const
    {
        return rect.Width() < 2 * h_ / 3 && rect.Width() <= 3 * rect.Height() && !TouchesInk(rect.left, rect.right);
    }

    bool AreAlikeDots(const CRect& a, const CRect& b) const
    {
        const auto areAlike = [&](int first, int second) {
            // At an x-height of 30, sizes of 4 and 9 are alike, as they differ by 5 and 30 / 6
            // allows it; sizes of 6 and 12 pass because half of the larger is 6.
            return std::abs(first - second) <= std::max(h_ / 6, (std::max(first, second) + 1) / 2);
        };
        // Letters have left the records but not the profiles, so the columns between two dots must
        // be checked for ink, or a leader could run across a word.
        return IsDot(a) && IsDot(b) && b.left - a.right <= 9 * h_ / 2 && IsWhite(a.right, b.left)
               && areAlike(a.Width(), b.Width()) && areAlike(a.Height(), b.Height()) && ShareRows(a, b);
    }

    CRecords GroupDots(std::span<const CLeaderRecord> records) const
    {
        constexpr std::size_t MinDots = 5;
        CRecords result;
        while (!records.empty()) {
            const auto run = records.first(
                CountLinked(records, [&](const auto& a, const auto& b) { return AreAlikeDots(a.rect, b.rect); }));
            auto dots = run;
            int white = SumGaps(run);
            // What stands closer together before a leader does not count against it.
            while (dots.size() >= MinDots && 5 * white < dots.back().rect.right - dots.front().rect.left) {
                white -= dots[1].rect.left - dots[0].rect.right;
                dots = dots.subspan(1);
            }
            const bool isLeader = dots.size() >= MinDots;
            // Dots left out of the leader, or a whole run that is too short, stay candidates,
            // since GroupDashes may still use them.
            result.insert(result.end(), run.begin(), isLeader ? run.end() - dots.size() : run.end());
            if (isLeader)
                result.push_back(
                    MakeRecord(dots.front().rect.left, dots.back().rect.right, LeaderKind::Dots, dots.size()));
            records = records.subspan(run.size());
        }
        return result;
    }

    bool IsDash(const CLeaderRecord& record) const
    {
        for (int x = record.rect.left; x < record.rect.right; ++x)
            if (columns_.InkSpan(x) > std::max(2, (h_ + 2) / 3))
                return false;
        return record.kind == LeaderKind::Candidate;
    }

    bool AreAdjacentDashes(const CRect& a, const CRect& b) const
    {
        const int gap = b.left - a.right;
        const bool areLong = a.Width() > 2 * a.Height() && b.Width() > 2 * b.Height();
        // At an x-height of 30, gaps below 22 columns link any two dashes, and gaps up to 35 only
        // those more than twice as wide as they are high.
        return gap < 6 * h_ / 5 && (gap < 3 * h_ / 4 || areLong) && IsWhite(a.right, b.left) && ShareRows(a, b);
    }

    bool IsDashLeader(std::span<const CLeaderRecord> run) const
    {
        const CRect rect = MakeRecord(run.front().rect.left, run.back().rect.right).rect;
        // A broken row needs more width than a solid one: at an x-height of 30, 75 columns if its
        // gaps add up to more than 10, otherwise 52.
        if (rect.Width() < (SumGaps(run) > h_ / 3 ? 5 * h_ / 2 : 7 * h_ / 4))
            return false;
        // Below the base line it may be an underline that shows between letters.
        const int left = rect.left - 2 * h_;
        const int right = rect.right + 2 * h_;
        // The edge of the image counts as white, which also keeps both searches inside the
        // profile.
        return rect.bottom <= baseLine_ || rect.Width() > 5 * h_
               || ((left <= 0 || HasWhiteColumn(left, rect.left))
                   && (right >= columns_.width || HasWhiteColumn(rect.right, right)));
    }

    LeaderKind GetDashKind(const CRect& dash) const
    {
        const auto mean = [&](const std::vector<int>& outline) {
            // The mean keeps one rough column from moving the edge, as a maximum would.
            return Vsk::RoundDivide(std::reduce(&outline[dash.left], &outline[dash.right]), dash.Width());
        };
        const int top = columns_.height - mean(columns_.upper);
        const int bottom = mean(columns_.lower);
        if (bottom < baseLine_ - 9 * h_ / 10)
            return LeaderKind::HighRule;
        // With the base line at 50 and an x-height of 30, a dash from 38 to 41 gives Dashes, as 38
        // <= 43 and 41 < 48; one from 44 to 46 gives Underscores.
        return top <= baseLine_ - h_ / 4 && bottom < baseLine_ - h_ / 15 ? LeaderKind::Dashes : LeaderKind::Underscores;
    }

    CRecords GroupDashes(std::span<const CLeaderRecord> records) const
    {
        const auto areLinked = [&](const CLeaderRecord& a, const CLeaderRecord& b) {
            // Only `b` is tested, because `a` is the first record, tested before the run is
            // counted, or was `b` one step earlier.
            return IsDash(b) && AreAdjacentDashes(a.rect, b.rect);
        };
        CRecords result;
        while (!records.empty()) {
            const CLeaderRecord& first = records.front();
            // A run that is no leader gives up just its first dash, and the next record may start
            // a run of its own.
            std::size_t count = 1;
            if (first.kind == LeaderKind::Dots) {
                result.push_back(first);
            } else if (IsDash(first)) {
                const auto run = records.first(CountLinked(records, areLinked));
                if (IsDashLeader(run)) {
                    count = run.size();
                    result.push_back(
                        MakeRecord(first.rect.left, run.back().rect.right, GetDashKind(first.rect), count));
                }
            }
            records = records.subspan(count);
        }
        return result;
    }

    const CColumnProfiles& columns_;
    int baseLine_;
    int h_;
    CHistogram histogram_;
};

} // namespace

std::vector<CLeaderRecord> FindLeaders(const CColumnProfiles& profiles, int baseLine, int xHeight)
{
    return CLeaderFinder(profiles, baseLine, xHeight).Run();
}

} // namespace Kestrel
