/*
 * Reads a cell against one store with two classifiers, raster templates and universal patterns,
 * whose candidates gather in the shared search_. The quick stage puts the graphemes in order_,
 * scans the raster templates along it and checks the finds with the universal patterns. If that
 * gives an acceptable answer, it marks the thorough stage as done, so that a later call returns at
 * once. BuildResult turns the candidates into variants and Complete adjusts those, so it has to
 * come second.
 */
#include "Cjk/Cells/CjkCharRecognizer.h"

#include "Platform/Vsk/Arithmetic.h"

#include <numeric>
#include <utility>

namespace Kestrel {
namespace {

using enum CjkLevelMode;

constexpr int RasterCandidateCount = 10;

// With one answer missing, the other stands, but not below -20. With both, the universal one
// weighs double, and neither counts as more than 12 below the other: universal 30 and raster 0
// give (18 + 2 * 30) / 3 = 26.
int CombineConfidences(std::optional<int> universal, std::optional<int> raster)
{
    constexpr int NoAnswer = -20;
    constexpr int MaxLag = 12;
    if (!universal || !raster)
        return std::max(universal.value_or(NoAnswer), raster.value_or(NoAnswer));
    return Vsk::RoundDivideAwayFromZero(
        std::max(*raster, *universal - MaxLag) + 2 * std::max(*universal, *raster - MaxLag), 3);
}

} // namespace

// fastRaster_ fills search_.Raster() itself, so search_ must stay declared before it, and
// isFontLevel_ before limits_.
CCjkCharRecognizer::CCjkCharRecognizer(const CRecognizerImage& cell, const CCjkPatterns& store, CjkLevelModes modes,
                                       const CCjkHeuristics& heuristics)
    : cell_(cell),
      store_(store),
      modes_(modes),
      isFontLevel_(store.Placement().GetFlags().Has(VariantFlag::CjkFont)),
      limits_(isFontLevel_ ? heuristics.font : heuristics.cjk),
      search_(cell, store, RasterCandidateCount),
      fastRaster_(store, search_.Raster())
{
}

void CCjkCharRecognizer::RunQuickStage()
{
    if (std::exchange(isQuickDone_, true))
        return;
    Preselect();
    const bool isRecognized = modes_.Has(Raster) && ScanRasters();
    // The neighbours are tried only if the raster candidates have not been accepted. Either
    // success closes the thorough stage before it has run.
    if (modes_.HasAll({ Universal, EarlyAcceptance }))
        isThoroughDone_ = (isRecognized && AcceptRasterCandidates()) || AcceptRasterNeighbours();
}

void CCjkCharRecognizer::Preselect()
{
    if (modes_.Has(ZeroLevel))
        order_ = store_.ZeroLevels().Recognize(cell_, Encoding());
    isOrdered_ = !order_.empty();
    // Without an order the codes are taken as they are numbered, and the thorough stage compares
    // everything, since stopping part way makes sense only when the likeliest come first.
    if (!isOrdered_) {
        order_.resize(Encoding().GetCount());
        std::iota(order_.begin(), order_.end(), 0);
    }
}

bool CCjkCharRecognizer::ScanRasters()
{
    const size_t limit = isOrdered_ ? store_.ZeroLevels().front().CandidateLimit() : order_.size();
    fastRaster_.Scan(std::span(order_).first(std::min(limit, order_.size())));
    return fastRaster_.Verdict(modes_.Has(RasterRefinement));
}

bool CCjkCharRecognizer::AcceptRasterCandidates()
{
    CCandidateSearch& universal = search_.Universal();
    for (const GridId grid : fastRaster_.Marked())
        universal.Compare(grid);
    universal.EndStage();
    return AcceptsUniversalResult(search_, limits_);
}

bool CCjkCharRecognizer::AcceptRasterNeighbours()
{
    constexpr int Margin = 50;
    const CCandidateList& rasters = search_.Raster().List();
    search_.Universal().ExpandNeighbours(rasters, store_.RasterNeighbours(), limits_.sureRaster, Margin);
    search_.Universal().EndStage();
    return (!rasters.IsEmpty() && rasters.GetBestDistance() < limits_.sureRaster)
           || AcceptsUniversalResult(search_, limits_);
}

void CCjkCharRecognizer::RunThoroughStage()
{
    VSK_ASSERT(isQuickDone_);
    if (std::exchange(isThoroughDone_, true))
        return;
    if (isOrdered_ && modes_.HasAll({ Universal, IncrementalScan })) {
        ScanIncrementally();
    } else {
        search_.Universal().CompareAll();
        search_.Universal().EndStage();
    }
    // The universal patterns may have found graphemes that the raster scan never reached; this
    // gives them a raster comparison too.
    search_.Raster().Compare(search_.Universal().GetCandidates());
}

// It starts at the head of the order, wherever the raster scan has got to.
void CCjkCharRecognizer::ScanIncrementally()
{
    CCandidateSearch& universal = search_.Universal();
    for (std::span<const uint16_t> rest = order_; !rest.empty();) {
        const size_t step = std::min<size_t>(limits_.scanStep, rest.size());
        for (size_t i = 0; i < step; ++i) {
            universal.Matcher().Prefetch(
                Encoding().GetGrapheme(rest[std::min(i + CCellMatcher::PrefetchLead, step - 1)]));
            universal.Compare(Encoding().GetGrapheme(rest[i]));
        }
        rest = rest.subspan(step);
        // MayStopScan counts by stages, so each block is ended as one before the question is put.
        universal.EndStage();
        if (MayStopScan(universal, limits_, isFontLevel_))
            break;
    }
}

void CCjkCharRecognizer::RecognizeGeneral(const CGridSet& graphemes)
{
    if (modes_.Has(Raster))
        search_.Raster().Compare(graphemes);
    if (modes_.Has(Universal))
        search_.Universal().Compare(graphemes);
}

void CCjkCharRecognizer::BuildResult(CRecResult& result) const
{
    search_.BuildResult(result, modes_.Has(Universal), modes_.Has(Raster), CombineConfidences);
}

void CCjkCharRecognizer::Complete(CRecResult& result) const
{
    if (modes_.Has(SecondLevel))
        search_.ApplySecondLevel(result);
    for (CRecVariant& variant : result) {
        if (modes_.Has(Raster))
            store_.Raster().Placement().RaiseMainQuality(variant);
        if (modes_.Has(Universal))
            store_.Placement().RaiseMainQuality(variant);
    }
}

} // namespace Kestrel
