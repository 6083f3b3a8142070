/*
 * Reads a cell in up to two passes: raster templates first, then universal patterns on the raster
 * candidates and, if one of these is near enough, on their neighbours. When that shortcut is not
 * open or finds nothing near, the universal patterns are compared with the full set asked for. The
 * modes given at construction choose the classifiers here and again when the result is built and
 * finished.
 */
#include "Recognizers/General/SimpleGeneralCharRecognizer.h"

namespace Kestrel {
namespace {

constexpr int RasterCandidateCount = 8;

// Close confidences give the higher one, distant ones a mean that favours the universal patterns:
// 60 and 50 give 60, but 60 and 40 give (120 + 40) / 3 = 53. If the universal one is absent, the
// outcome is at least 0.
int CombineConfidences(std::optional<int> universal, std::optional<int> raster)
{
    constexpr int Disagreement = 12;
    if (universal && raster && std::abs(*universal - *raster) > Disagreement)
        return (2 * *universal + *raster) / 3;
    return std::max(universal.value_or(0), raster.value_or(-20));
}

} // namespace

CSimpleGeneralCharRecognizer::CSimpleGeneralCharRecognizer(const CRecognizerImage& cell, const CGeneralPatterns& store,
                                                           SimpleModes modes, const CPatternsNeighbours* neighbours)
    : modes_(modes), neighbours_(neighbours), search_(cell, store, RasterCandidateCount)
{
}

void CSimpleGeneralCharRecognizer::Recognize()
{
    // The raster pass has to come first, since its candidates are what RefineRasterCandidates
    // starts from.
    if (modes_.Has(SimpleMode::Raster))
        search_.Raster().CompareAll();
    if (modes_.Has(SimpleMode::Universal) && !RefineRasterCandidates())
        search_.Universal().CompareAll();
}

void CSimpleGeneralCharRecognizer::Recognize(const CGridSet& graphemes)
{
    if (modes_.Has(SimpleMode::Raster))
        search_.Raster().Compare(graphemes);
    if (modes_.Has(SimpleMode::Universal) && !RefineRasterCandidates())
        search_.Universal().Compare(graphemes);
}

bool CSimpleGeneralCharRecognizer::RefineRasterCandidates()
{
    if (neighbours_ == nullptr)
        return false;
    CCandidateSearch& universal = search_.Universal();
    universal.Compare(search_.Raster().GetCandidates());
    // Giving up here wastes nothing: the search remembers what it has compared, so the full pass
    // that follows skips these graphemes.
    if (universal.GetBestDistance() > CSimpleLimits::Sure)
        return false;
    universal.ExpandNeighbours(universal.List(), *neighbours_, CSimpleLimits::Source, CSimpleLimits::Margin);
    return true;
}

void CSimpleGeneralCharRecognizer::BuildResult(CRecResult& result) const
{
    search_.BuildResult(result, modes_.Has(SimpleMode::Universal), modes_.Has(SimpleMode::Raster), CombineConfidences);
}

void CSimpleGeneralCharRecognizer::Finish(CRecResult& result) const
{
    if (modes_.Has(SimpleMode::SecondLevel))
        search_.ApplySecondLevel(result);
    if (result.empty())
        return;
    // The second level may have changed the leader, so the main quality is raised only now, on the
    // variant that ended up first.
    if (modes_.Has(SimpleMode::Raster))
        search_.Raster().GetPlacement().RaiseMainQuality(result.front());
    if (modes_.Has(SimpleMode::Universal))
        search_.Universal().GetPlacement().RaiseMainQuality(result.front());
}

} // namespace Kestrel
