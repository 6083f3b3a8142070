// The thresholds of a cell from the shapes of its own tables.
#include "Lines/Binarization/CellThresholds.h"
#include "Platform/Vsk/Rational.h"

namespace Kestrel {

namespace {

// Peaks nearer than this are one peak, and the ends of a table are not searched so far.
constexpr int PeakRadius = 4;
constexpr Vsk::rational Foot(1, 15);
constexpr Vsk::rational Top(14, 15);

class CPeak {
public:
    CPeak(const CHistogram& table, int level) : table_(table), level_(level) {}

    // The middle of the highest entries.
    static CPeak MainOf(const CHistogram& table)
    {
        const int last = table.Maximum() - PeakRadius;
        return { table, (table.FindMaxInRange(PeakRadius, last) + table.FindLastMaxInRange(PeakRadius, last)) / 2 };
    }

    int Level() const { return level_; }
    int Height(Vsk::rational share) const { return (share * table_[level_]).Round(); }

    // How far, in the direction, the table stays at this share of the peak.
    int FlankLength(int direction, Vsk::rational share) const
    {
        const int height = Height(share);
        int length = 0;
        while (table_.Contains(level_ + direction * length) && At(direction * length) >= height)
            ++length;
        return length;
    }

    bool DropsSteeply() const { return At(0) - At(PeakRadius) >= Height({ 1, 2 }); }
    bool HasLongTail(Vsk::rational ratio) const
    {
        return (ratio * FlankLength(-1, Foot)).Round() < FlankLength(1, Foot);
    }
    bool HasWideTop() const { return FlankLength(-1, Top) + FlankLength(1, Top) > PeakRadius; }

    // A large one on the dark side is ink; a small one on the light side means that this peak is not the paper.
    bool HasSidePeak() const
    {
        constexpr Vsk::rational Large(1, 6);
        const std::optional<int> darker = FindSidePeak(1, Large);
        const std::optional<int> lighter = FindSidePeak(-1, Large);
        return (darker && table_[*darker] > Height(Large)) || (lighter && table_[*lighter] < Height(Large));
    }

    // Where the fall of a flank pauses, above this share of the peak.
    std::optional<int> FindShoulder(int direction, Vsk::rational share) const
    {
        const int room = direction > 0 ? table_.Maximum() - level_ : level_;
        const auto slope = [&](int distance) { return At(direction * (distance + 1)) - At(direction * distance); };
        int steepest = std::min(slope(0), slope(1));
        for (int distance = 1; room > 3 && distance < room - 1 && At(direction * distance) >= Height(share);
             ++distance) {
            const int here = slope(distance);
            if (here >= slope(distance - 1) && here > slope(distance + 1) && here > 5 * steepest / 6)
                return level_ + direction * distance;
            steepest = std::min(steepest, slope(distance + 1));
        }
        return {};
    }

    static std::optional<int> FindLocalMaximum(const CHistogram& table, int from, int direction)
    {
        for (int level = from; level > 0 && level < table.Maximum(); level += direction)
            if (table[level] > table[level - 1] && table[level] >= table[level + 1])
                return level;
        return {};
    }

private:
    int At(int offset) const { return table_.At(level_ + offset); }

    std::optional<int> FindSidePeak(int direction, Vsk::rational share) const
    {
        const std::optional<int> peak = FindLocalMaximum(table_, level_ + direction * PeakRadius, direction);
        return peak ? peak : FindShoulder(direction, share);
    }

    const CHistogram& table_;
    int level_;
};

// In a cell of nothing but paper, all tables have one narrow peak at the same level. Returns the level just beyond it.
std::optional<int> FindThresholdAbovePlainPaper(const CLevelStatistics& statistics)
{
    const CPeak flat = CPeak::MainOf(statistics.flatPairs);
    const CPeak counts = CPeak::MainOf(statistics.edgeCounts);
    const CPeak sums = CPeak::MainOf(statistics.edgeSums);
    const auto [lightest, darkest] = std::minmax({ flat.Level(), counts.Level(), sums.Level() });
    const auto isPlain = [](const CPeak& edges) {
        return !edges.HasLongTail(2) && !edges.HasWideTop() && !edges.HasSidePeak();
    };
    if (darkest - lightest >= PeakRadius || !sums.DropsSteeply() || !isPlain(sums) || !isPlain(counts)
        || flat.HasLongTail({ 3, 2 }) || flat.HasSidePeak())
        return {};
    return flat.Level() + flat.FlankLength(1, Foot);
}

// The darkest threshold at which the contrast has a peak or, when that is the paper's own peak, a shoulder.
int FindContrastOfInk(const CLevelStatistics& statistics, int mostEdges)
{
    constexpr Vsk::rational High(1, 3);
    const CHistogram& sums = statistics.edgeSums;
    const std::optional<int> peak = CPeak::FindLocalMaximum(sums, DarkestLevel, -1);
    if (!peak)
        return DarkestLevel;
    if (*peak > mostEdges + 2 || CPeak(statistics.edgeCounts, mostEdges).FindShoulder(-1, High))
        return *peak;
    return std::max(*peak, CPeak(sums, sums.FindLastMaxInRange(0, LevelCount)).FindShoulder(1, High).value_or(0));
}

int FindFirstCalmLevel(const CHistogram& fragmentation, int from)
{
    for (int level = std::max(from, 1); level < DarkestLevel; ++level)
        if (fragmentation[level] < fragmentation[level - 1] && fragmentation[level] <= fragmentation[level + 1])
            return level;
    return DarkestLevel;
}

} // namespace

CCellThresholds ChooseSimpleThresholds(const CLevelStatistics& statistics)
{
    if (statistics.pixels.Total() == 0)
        return {};
    if (const std::optional<int> threshold = FindThresholdAbovePlainPaper(statistics))
        return { *threshold, *threshold, *threshold };

    const int paper = statistics.edgeCounts.FindMaxInRange(0, LevelCount);
    const int ink = FindContrastOfInk(statistics, paper);
    const int firstCalm = FindFirstCalmLevel(statistics.fragmentation, paper);
    if (firstCalm >= ink)
        return { .normal = (paper + ink) / 2, .light = std::max(paper, ink), .dark = std::min(paper, ink) };
    const int calmest = statistics.fragmentation.FindMinInRange(paper, ink);
    return { .normal = calmest == ink ? firstCalm : calmest, .light = ink, .dark = paper };
}

} // namespace Kestrel
