// Searches one CJK store for a cell, in two stages. The quick one has the zero level order the graphemes and tries the
// raster templates of the first; unless that settles it, the thorough one goes down the order with the universal
// patterns.
#pragma once

#include "Cjk/Cells/CjkFastRasterRecognizer.h"
#include "Cjk/Cells/CjkHeuristics.h"

namespace Kestrel {

enum class CjkLevelMode : uint8_t {
    Universal = 0x1,
    Raster = 0x2,
    SecondLevel = 0x4,
    ZeroLevel = 0x8,
    // The thorough stage stops when it has gone far enough down the zero level's order.
    IncrementalScan = 0x10,
    EarlyAcceptance = 0x20,
    RasterRefinement = 0x40,
    // For text in which most cells are kana: the simple level comes before this one.
    SimpleFirst = 0x80,
};
using CjkLevelModes = Vsk::CFlags<CjkLevelMode>;
inline constexpr CjkLevelModes FullCjkLevelModes = CjkLevelModes::FromWord(0x7F);

class CCjkCharRecognizer {
public:
    CCjkCharRecognizer(const CRecognizerImage& cell, const CCjkPatterns& store, CjkLevelModes modes,
                       const CCjkHeuristics& heuristics);

    // Each stage runs at most once, and not after Close. The thorough one needs the quick one before it.
    void RunQuickStage();
    void RunThoroughStage();
    void Close() { isQuickDone_ = isThoroughDone_ = true; }
    // In place of the stages.
    void RecognizeGeneral(const CGridSet& graphemes);

    void BuildResult(CRecResult& result) const;
    void Complete(CRecResult& result) const;

    CjkLevelModes Modes() const { return modes_; }
    CGeneralSearch& Search() { return search_; }
    const CGeneralSearch& Search() const { return search_; }

private:
    const CRecognizerImage& cell_;
    const CCjkPatterns& store_;
    CjkLevelModes modes_;
    bool isFontLevel_;
    const CCjkLevelLimits& limits_;
    CGeneralSearch search_;
    CCjkFastRasterRecognizer fastRaster_;
    // The codes of all graphemes, the likeliest first if the zero level has had its say.
    std::vector<uint16_t> order_;
    bool isOrdered_ = false;
    bool isQuickDone_ = false;
    bool isThoroughDone_ = false;

    const CGraphemeEncodingData& Encoding() const { return *store_.Universal().holder.Patterns().Encoding(); }
    void Preselect();
    bool ScanRasters();
    bool AcceptRasterCandidates();
    bool AcceptRasterNeighbours();
    void ScanIncrementally();
};

} // namespace Kestrel
