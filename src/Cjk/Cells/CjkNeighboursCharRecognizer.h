// Once a cell's first candidates are known, the true answer is usually among their neighbours. These recognizers try
// the neighbours in ever wider rings, until the answer is good or more is not worth the time.
#pragma once

#include "Recognizers/General/CandidateSearch.h"

namespace Kestrel {

class CCjkNeighboursCharRecognizer {
public:
    // The seeds come from one search, and their neighbours are compared in another.
    CCjkNeighboursCharRecognizer(const CCandidateList& seeds, const CPatternsNeighbours& base, CGeneralSearch& target);
    virtual ~CCjkNeighboursCharRecognizer() = default;

    // Both go as far as the margin beyond the best seed, and return IsDone: in one step, or ring by ring until then.
    bool RunOnce(int margin);
    bool Run(int margin);

protected:
    const CCandidateList& source_;
    CGeneralSearch& target_;
    int stepCount_ = 0;

    virtual bool IsDone() const;
    virtual int NextLimit() const;
    int GetBestConfidence() const;
    // The comparisons made here by the classifier that has made fewer, and by the other.
    std::pair<int, int> CountComparisons() const;

private:
    struct CSeed {
        CCandidate candidate;
        CPatternsNeighbours::CList neighbours;
        size_t visited = 0;
    };

    std::vector<CSeed> seeds_;
    size_t activeCount_ = 0;
    int universalCountBefore_;
    int rasterCountBefore_;

    void Step(int limit);
    void Compare(GridId grid);
};

// For the font level. It gives a cell of odd proportions, which is hardly an ideograph, fewer comparisons.
class CCjkFontNeighboursRecognizer final : public CCjkNeighboursCharRecognizer {
public:
    static constexpr int FullBudget = 2000;
    static int GetBudget(const CRecognizerImage& cell);

    CCjkFontNeighboursRecognizer(const CCandidateList& seeds, const CPatternsNeighbours& base, CGeneralSearch& target,
                                 int budget)
        : CCjkNeighboursCharRecognizer(seeds, base, target), budget_(budget)
    {
    }

private:
    int budget_;

    bool IsDone() const override;
    int NextLimit() const override;
};

} // namespace Kestrel
