// Reads one cell with the general store of a small alphabet: the raster templates propose graphemes, and the universal
// patterns rate them. Call one of the Recognize methods, then BuildResult, then Finish.
#pragma once

#include "Recognizers/General/CandidateSearch.h"

namespace Kestrel {

enum class SimpleMode : uint8_t { Universal = 0x1, Raster = 0x4, SecondLevel = 0x8 };
using SimpleModes = Vsk::CFlags<SimpleMode>;
inline constexpr SimpleModes AllSimpleModes{ SimpleMode::Universal, SimpleMode::Raster, SimpleMode::SecondLevel };

// Distances of the universal patterns.
struct CSimpleLimits {
    // A candidate as near as this is beyond doubt, but for its neighbours.
    static constexpr int Sure = 200;
    // Which candidates' neighbours are tried, and how far.
    static constexpr int Source = 400;
    static constexpr int Margin = 100;
};

class CSimpleGeneralCharRecognizer {
public:
    // Without neighbours the universal patterns of all graphemes are always compared.
    CSimpleGeneralCharRecognizer(const CRecognizerImage& cell, const CGeneralPatterns& store,
                                 SimpleModes modes = AllSimpleModes, const CPatternsNeighbours* neighbours = nullptr);

    void Recognize();
    void Recognize(const CGridSet& graphemes);
    // Appends the variants, and sorts the result.
    void BuildResult(CRecResult& result) const;
    void Finish(CRecResult& result) const;

    CGeneralSearch& Search() { return search_; }
    const CGeneralSearch& Search() const { return search_; }

private:
    SimpleModes modes_;
    const CPatternsNeighbours* neighbours_;
    CGeneralSearch search_;

    // Returns whether the raster candidates and their neighbours have settled the matter.
    bool RefineRasterCandidates();
};

} // namespace Kestrel
