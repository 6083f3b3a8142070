// The cut of an index line. It proposes just one next cut: the widest gap where the digit should end, or else a column
// that divides the ink ahead evenly.
#pragma once

#include "Lines/Kinds/IndexLine.h"
#include "Lines/Splitters/RasterImageSplitter.h"

namespace Kestrel {

class CIndexSplitter final : public CRasterImageSplitter {
public:
    CIndexSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;

private:
    void Prepare() override;
    void ProposeGapCuts() override;
    void ProposeFinderCuts() override;
    CGLDArc* CreateFallbackArc() override;

    std::optional<int> DivideEvenly() const;

    const CIndexLine& line_;
};

} // namespace Kestrel
