// One classifier's search for the graphemes nearest to a cell. It goes in stages, and compares no grapheme twice.
#pragma once

#include "Patterns/General/GeneralPatterns.h"
#include "Patterns/General/PatternsNeighbours.h"
#include "Recognizers/RecVariantsMixer.h"

namespace Kestrel {

class CCandidateSearch final : public IMixerSource {
public:
    CCandidateSearch(const CCellMatcher& matcher, CCandidateList list);

    const CCellMatcher& Matcher() const { return matcher_; }
    const CCandidateList& List() const { return list_; }
    int GetBestDistance() const { return list_.GetBestDistance(); }
    // Of the best candidate, which must exist.
    CPercentPair RateBest() const { return matcher_.Rate(list_.Best()); }

    // Returns whether the grapheme was new and got into the list.
    bool Compare(GridId grid);
    void Compare(const CGridSet& graphemes);
    void Compare(std::span<const CCandidate> candidates);
    void CompareAll();
    // For each source up to the limit, compares the neighbours that lie no farther from its pattern than the cell does,
    // give or take the margin.
    void ExpandNeighbours(CCandidateList sources, const CPatternsNeighbours& base, int limit, int margin,
                          const CGridSet& skipped = {});

    // Does nothing unless something was compared since the last stage.
    void EndStage();
    std::span<const CStageSummary> Stages() const { return stages_; }
    int GetComparedCount() const { return comparedCount_; }

    bool IsRaster() const override;
    CClassifierPlacement GetPlacement() const override { return matcher_.Placement(); }
    std::span<const CCandidate> GetCandidates() const override { return list_.Candidates(); }
    CPercentPair GetVoteValue(const CCandidate& candidate) const override { return matcher_.Rate(candidate); }
    std::optional<CCandidate> FindBestPattern(GridId grid) const override { return matcher_.FindBestPattern(grid); }

private:
    const CCellMatcher& matcher_;
    const CGraphemeEncodingData& encoding_;
    CCandidateList list_;
    // By code. Graphemes without patterns count as compared.
    std::vector<bool> isCompared_;
    int comparedCount_ = 0;
    CStageSummary stage_;
    std::vector<CStageSummary> stages_;
};

// The searches of both classifiers of a general store.
class CGeneralSearch {
public:
    CGeneralSearch(const CRecognizerImage& cell, const CGeneralPatterns& store, int rasterCandidateCount);
    CGeneralSearch(const CGeneralSearch&) = delete;

    CCandidateSearch& Universal() { return universal_; }
    const CCandidateSearch& Universal() const { return universal_; }
    CCandidateSearch& Raster() { return raster_; }
    const CCandidateSearch& Raster() const { return raster_; }

    // Appends the candidates of the given classifiers. With both, each also rates those of the other, and `combine`
    // makes a variant's quality from the two confidences. Then the result is pruned and sorted.
    using CombineFunction = int (*)(std::optional<int> universal, std::optional<int> raster);
    void BuildResult(CRecResult& result, bool withUniversal, bool withRaster, CombineFunction combine) const;
    // Has the second level order the leading variants, and drops the rest.
    void ApplySecondLevel(CRecResult& result) const;

private:
    const CRecognizerImage& cell_;
    const CGeneralPatterns& store_;
    CUniversalRecognizer universalMatcher_;
    CRasterRecognizer rasterMatcher_;
    CCandidateSearch universal_;
    CCandidateSearch raster_;
};

} // namespace Kestrel
