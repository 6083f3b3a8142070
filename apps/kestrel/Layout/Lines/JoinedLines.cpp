#include "Layout/Lines/JoinedLines.h"

#include "Layout/Median.h"

#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <optional>

namespace Kestrel {

namespace {

constexpr double XHeightPerAlef = 2.0 / 3;
// Alef and lam are so common that this share of the blobs is no taller than they, and few are taller.
constexpr double AlefRank = 0.8;
// In letter sizes.
constexpr double StrokeWidth = 0.12;
constexpr double MaxBend = 0.3;
constexpr double MinJoinedWidth = 1.3;
// What is taller is a piece of a picture. No text beside it holds its marks.
constexpr double MaxAlef = 6;
// In alef heights: how far from the base line the dots and the hamza of its letters lie.
constexpr double MarksAbove = 1.45;
constexpr double MarksBelow = 0.75;
constexpr int MinBlobsToMeasure = 8;

// The black pixels in each row of the levelled page.
class CRowProfile {
public:
    explicit CRowProfile(int letterSize) : stroke_(std::max(2, Round(StrokeWidth * letterSize))) {}

    void Add(const CBlob& blob, int sign = 1)
    {
        for (int row = 0; row < blob.Height(); ++row) {
            const int ink = CountInkInRow(blob.pixels, row);
            for (int step = 0; step < stroke_; ++step) {
                falls_[blob.box.top + row + 1 + step] += sign * ink;
                falls_[blob.box.top + row - step] -= sign * ink;
            }
        }
    }

    // The row at which the ink falls off most.
    int FindFoot(int from = std::numeric_limits<int>::min(), int to = std::numeric_limits<int>::max()) const
    {
        const auto end = falls_.upper_bound(to);
        const auto foot = std::ranges::max_element(falls_.lower_bound(from), end, {}, &CFalls::value_type::second);
        return foot != end ? foot->first : std::midpoint(from, to);
    }

    bool Crosses(const CBlob& blob, int foot) const { return blob.box.top < foot && blob.box.bottom >= foot - stroke_; }

private:
    using CFalls = std::map<int, int>;

    int stroke_;
    // By how much the rows just above outweigh those from here on.
    CFalls falls_;
};

struct CJoinedRow {
    CBlobList blobs; // from left to right
    int foot = 0;
    int alefHeight = 0;
};

int MeasureAlef(const CJoinedRow& row)
{
    const int rank = Round(AlefRank * double(row.blobs.size() - 1));
    return NthSmallest(row.blobs, rank, [&](const CBlob* blob) { return row.foot - blob->box.top; });
}

// Where most of the blobs begin or end, if they do so in the same row.
template <class Edge>
std::optional<int> FindCommonEdge(const CBlobList& blobs, Edge edge, int letterSize)
{
    constexpr double MinShare = 0.6;
    const int common = Median(blobs, edge);
    const auto count = std::ranges::count_if(
        blobs, [&](const CBlob* blob) { return std::abs(edge(blob) - common) <= StrokeWidth * letterSize; });
    return count >= MinShare * double(blobs.size()) ? std::optional(common) : std::nullopt;
}

int TopOf(const CBlob* blob)
{
    return blob->box.top;
}

int BottomOf(const CBlob* blob)
{
    return blob->box.bottom;
}

// The roofs of Hebrew letters, and of capitals such as T and F, may be heavier than their feet and would pass for the
// base line. But little rises above them, and nearly all letters end on the line, where parts of Arabic words end
// anywhere.
std::optional<int> FindFootUnderRoofs(const CBlobList& blobs, int roof, int letterSize)
{
    constexpr size_t MinLetters = 4;
    const std::optional<int> foot = FindCommonEdge(blobs, BottomOf, letterSize);
    const bool isUnderRoofs = blobs.size() >= MinLetters && foot
                              && 2 * (*foot - roof) > std::max(letterSize, 3 * (roof - Median(blobs, TopOf)));
    return isUnderRoofs ? foot : std::nullopt;
}

// The heaviest stroke first. It takes the blobs that it runs through, and the marks around them.
std::vector<CJoinedRow> FindJoinedRows(CBlobList blobs, int letterSize)
{
    std::ranges::stable_sort(blobs, {}, [](const CBlob* blob) { return blob->box.left; });
    CRowProfile profile(letterSize);
    for (const CBlob* blob : blobs)
        profile.Add(*blob);

    std::vector<CJoinedRow> rows;
    while (!blobs.empty()) {
        CJoinedRow row{ .foot = profile.FindFoot() };
        const auto isOnRow = [&](const CBlob* blob) { return profile.Crosses(*blob, row.foot); };
        std::ranges::copy_if(blobs, std::back_inserter(row.blobs), isOnRow);
        if (row.blobs.empty())
            break;
        row.foot = FindFootUnderRoofs(row.blobs, row.foot, letterSize).value_or(row.foot);
        row.alefHeight = MeasureAlef(row);
        const bool hasMarks = row.alefHeight < MaxAlef * letterSize;
        std::erase_if(blobs, [&](const CBlob* blob) {
            const double elevation =
                (row.foot - std::midpoint(blob->box.top, blob->box.bottom)) / double(row.alefHeight);
            const bool isTaken = isOnRow(blob) || (hasMarks && elevation < MarksAbove && elevation > -MarksBelow);
            if (isTaken)
                profile.Add(*blob, -1);
            return isTaken;
        });
        rows.push_back(std::move(row));
    }
    return rows;
}

// A stand-in for the blob that fills the rows of a small letter.
CBlob ToBody(CBlob blob, int foot, int height)
{
    const int toScan = blob.scanBox.top - blob.box.top;
    blob.box = CRect(blob.box.left, foot - height, blob.box.right, foot);
    blob.scanBox = CRect(blob.scanBox.left, foot + toScan - height, blob.scanBox.right, foot + toScan);
    return blob;
}

// That of single letters of one height. In Arabic, every third part of a word or so is joined.
std::optional<int> MeasureEvenLetters(const CJoinedRow& row, int letterSize)
{
    constexpr double MaxJoined = 0.05;
    const std::optional<int> top = FindCommonEdge(row.blobs, TopOf, letterSize);
    if (!top || *top >= row.foot)
        return std::nullopt;
    const int height = row.foot - *top;
    const auto joined =
        std::ranges::count_if(row.blobs, [&](const CBlob* blob) { return blob->Width() >= MinJoinedWidth * height; });
    return joined <= MaxJoined * double(row.blobs.size()) ? std::optional(height) : std::nullopt;
}

// A blob of several letters has a foot of its own, which lets the line bend.
CScanLine MeasureRow(const CJoinedRow& row, double pageSlope, int letterSize, bool hasEvenLetters)
{
    const int reach = int(MaxBend * letterSize);
    const std::optional<int> evenHeight = hasEvenLetters ? MeasureEvenLetters(row, letterSize) : std::nullopt;
    const int xHeight = evenHeight.value_or(std::max(1, Round(XHeightPerAlef * row.alefHeight)));
    std::vector<CBlob> bodies;
    for (const CBlob* blob : row.blobs) {
        int foot = row.foot;
        if (blob->Width() >= MinJoinedWidth * letterSize) {
            CRowProfile own(letterSize);
            own.Add(*blob);
            foot = own.FindFoot(row.foot - reach, row.foot + reach);
        }
        bodies.push_back(ToBody(*blob, foot, xHeight));
    }
    CChain chain{ .bodyTop = row.foot - xHeight, .bodyBottom = row.foot };
    for (const CBlob& body : bodies)
        chain.letters.push_back(&body);
    CScanLine line = MeasureLine(chain, pageSlope, Lettering::Joined);
    line.xHeight = xHeight;
    return line;
}

} // namespace

std::vector<CBlob> CutToBodies(std::span<const CBlob> blobs, int letterSize)
{
    constexpr int StripWidth = 5;
    constexpr int MaxHeight = 4; // of a letter in a heading
    const auto getStrip = [&](const CBlob& blob) { return int(blob.ScanMiddle()) / (StripWidth * letterSize); };
    std::vector<CBlob> bodies(blobs.begin(), blobs.end());
    std::map<int, CBlobList> strips;
    for (const CBlob& blob : blobs) {
        if (4 * blob.Height() < 3 * letterSize)
            bodies[&blob - blobs.data()].box.top = blob.box.bottom - 1;
        if (2 * blob.Height() < letterSize || blob.Height() >= MaxHeight * letterSize)
            continue;
        // The strips overlap, or the last letters of the lines could lie in one of their own.
        for (const int step : { -1, 0, 1 })
            strips[getStrip(blob) + step].push_back(&blob);
    }
    for (const auto& [place, strip] : strips) {
        std::vector<CJoinedRow> lines;
        for (CJoinedRow& row : FindJoinedRows(strip, letterSize)) {
            // The marks and the tops of broken letters line up too.
            const auto holdsRow = [&](const CJoinedRow& line) {
                return 2 * std::abs(line.foot - row.foot) < 3 * std::max(letterSize, line.alefHeight);
            };
            if (std::ranges::none_of(lines, holdsRow))
                lines.push_back(std::move(row));
        }
        for (const CJoinedRow& line : lines) {
            const int height = std::max(letterSize, int(XHeightPerAlef * line.alefHeight));
            for (const CBlob* blob : line.blobs) {
                if (getStrip(*blob) != place)
                    continue;
                CBlob& body = bodies[blob - blobs.data()];
                body.box = CRect(blob->box.left, line.foot - height, blob->box.right, line.foot);
                body.ink = blob->ink * height / blob->Height();
            }
        }
    }
    return bodies;
}

std::vector<CScanLine> FindJoinedLines(std::span<const CBlobList> parts, double pageSlope, int letterSize,
                                       bool hasEvenLetters)
{
    std::vector<CJoinedRow> rows;
    std::vector<int> alefHeights;
    for (const CBlobList& letters : parts) {
        std::vector<CJoinedRow> own = FindJoinedRows(letters, letterSize);
        // The first rows are the longest.
        for (const CJoinedRow& row : std::span(own).first((own.size() + 1) / 2))
            alefHeights.push_back(row.alefHeight);
        std::ranges::sort(own, {}, &CJoinedRow::foot);
        std::ranges::move(own, std::back_inserter(rows));
    }
    if (rows.empty())
        return {};
    const int usual = Median(alefHeights);
    std::erase_if(rows, [&](const CJoinedRow& row) { return 5 * row.alefHeight < 2 * usual; });

    std::vector<CScanLine> lines;
    for (CJoinedRow& row : rows) {
        // It may well have no tall letter.
        if (row.alefHeight < usual && std::ssize(row.blobs) < MinBlobsToMeasure)
            row.alefHeight = usual;
        lines.push_back(MeasureRow(row, pageSlope, letterSize, hasEvenLetters));
    }
    return lines;
}

} // namespace Kestrel
