#include "Patterns/Features/CharacterFeatures.h"

#include "Images/Statistics/Median.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <span>

namespace Kestrel {
namespace {

// The order of the measures of one band, and of the bands in the feature vector.
enum Measure { Runs, Lead, Trail, Ink, Squares, LeadJumps, TrailJumps, MeasureCount };
enum Group { TopRows = 0, LeftColumns = 3, InnerColumns = 6, Diagonals = 8 };

constexpr int MaxCountedRuns = 6;
// An image with fewer scan lines is one band.
constexpr int MinLinesForBands = 5;
constexpr int MinBandLines = 4;

struct CScanLine {
    int lead = 0;  // white before the first run
    int trail = 0; // white after the last
    int runs = 0;
    int ink = 0;
    int squares = 0; // of the run lengths
};

// Lines [first, end) and what their summed margins are divided by.
struct CBand {
    int first = 0;
    int end = 0;
    int marginDivisor = 1;
};

struct CInkTotals {
    int64_t ink = 0;
    int64_t squares = 0;
};

uint8_t ToShare(int64_t part, int64_t whole)
{
    return static_cast<uint8_t>(
        std::min<int64_t>(part * MaxFeatureValue / std::max<int64_t>(whole, 1), MaxFeatureValue));
}

// The scan lines of one image after another, in one buffer.
class CScanLines {
public:
    enum class Edges { Cleared, Kept };

    void Scan(const CRLEImage& image, Edges edges);
    int Count() const { return static_cast<int>(lines_.size()); }
    // Writes the measures of a band but for its shares of ink, which depend on the other bands.
    CInkTotals Measure(const CBand& band, uint8_t* group) const;

private:
    std::vector<CScanLine> lines_;
    int width_ = 0;

    void Smooth(int CScanLine::*field);
    uint8_t SumJumps(const CBand& band, int CScanLine::*margin) const;
};

void CScanLines::Scan(const CRLEImage& image, Edges edges)
{
    width_ = image.Width();
    const int squareShift = 2 * std::bit_width(static_cast<unsigned>(width_ / 256));
    lines_.resize(image.Height());
    auto line = lines_.begin();
    for (const CRLERow& row : image.Rows()) {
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
    if (edges == Edges::Cleared)
        lines_.front().lead = lines_.front().trail = lines_.back().lead = lines_.back().trail = 0;
    if (Count() > 2)
        for (const auto field : { &CScanLine::lead, &CScanLine::trail, &CScanLine::runs })
            Smooth(field);
}

void CScanLines::Smooth(int CScanLine::*field)
{
    // Nothing is less than zero, so with it as the outer neighbour the end lines take the smaller of two.
    int previous = 0;
    for (int i = 0; i < Count(); ++i) {
        const int current = lines_[i].*field;
        lines_[i].*field = Median(previous, current, i + 1 < Count() ? lines_[i + 1].*field : 0);
        previous = current;
    }
}

uint8_t CScanLines::SumJumps(const CBand& band, int CScanLine::*margin) const
{
    int sum = 0;
    for (int i = std::max(band.first, 1); i < std::min(band.end, Count() - 1) - 1; ++i) {
        const int jump = std::abs(lines_[i + 1].*margin - lines_[i].*margin);
        sum += jump <= width_ / 8 ? jump : 0;
    }
    return ToShare(sum, width_);
}

CInkTotals CScanLines::Measure(const CBand& band, uint8_t* group) const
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
    group[Lead] = ToShare(std::max(lead - count, 0), band.marginDivisor);
    group[Trail] = ToShare(std::max(trail - count, 0), band.marginDivisor);
    group[LeadJumps] = SumJumps(band, &CScanLine::lead);
    group[TrailJumps] = SumJumps(band, &CScanLine::trail);
    return totals;
}

void WriteShares(uint8_t* group, const CInkTotals& band, const CInkTotals& whole)
{
    group[Ink] = ToShare(band.ink, whole.ink);
    group[Squares] = ToShare(band.squares, whole.squares);
}

CBand GetOnlyBand(int lineCount, int frame)
{
    return { 0, lineCount, (lineCount - 2) * frame };
}

// Two outer bands of about `outerSize` lines and the band between them. Returns the ink of all three.
CInkTotals MeasureThreeBands(const CScanLines& lines, int outerSize, int frame, uint8_t* groups)
{
    const int count = lines.Count();
    std::array<CBand, 3> bands;
    if (count < MinLinesForBands) {
        bands.fill(GetOnlyBand(count, frame));
    } else {
        const int outer = std::max(outerSize, MinBandLines);
        const int first = std::min(outerSize, count / 2 - MinBandLines / 2);
        const int end = std::max(count / 2 + MinBandLines / 2, count - outerSize);
        bands = { { { 0, outer, (outer - 1) * frame },
                    { first, end, (end - first) * frame },
                    { count - outer, count, (outer - 1) * frame } } };
    }
    std::array<CInkTotals, 3> inks;
    CInkTotals whole;
    for (size_t i = 0; i < bands.size(); ++i) {
        inks[i] = lines.Measure(bands[i], groups + i * MeasureCount);
        whole = { whole.ink + inks[i].ink, whole.squares + inks[i].squares };
    }
    for (size_t i = 0; i < bands.size(); ++i)
        WriteShares(groups + i * MeasureCount, inks[i], whole);
    return whole;
}

void MeasureInnerColumns(const CScanLines& columns, int frame, const CInkTotals& whole, uint8_t* groups)
{
    const int count = columns.Count();
    if (count < MinLinesForBands) {
        for (uint8_t* group : { groups, groups + MeasureCount }) {
            columns.Measure(GetOnlyBand(count, frame), group);
            group[Ink] = group[Squares] = MaxFeatureValue;
        }
        return;
    }
    const int eighth = count / 8;
    const int first = std::max(count / 2 - std::max(eighth, 2) - eighth, 0);
    const int end = first + std::max(count / 4, MinBandLines);
    const int divisor = (end - std::max(first, 1)) * frame;
    WriteShares(groups, columns.Measure({ first, end, divisor }, groups), whole);
    groups += MeasureCount;
    WriteShares(groups, columns.Measure({ count - end, count - first, divisor }, groups), whole);
}

void MeasureDiagonals(const CGraphemeImage& image, CScanLines& lines, const CInkTotals& whole, uint8_t* groups)
{
    const bool isWide = image.image.Width() > image.image.Height();
    lines.Scan(BuildDiagonalBandImage(isWide ? image.transposedImage : image.image).Transpose(),
               CScanLines::Edges::Kept);
    const int half = lines.Count() / 2;
    const int divisor = half * (isWide ? image.frameWidth : image.frameHeight);
    WriteShares(groups, lines.Measure({ 0, half, divisor }, groups), whole);
    groups += MeasureCount;
    WriteShares(groups, lines.Measure({ half + 1, lines.Count(), divisor }, groups), whole);
    // Transposing reverses the direction of the second diagonal.
    if (isWide)
        std::swap(groups[Lead], groups[Trail]);
}

void MeasureWholeCell(const CGraphemeImage& image, CCharacterFeatures& features)
{
    const int height = image.image.Height();
    const int fullHeight = 5 * image.lineHeight / 7;
    features[features.Aspect] = ToShare(image.image.Width(), 2 * std::max(fullHeight, height));
    features[features.Position] =
        ToShare(std::max(image.lineHeight - GetHeightBelowBaseRow(image), 0), 2 * image.lineHeight);
    features[features.Height] = height < fullHeight ? ToShare(height, fullHeight) : MaxFeatureValue;
}

} // namespace

CCharacterFeatures CalculateFeatures(const CGraphemeImage& image)
{
    CCharacterFeatures features{};
    const auto at = [&](Group group) { return &features[int{ group } * MeasureCount]; };
    thread_local CScanLines lines;

    lines.Scan(image.image, CScanLines::Edges::Cleared);
    const CInkTotals rows = MeasureThreeBands(lines, lines.Count() / 4, image.frameWidth, at(TopRows));

    lines.Scan(image.transposedImage, CScanLines::Edges::Cleared);
    const CInkTotals columns = MeasureThreeBands(lines, 3 * lines.Count() / 8, image.frameHeight, at(LeftColumns));
    MeasureInnerColumns(lines, image.frameHeight, columns, at(InnerColumns));

    MeasureDiagonals(image, lines, { (rows.ink + columns.ink) / 2, (rows.squares + columns.squares) / 2 },
                     at(Diagonals));
    MeasureWholeCell(image, features);
    return features;
}

const CCharacterFeatures& GetFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CCharacterFeatures>([&] { return CalculateFeatures(cell.GetGraphemeImage()); });
}

void CalculateCjkGlobalFeatures(CCharacterFeatures& features, const CGraphemeImage& image)
{
    features[features.Aspect] = ToShare(image.image.Width(), 2 * image.image.Height());
    features[features.Position] = MaxFeatureValue / 2;
    features[features.Height] = MaxFeatureValue;
}

int GetHeightBelowBaseRow(const CGraphemeImage& image)
{
    return image.image.Height() - image.baseLineOffset;
}

CRLEImage BuildDiagonalBandImage(const CRLEImage& image)
{
    const int width = image.Width();
    const int height = image.Height();
    const int reach = std::max(width / 6, 1);
    const int stripWidth = 2 * reach + 1;

    CRLEImage bands(2 * stripWidth + 1, height, 2 * image.GetDataLength());
    CRLERun* output = bands.MutableRuns();
    const auto copyStrip = [&](const CRLERow& row, int centre, int left) {
        const int shift = left + reach - centre;
        for (const CRLERun run : row) {
            const int start = std::max(run.start + shift, left);
            const int end = std::min(run.end + shift, left + stripWidth);
            if (start < end)
                *output++ = CRLERun(start, end);
        }
    };
    int y = 0;
    int column = 0; // where the main diagonal crosses the row
    for (const CRLERow& row : image.Rows()) {
        while ((column + 1) * height + width / 2 < (y + 1) * width)
            ++column;
        copyStrip(row, column, 0);
        copyStrip(row, width - 1 - column, stripWidth + 1);
        *output++ = RLETerminator;
        ++y;
    }
    return bands;
}

} // namespace Kestrel
