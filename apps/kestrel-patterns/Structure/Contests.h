// The cells that a structural difference pattern is trained on: those that show one grapheme of a pair, where the
// recognizer would ask the pattern about both.
#pragma once

#include "Graphemes/Results/PatId.h"
#include "Recognizers/CellRequest.h"
#include "Samples/SampleSource.h"

namespace Kestrel {

struct CContest {
    CMetricImage cell;
    // As the classifiers left them, the smaller grapheme first.
    CRecVariant first;
    CRecVariant second;
    bool isFirstRight = false;
    int face = 0;

    // How far the classifiers put the right variant ahead.
    int GetLead() const { return (first.quality - second.quality) * (isFirstRight ? 1 : -1); }
};

using CContestsByPair = std::map<CCompactPatIdPair, std::vector<CContest>>;

// Reads all letters of the source. Of the contests that were won easily it keeps only a few.
CContestsByPair FindContests(const CSampleSource& source, const CRecognizerStores& stores, TextTypes textType);
// For each linear division, the one letter against the two that are set side by side.
CContestsByPair MakeDivisionContests(const CSampleSource& source);

} // namespace Kestrel
