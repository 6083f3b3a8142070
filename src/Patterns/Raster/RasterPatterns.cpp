/*
 * Turns the distances of raster templates into variants and puts pairs of variants in order.
 * Recognize takes the matches of the whole table, keeps the nearest template of each grapheme,
 * adds the geometry penalty and appends a variant. For single graphemes MakeCompareCode is called
 * first, and its result is passed to FindBestPattern or CompleteRasterAnswer together with the
 * same cell. ComparePair works on variants that already have raster answers, weighing their
 * distances against single pixels of the stretched cell.
 */
#include "Patterns/Raster/RasterPatterns.h"

#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {
namespace {

// From this quality on, ComparePair gives no opinion on two variants whose raster distances are
// both past the limit.
constexpr int FairQuality = 30;

CPatId GetRasterId(const CRecVariant& variant)
{
    return CPatId(variant.grid, variant.raster.patternNumber, variant.raster.kind);
}

// Pixels are numbered row by row: in an image 14 wide, pixel 30 is column 2 of row 2. A number
// past the last pixel counts as white. The end of a run is exclusive, so a run from 3 to 6 does
// not cover column 6.
bool IsBlack(const CRLEImage& image, int pixel)
{
    if (pixel >= image.Width() * image.Height())
        return false;
    const int x = pixel % image.Width();
    const CRLERun* run = image.Row(pixel / image.Width());
    while (run->UnsignedEnd() <= x)
        ++run;
    return run->start <= x;
}

} // namespace

CRasterPatterns::CRasterPatterns(std::string name, CRasterData data)
    : CPatterns(std::move(name)), data_(std::move(data))
{
}

std::optional<int> CRasterPatterns::FindPattern(const CPatId& id) const
{
    const auto [first, end] = data_.table.Index()[id.grid];
    for (int index = first; index < end; ++index)
        if (data_.table[index].GetId() == id)
            return index;
    return std::nullopt;
}

// Without geometry the distance comes back unchanged. Otherwise the sum is capped at the limit of
// the shape: with a limit of 400, a distance of 350 and a penalty of 120 give 400, and so does a
// distance of 900 from FindBestPattern.
int CRasterPatterns::Penalize(GridId grid, const CCellGeometry& cell, ScriptPosition position, int distance) const
{
    if (data_.geometry.IsEmpty())
        return distance;
    CGeometryRanges ranges = data_.geometry[grid];
    // For a raised or lowered cell the vertical ranges of the grapheme give way to those of the
    // position, and no width is too small.
    if (position != ScriptPosition::Normal) {
        std::copy_n(GetScriptRanges(position).begin(), VerticalMeasureCount, ranges.begin());
        ranges[CellWidth].low = 0;
    }
    return std::min(distance + GetRasterGeometryPenalty(cell, ranges), data_.table.Shape().distanceLimit);
}

void CRasterPatterns::StoreAnswer(CRecVariant& variant, const CRasterMatch& match) const
{
    static const CClassifierPlacement placement(VariantFlag::Raster);
    placement.StoreResult(variant, data_.confidence(match.distance), data_.table[match.index].GetId(), match.distance);
}

void CRasterPatterns::StoreAttribute(CRecVariant& variant, const CRasterMatch& match) const
{
    variant.flags.Set(VariantFlag::Attribute);
    variant.attribute = data_.table[match.index].GetAttribute();
}

void CRasterPatterns::Recognize(CRecResult& result, const CRecognizerImage& cell, ScriptPosition position,
                                bool useGeometry) const
{
    // All stores used by a thread share this cache, so the identity of the table is part of the
    // key. The matches are kept without the penalty, which depends on the position and the metric
    // image, and neither is in the key.
    thread_local CRecentAnswers<std::vector<CRasterMatch>> recentMatches;
    const CRLEImage& stretched = cell.GetStretchedImage(GetStretchKey());
    const std::vector<CRasterMatch>& matches =
        recentMatches.Get(data_.table.Identity(), BytesOf(stretched),
                          [&](std::vector<CRasterMatch>& found) { data_.table.FindMatches(stretched, found); });

    const CCellGeometry geometry(cell.GetMetricImage());
    for (auto next = matches.begin(); next != matches.end();) {
        // The penalty is the same for all templates of a grapheme, so none but the nearest could outlast a merge.
        CRasterMatch best = *next;
        const GridId grid = data_.table[best.index].GetId().grid;
        // Matches come in table order, so those of one grapheme are neighbours. If its templates
        // are 10 to 13 and the matches are 11, 13 and 20, this loop takes 11 and 13 and leaves
        // next at 20. On a tie the earlier template stays.
        for (const int end = data_.table.Index()[grid].end; next != matches.end() && next->index < end; ++next)
            if (next->distance < best.distance)
                best = *next;
        if (useGeometry)
            best.distance = Penalize(grid, geometry, position, best.distance);

        CRecVariant& variant = result.emplace_back(grid);
        variant.SetScriptPosition(position);
        StoreAnswer(variant, best);
        // The confidence is there only once StoreAnswer has run.
        variant.quality = variant.raster.confidence;
        if (!HebrewAndPunctuationGrids().Has(grid))
            StoreAttribute(variant, best);
    }
}

// Pruning is off because FindBestPattern needs the distance of the nearest template even when it
// lies beyond the limit.
CRasterCompareCode CRasterPatterns::MakeCompareCode(const CRecognizerImage& cell) const
{
    return { cell.GetStretchedImage(GetStretchKey()), data_.table.Shape(), CRasterCompareCode::Pruning::Off };
}

CRasterMatch CRasterPatterns::FindBestPattern(GridId grid, const CRecognizerImage& cell, const CRasterCompareCode& code,
                                              ScriptPosition position) const
{
    const auto [first, end] = data_.table.Index()[grid];
    VSK_ASSERT(first < end && !code.IsPruning());
    CRasterMatch best{ first, INT_MAX };
    for (int index = first; index < end; ++index)
        if (const int distance = data_.table.GetDistance(index, code(data_.table[index])); distance < best.distance)
            best = { index, distance };
    // The penalty is the same for all templates of the grapheme, so it can wait until the nearest
    // is known.
    best.distance = Penalize(grid, CCellGeometry(cell.GetMetricImage()), position, best.distance);
    return best;
}

void CRasterPatterns::CompleteRasterAnswer(CRecVariant& variant, const CRecognizerImage& cell,
                                           const CRasterCompareCode& code) const
{
    if (!HasPatterns(variant.grid))
        return;
    const CRasterMatch match = FindBestPattern(variant.grid, cell, code, variant.GetScriptPosition());
    // Has to be tested before StoreAnswer, which stores its result under this very flag. A variant
    // that already had a raster answer keeps its attribute.
    if (!variant.Has(VariantFlag::Raster))
        StoreAttribute(variant, match);
    StoreAnswer(variant, match);
}

int CRasterPatterns::GetQualityDifference(const CRecVariant& first, const CRecVariant& second, VariantFlag classifier)
{
    // The difference is at its greatest when it is this many times the smaller distance.
    constexpr int DecisiveRatio = 8;
    VSK_ASSERT(classifier == VariantFlag::Raster || classifier == VariantFlag::CjkFontRaster);
    if (!first.Has(classifier) || !second.Has(classifier))
        return 0;
    const auto answer = classifier == VariantFlag::Raster ? &CRecVariant::raster : &CRecVariant::cjkFontRaster;
    const int a = (first.*answer).distance;
    const int b = (second.*answer).distance;
    // Positive when the first is nearer. Distances 100 and 300 give 200 * 2048 / 100 / 8 = 512; 50
    // and 450 reach the full 2048. The lower bound of 1 keeps a perfect match from dividing by
    // zero.
    const int difference = (b - a) * MaxQualityDifference / std::max(std::min(a, b), 1) / DecisiveRatio;
    return std::clamp(difference, -MaxQualityDifference, MaxQualityDifference);
}

std::optional<int> CRasterPatterns::ComparePair(const CRecVariant& first, const CRecVariant& second,
                                                const CRecognizerImage& cell) const
{
    constexpr int PixelScale = 256;
    constexpr int ValueScale = 8;
    if (!first.Has(VariantFlag::Raster) || !second.Has(VariantFlag::Raster))
        return std::nullopt;
    const bool isUnlikeBoth =
        std::min(first.raster.distance, second.raster.distance) > data_.table.Shape().distanceLimit;
    if (isUnlikeBoth && std::max(first.quality, second.quality) >= FairQuality)
        return std::nullopt;

    // Sorting the ids finds the same pattern whichever variant comes first.
    const CPatId ids[] = { GetRasterId(first), GetRasterId(second) };
    const CRasterDiffPattern* pattern = data_.differences.Find({ std::ranges::min(ids), std::ranges::max(ids) });
    if (pattern == nullptr || !pattern->CanDecide())
        return std::nullopt;
    int sum = pattern->bias;
    for (const auto [pixel, weight] : pattern->pixels)
        sum += IsBlack(cell.GetStretchedImage(GetStretchKey()), pixel) ? weight : 0;

    // The rule speaks for the smaller grapheme.
    const int sign = first.grid < second.grid ? 1 : -1;
    const int difference = sign * GetQualityDifference(second, first);
    // The sign is applied to the difference and again to the result, so swapping variants of two
    // different graphemes just negates the answer. With weight 2, difference 512, sum 3 and
    // divisor 16 the value is (1024 + 768) * 8 / 16 = 896.
    return sign * ((pattern->qualityWeight * difference + sum * PixelScale) * ValueScale / pattern->divisor);
}

std::unique_ptr<CPatterns> CRasterPatterns::CreateSubset(const CPatList* filter) const
{
    // The copy brings along the confidence curve and the geometry, which stay whole; the parts
    // that go by template are then narrowed with the same filter.
    auto subset = std::make_unique<CRasterPatterns>(*this);
    subset->data_.table = data_.table.Filtered(filter);
    subset->data_.differences.Keep(filter);
    subset->data_.normalizedWeights.Keep(filter);
    return subset;
}

} // namespace Kestrel
