// A line whose characters stand in cells of one width. Its spaces are the empty cells, and it may be cut at every cell
// boundary, whatever the ink looks like there. When no pitch is found, it is not of this kind.
#pragma once

#include "Lines/Pitch/GridPeriodFinder.h"
#include "Lines/RasterLine.h"

namespace Kestrel {

class CMonospaceLine : public CRasterLine {
public:
    int Pitch() const { return pitch_; }
    // The cell boundaries within the image, from left to right.
    const std::vector<int>& Boundaries() const { return boundaries_; }
    // How far a letter may reach over a boundary.
    int CutMargin() const { return std::max(3, XHeight() / 10); }

protected:
    CMonospaceLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage,
                   TextType type);

    // The hint is the pitch to try first, in inches.
    virtual std::optional<CCharacterGrid> FindGrid(std::optional<Vsk::rational> hint) const = 0;
    virtual int GetMaxPitch() const = 0;
    // After several failures the text is evidently not monospaced, and only a hint is worth a search.
    bool IsDefaultSearchAllowed() const;

    bool FindSpaces() override;
    void RemoveCutsNearGaps() override;

private:
    bool MayBeMonospaced() const;
    bool LooksLikeText() const;
    bool FindPitch();
    void ClassifyGapsByGrid();

    int pitch_ = 0;
    std::vector<int> boundaries_;
};

} // namespace Kestrel
