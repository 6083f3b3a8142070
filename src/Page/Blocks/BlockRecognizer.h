// Prepares one block for recognition: takes its drop capitals out of its image and notes, for each line, the rules and
// objects that get in its way. Then it has the lines cut out.
#pragma once

#include "Page/Blocks/LineExtractor.h"

#include <Kestrel/PageBlock.h>

namespace Kestrel {

class CBlockRecognizer {
public:
    // The block has at least one line, and its parameter set is current.
    CBlockRecognizer(const CPageBlock& block, const CRegion& dropCapRegion);

    const std::vector<CBlockLineInfo>& Lines() const { return lines_; }
    void Run(const CLineExtractor::Receiver& receiver) const;

private:
    void AddObjects();
    void AddHorizontalSeparator(const CBlockSeparator& separator);
    void AddVerticalSeparator(const CBlockSeparator& separator);
    void AddOverhangs(const CBlockSeparator& separator);
    bool IsConfined(const CBlockSeparator& separator, const CBlockLineInfo& line) const;
    void PlaceVerticalSeparators(CBlockLineInfo& line) const;

    const CPageBlock& block_;
    CRegion image_;
    std::vector<CBlockLineInfo> lines_;
};

} // namespace Kestrel
