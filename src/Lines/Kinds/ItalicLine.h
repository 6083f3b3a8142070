// A piece of a line after it was sheared upright.
#pragma once

#include "Lines/Kinds/DerivedLine.h"

namespace Kestrel {

class CItalicLine : public CDerivedLine {
public:
    // `leftShift` is how far the shear has moved the left edge of the piece's image.
    CItalicLine(int leftShift, Vsk::rational slant, const CFragmentImageInfo& source, CRLEImage shearedImage);

    bool Initialize() override;
    Vsk::rational GetSlant() const override { return slant_; }

protected:
    bool FindSpaces() override;

private:
    static CLineParams GetShearedParams(const CFragmentImageInfo& source, int leftShift);

    Vsk::rational slant_;
};

} // namespace Kestrel
