// A line that reads one piece of another line anew. It is too short to be measured well, so it takes over the base
// lines and the space thresholds of its source, and its spaces do not divide it.
#pragma once

#include "Lines/Graph/FragmentImageInfo.h"
#include "Lines/Kinds/TypesetLine.h"

namespace Kestrel {

class CDerivedLine : public CTypesetLine {
public:
    const CFragmentImageInfo& Source() const { return source_; }

protected:
    CDerivedLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source);

    // The parameters of the source's line for an image that lies where the piece's does.
    static CLineParams GetPieceParams(const CFragmentImageInfo& source);

    const CLine& SourceLine() const { return *source_.line; }

    bool AdjustBaseLine() override { return false; }
    bool CanSplitIntoPieces() const override { return false; }

private:
    CFragmentImageInfo source_;
};

} // namespace Kestrel
