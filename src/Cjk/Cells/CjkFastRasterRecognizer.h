// Lays the raster templates of the likeliest graphemes over a cell, until the matches are good enough.
#pragma once

#include "Cjk/Stores/CjkPatterns.h"
#include "Recognizers/General/CandidateSearch.h"

namespace Kestrel {

class CCjkFastRasterRecognizer {
public:
    CCjkFastRasterRecognizer(const CCjkPatterns& store, CCandidateSearch& search) : store_(store), search_(search) {}

    // The codes are those of the store's universal patterns.
    void Scan(std::span<const uint16_t> codes);
    // Whether the best match counts as recognized. If it is very good, its neighbours may be tried first.
    bool Verdict(bool mayRefine);
    // The graphemes that got into a list of good matches, and the neighbours that were tried.
    std::span<const GridId> Marked() const { return marked_; }

private:
    const CCjkPatterns& store_;
    CCandidateSearch& search_;
    std::vector<GridId> marked_;

    bool Compare(GridId grid);
    void Refine();
};

} // namespace Kestrel
