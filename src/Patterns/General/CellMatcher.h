// One cell as one classifier of a general store sees it. What the classifier needs of the cell is made when the first
// pattern is compared.
#pragma once

#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Results/RecResult.h"
#include "Patterns/General/CandidateList.h"
#include "Patterns/General/IndexedPatterns.h"
#include "Patterns/Percentiles/PercentileTable.h"

namespace Kestrel {

class CRecognizerImage;

inline constexpr DrawingManners::MannerSet AllManners{ ~0ULL };

class CCellMatcher {
public:
    const CIndexedPatterns& Patterns() const { return patterns_; }
    const CClassifierPlacement& Placement() const { return placement_; }
    CPercentPair Rate(const CCandidate& candidate) const;

    // Has the processor fetch the patterns of a grapheme, best so many comparisons before their own.
    static constexpr size_t PrefetchLead = 4;
    void Prefetch(GridId grid) const;
    // The nearest pattern of the grapheme, if one is nearer than the bound.
    std::optional<CCandidate> FindBestPattern(GridId grid, int bound = INT32_MAX,
                                              DrawingManners::MannerSet manners = AllManners) const;
    // Offers the grapheme's nearest pattern. Returns whether the list took it.
    bool RecognizeGrapheme(GridId grid, CCandidateList& list) const;

    // Appends a variant for each candidate.
    void WriteVariants(CRecResult& result, const CCandidateList& list) const;
    // Adds this classifier's answer to the variants that lack it, unless they were read from the turned cell.
    void EstimateVariants(std::span<CRecVariant> variants, DrawingManners::MannerSet manners = AllManners) const;

protected:
    CCellMatcher(const CIndexedPatterns& patterns, const CPercentileTable& percentiles, CClassifierPlacement placement)
        : patterns_(patterns), percentiles_(percentiles), placement_(placement)
    {
    }
    ~CCellMatcher() = default;

    // May give up, and return any distance from the bound on, once the pattern cannot be nearer than that.
    virtual int Measure(const uint8_t* record, int bound) const = 0;

private:
    const CIndexedPatterns& patterns_;
    const CPercentileTable& percentiles_;
    CClassifierPlacement placement_;
};

} // namespace Kestrel
