#include "Layout/Lines/Spacing.h"

#include "Layout/Lines/Glyphs.h"
#include "Layout/Median.h"

#include <array>
#include <cmath>

namespace Kestrel {

namespace {

// In x-heights.
constexpr double WidestLetterGap = 0.15;
constexpr double NarrowestSpace = 0.7;
constexpr double ProportionalSpace = 0.36;
constexpr double LowestFigure = 1.2;
constexpr double BracketHeight = 1.7;
constexpr double MinPitch = 0.55;
constexpr double MaxPitch = 1.9;

// Evidence is the natural logarithm of how much likelier a fixed pitch is than a proportional face.
constexpr double MinRunEvidence = 3;
constexpr double SureRunEvidence = 8;
constexpr double SureWordEvidence = 4; // of a run that is whole words
constexpr double MinPageEvidence = 15;
constexpr double ChanceEvidencePerGlyph = 0.015;
constexpr double CostOfBrokenLetter = 0.7; // in a square cell
constexpr double CostOfTouchingLetters = 1.5;
constexpr size_t MaxChanceSteps = 2;
constexpr double NarrowestHalfCell = 1.2; // pitches
constexpr double WidestHalfCell = 1.65;

// The glyphs of a line, and the white that is to stand after each.
struct CSetting {
    CScanLine* line = nullptr;
    std::vector<CInkGlyph> glyphs;
    std::vector<std::optional<int>> gaps;

    int GapAfter(size_t index) const { return glyphs[index + 1].box.left - glyphs[index].box.right; }
    bool IsLetter(size_t index) const { return glyphs[index].box.Height() > 0.8 * line->xHeight; }
    // Neither a letter nor a dash.
    bool IsPoint(size_t index) const { return !IsLetter(index) && glyphs[index].box.Width() < 0.7 * line->xHeight; }
    int LetterGap() const { return Round(WidestLetterGap * line->xHeight); }
};

// The glyphs that fill a cell, or several cells if they touch.
struct CCellInk {
    size_t first = 0; // glyph
    size_t last = 0;
    int left = 0;
    int right = 0;

    // From either end to the middle of the cell there.
    double Inset(double pitch) const { return (right - left - std::floor((right - left) / pitch - 0.1) * pitch) / 2; }
};

std::vector<CCellInk> FillCells(const CSetting& setting, double pitch)
{
    std::vector<CCellInk> cells;
    cells.reserve(setting.glyphs.size());
    for (size_t index = 0; index < setting.glyphs.size(); ++index) {
        const CRect& box = setting.glyphs[index].box;
        if (cells.empty() || box.right - cells.back().left > 0.9 * pitch)
            cells.push_back({ .first = index, .left = box.left });
        cells.back().last = index;
        cells.back().right = std::max(cells.back().right, box.right);
    }
    return cells;
}

// In pitches, between the middles of two neighbours.
double StepBetween(const CCellInk& left, const CCellInk& right, double pitch)
{
    const auto inset = [&](const CCellInk& ink) {
        return ink.right - ink.left > pitch ? ink.Inset(pitch) : (ink.right - ink.left) / 2.0;
    };
    return (right.left - left.right + inset(left) + inset(right)) / pitch;
}

double Bell(double deviation, double spread)
{
    const double z = deviation / spread;
    return std::abs(z) < 5 ? 0.4 / spread * std::exp(-z * z / 2) : 0;
}

// The logarithm of a density, looked up in fine steps: a page asks for it some hundred thousand times.
class CLogDensity {
public:
    template <class Density>
    CLogDensity(double first, double last, Density density) : first_(first), stepsInOne_((Size - 1) / (last - first))
    {
        for (int index = 0; index < Size; ++index)
            values_[index] = std::log(density(first + index / stepsInOne_));
    }

    double operator()(double x) const
    {
        return values_[std::clamp(int((x - first_) * stepsInOne_ + 0.5), 0, Size - 1)];
    }

private:
    static constexpr int Size = 512;
    double first_;
    double stepsInOne_;
    std::array<double, Size> values_;
};

// A fixed pitch explains the step between two letters; a proportional face explains the white between them.
double RateStep(double step, double gap, double logXHeightsInPitch)
{
    constexpr double FarApart = 2.6; // pitches
    static const CLogDensity fixed(
        0, FarApart,
        [](double pitches) {
            const double miss = pitches - std::max(1.0, std::round(pitches));
            return (pitches < 1.5 ? 0.8 : 0.15) * (0.75 * Bell(miss, 0.05) + 0.25 * Bell(miss, 0.13)) + 0.01;
        });
    static const CLogDensity proportional(-0.5, 2, [](double white) {
        return 0.6 * Bell(white - 0.13, 0.09) + 0.2 * Bell(white - 0.22, 0.14) + 0.15 * Bell(white - 0.6, 0.25) + 0.05;
    });
    return step > FarApart ? 0 : fixed(step) - proportional(gap) - logXHeightsInPitch;
}

// Calls `visit(cells, evidence)` for each stretch of a line that is likely to have the pitch and is not yet settled.
template <class Visit>
void ForEachRun(const CSetting& setting, double pitch, Visit visit)
{
    const double xHeight = setting.line->xHeight;
    if (pitch < MinPitch * xHeight || pitch > MaxPitch * xHeight)
        return;
    const std::vector<CCellInk> cells = FillCells(setting, pitch);
    const double logPitch = std::log(pitch / xHeight);
    size_t first = 0, last = 0;
    double sum = 0, best = 0;
    for (size_t index = 1; index <= cells.size(); ++index) {
        const bool goesOn = index < cells.size() && !setting.gaps[cells[index - 1].last];
        if (goesOn) {
            const CCellInk &left = cells[index - 1], &right = cells[index];
            sum += RateStep(StepBetween(left, right, pitch), (right.left - left.right) / xHeight, logPitch);
            sum -= right.last - left.last > 1 ? CostOfBrokenLetter * std::pow(pitch / xHeight, 2) : 0;
            sum -= right.right - right.left > 1.05 * pitch ? CostOfTouchingLetters : 0;
        }
        if (goesOn && sum >= best) {
            best = sum;
            last = index;
        } else if (!goesOn || sum < 0 || sum < best - 2 * MinRunEvidence) {
            if (best > MinRunEvidence)
                visit(std::span(cells).subspan(first, last + 1 - first), best);
            first = index;
            sum = best = 0;
        }
    }
}

std::optional<double> FindLetterPitch(std::span<const CSetting> settings)
{
    constexpr double PitchStep = 1.025;
    const auto xHeightOf = [](const CSetting& setting) { return setting.line->xHeight; };
    const double usual = Median(settings, xHeightOf);
    std::optional<double> best;
    double bestEvidence = MinPageEvidence;
    for (const CSetting& setting : settings)
        bestEvidence += ChanceEvidencePerGlyph * double(setting.glyphs.size());
    for (double pitch = MinPitch * usual; pitch < MaxPitch * usual; pitch *= PitchStep) {
        double evidence = 0;
        for (const CSetting& setting : settings)
            ForEachRun(setting, pitch, [&](auto, double ofRun) { evidence += ofRun - MinRunEvidence; });
        if (evidence > bestEvidence) {
            best = pitch;
            bestEvidence = evidence;
        }
    }
    return best;
}

// Where letters and signs stand a space apart, as in "a = b * c", they keep a pitch too, but leave much of it white.
bool AreCellsFull(std::span<const CSetting> settings, double pitch)
{
    constexpr double LeastWidth = 0.66; // pitches
    std::vector<int> widths;
    for (const CSetting& setting : settings)
        ForEachRun(setting, pitch, [&](std::span<const CCellInk> cells, double) {
            for (const CCellInk& cell : cells)
                if (setting.IsLetter(cell.first))
                    widths.push_back(cell.right - cell.left);
        });
    return !widths.empty() && Median(widths) > LeastWidth * pitch;
}

// The recognizer expects an f to hang over the next letter, and takes even a little white after it for a space.
bool LooksLikeF(const CInkGlyph& glyph, const CScanLine& line)
{
    const CBlob& blob = line.ink[glyph.blobs.front()];
    if (glyph.blobs.size() > 1 || blob.Height() < 1.2 * line.xHeight
        || blob.scanBox.bottom > line.base.Under(blob) + 0.2 * line.xHeight)
        return false;
    const CPix lowerRight = Own(pixCreate(blob.Width() / 3 + 1, blob.Height() / 2 + 1, 1));
    Paint(lowerRight, blob.pixels, WidthOf(lowerRight) - blob.Width(), HeightOf(lowerRight) - blob.Height());
    return CountInk(lowerRight) == 0;
}

// Whether a word goes on across the gap after this glyph. Brackets and marks are no part of it.
bool JoinsLetters(const CSetting& setting, size_t glyph)
{
    const auto isOfWord = [&](size_t index) {
        return setting.IsLetter(index) && setting.glyphs[index].box.Height() < BracketHeight * setting.line->xHeight;
    };
    return glyph + 1 < setting.glyphs.size() && isOfWord(glyph) && isOfWord(glyph + 1)
           && setting.GapAfter(glyph) < ProportionalSpace * setting.line->xHeight;
}

// In a proportional face, the comma between two figures and the space behind it may fill a cell, as in "190, 213". A
// monospaced comma stands in the middle of its cell.
bool HasSpaceBehindComma(const CSetting& setting, size_t glyph, double pitch)
{
    constexpr double NearestCell = 0.8; // pitches
    const double xHeight = setting.line->xHeight;
    const auto isTall = [&](size_t index) { return setting.glyphs[index].box.Height() > LowestFigure * xHeight; };
    const auto middleOf = [&](size_t index) {
        return (setting.glyphs[index].box.left + setting.glyphs[index].box.right) / 2.0;
    };
    return glyph > 0 && isTall(glyph - 1) && !setting.IsLetter(glyph) && isTall(glyph + 1)
           && setting.GapAfter(glyph) > ProportionalSpace * xHeight
           && middleOf(glyph) - middleOf(glyph - 1) < NearestCell * pitch;
}

void CloseUpCells(CSetting& setting, double pitch)
{
    const int space = Round(NarrowestSpace * setting.line->xHeight);
    ForEachRun(setting, pitch, [&](std::span<const CCellInk> cells, double evidence) {
        const size_t first = cells.front().first;
        const bool startsInWord = first > 0 && JoinsLetters(setting, first - 1);
        const bool endsInWord = JoinsLetters(setting, cells.back().last);
        const bool isSure = evidence >= (startsInWord || endsInWord ? SureRunEvidence : SureWordEvidence);
        for (size_t index = 1; index < cells.size(); ++index) {
            const size_t glyph = cells[index - 1].last;
            const int gap = setting.GapAfter(glyph);
            const bool isAtEnd = index == 1 || index + 1 == cells.size();
            const bool isBetweenLetters = !setting.IsPoint(glyph + 1) && (!setting.IsPoint(glyph) || isAtEnd);
            // Proportional letters that fall into step by chance would lose their spaces.
            const bool mayBeChance = (isBetweenLetters && !isSure) || (startsInWord && index <= MaxChanceSteps)
                                     || (isBetweenLetters && endsInWord && index + MaxChanceSteps >= cells.size());
            // Equally broad figures have a pitch too, but many faces have a space of half of it.
            const double step = StepBetween(cells[index - 1], cells[index], pitch);
            const bool isHalfCell = step > NarrowestHalfCell && step < WidestHalfCell;
            if ((gap > ProportionalSpace * setting.line->xHeight && (mayBeChance || isHalfCell))
                || HasSpaceBehindComma(setting, glyph, pitch))
                continue;
            const int letterGap = LooksLikeF(setting.glyphs[glyph], *setting.line) ? 0 : setting.LetterGap();
            setting.gaps[glyph] = step > 1.5 ? std::max(gap, space) : std::min(gap, letterGap);
        }
    });
}

void Apply(const CSetting& setting)
{
    int shift = 0;
    setting.line->shifts.resize(setting.line->ink.size());
    for (size_t index = 1; index < setting.glyphs.size(); ++index) {
        if (const std::optional<int> gap = setting.gaps[index - 1])
            shift += *gap - setting.GapAfter(index - 1);
        for (const size_t blob : setting.glyphs[index].blobs)
            setting.line->shifts[blob] = shift;
    }
}

} // namespace

void CloseUpLetters(std::span<CScanBlock> blocks)
{
    constexpr int MaxPitches = 3;
    std::vector<CSetting> settings;
    for (CScanBlock& block : blocks) {
        for (CScanLine& line : block) {
            if (line.lettering != Lettering::Cased)
                continue;
            CSetting& setting = settings.emplace_back(CSetting{ &line, FindGlyphs(line) });
            setting.gaps.resize(setting.glyphs.size());
        }
    }
    for (int round = 0; round < MaxPitches && !settings.empty(); ++round) {
        const std::optional<double> pitch = FindLetterPitch(settings);
        if (!pitch || !AreCellsFull(settings, *pitch))
            break;
        for (CSetting& setting : settings)
            CloseUpCells(setting, *pitch);
    }
    for (const CSetting& setting : settings)
        Apply(setting);
}

} // namespace Kestrel
