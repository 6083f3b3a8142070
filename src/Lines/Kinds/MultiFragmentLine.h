// A piece of a line that is read again with another image, in parts, or as another type of text. It keeps the space
// thresholds of its source.
#pragma once

#include "Lines/Kinds/DerivedLine.h"

namespace Kestrel {

class CMultiFragmentLine : public CDerivedLine {
public:
    // The piece with a changed image.
    CMultiFragmentLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source);
    // The piece, broken at sorted columns of its image. `mayBecomeBase` lets a piece of a derived line whose ink is
    // untouched count as a line of the page again.
    CMultiFragmentLine(const CFragmentImageInfo& source, std::span<const int> forcedBreaks, bool mayBecomeBase);
    // The piece, with more text types.
    CMultiFragmentLine(const CFragmentImageInfo& source, TextTypes extraTypes);

    bool IsCjkLine() const override { return SourceLine().IsCjkLine(); }
    FragmentConstructor GetFragmentConstructor() const override { return SourceLine().GetFragmentConstructor(); }

protected:
    bool FindSpaces() override;

private:
    static CLineParams GetBrokenPieceParams(const CFragmentImageInfo& source, bool mayBecomeBase);
    static CLineParams GetRetypedPieceParams(const CFragmentImageInfo& source, TextTypes extraTypes);
};

} // namespace Kestrel
