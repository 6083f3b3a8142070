// Figures and European words within Chinese, Japanese and Korean lines. In small print two figures look like one
// ideograph, so the doubtful ones are read a second time, by themselves and as European text.
#pragma once

#include "Layout/PageLayout.h"

namespace Kestrel {

class CEuropeanRuns {
public:
    // The layout has been read, and outlives this object.
    CEuropeanRuns(CPageLayout& layout, int europeanParamsId);

    // To be read by the caller.
    std::span<CPageBlock> Blocks() { return blocks_; }
    // Mends the lines by what was read.
    void Apply();

private:
    // Characters of a line, the last one included.
    struct CRun {
        CRecognizerTextLine* line = nullptr;
        int first = 0;
        int last = 0;
    };

    void Add(CPageBlock& block, const CStraightBlock& ink, int paramsId);

    std::vector<CPageBlock> blocks_;
    // For each line of each of those blocks.
    std::vector<std::vector<CRun>> runs_;
};

} // namespace Kestrel
