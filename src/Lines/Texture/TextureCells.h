// Texture is looked for on a grid of square cells: each cell is measured and graded by itself.
#pragma once

#include "Lines/Texture/TextureScale.h"

namespace Kestrel {

// From the most certain texture to none.
enum class CellGrade { CertainScreen, LikelyScreen, Textured, Doubtful, Clean };

// A cell of the grid, or a group of cells with their measures summed.
struct CTextureCell {
    static constexpr int NearDilation = 2;
    static constexpr int FarDilation = 4;

    CRect rect;
    int specks = 0;
    // Short black runs and short white gaps, as the image is and after it was dilated by the closing distance.
    int shortRuns = 0;
    int closedShortRuns = 0;
    // The black that the near and the far dilation add.
    int nearGrowth = 0;
    int farGrowth = 0;

    CellGrade Grade() const;
    // Enough specks or short runs to be texture whatever the neighbours are.
    bool HasAmpleTexture() const;
    // More than `share` / `whole` of the growth comes with the smaller dilation: the black lies that close together.
    bool GrowsEarly(std::int64_t share, std::int64_t whole) const { return whole * nearGrowth > share * farGrowth; }
    void Absorb(const CTextureCell& other);

private:
    bool HasDenseRuns() const;
    bool HasManyRuns() const;
};

class CTextureGrid {
public:
    // Counts the specks and the short runs of every cell.
    CTextureGrid(const CRLEImage& image, const CTextureScale& scale);

    void CountClosedShortRuns(const CRLEImage& closedImage);
    // Row by row.
    std::vector<CTextureCell> CellsThatAreNotClean() const;

private:
    int IndexOf(int column, int row) const { return row * columns_ + column; }
    void CountSpecks(const CRLEImage& image);
    void CountShortRuns(const CRLEImage& image, int CTextureCell::*counter);

    CTextureScale scale_;
    int columns_;
    std::vector<CTextureCell> cells_;
};

} // namespace Kestrel
