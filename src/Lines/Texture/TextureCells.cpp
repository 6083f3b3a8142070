/*
 * Divides an image into cells, counts specks and short runs in each, and grades the cells by these
 * counts and by how their black grows under dilation. The constructor takes the first counts;
 * those of the closed image and the growth are filled in by later calls. Until then they are zero,
 * so that a grade rests on fewer tests. Specks lined up in a row or column are discounted.
 */
#include "Lines/Texture/TextureCells.h"

#include "Images/Statistics/Histogram.h"
#include "Platform/Vsk/Arithmetic.h"

#include <iterator>

namespace Kestrel {

namespace {

constexpr int FewSpecks = 10;
constexpr int AmpleSpecks = 40;
// The short runs of a screen, and how many times fewer they are once it is closed.
constexpr int DenseRuns = 400;
// At 400 short runs, at most 5 may be left after closing.
constexpr int DenseRunsClosing = 80;
constexpr int ManyRuns = 200;
// At 200 short runs, at most 6 may be left after closing.
constexpr int ManyRunsClosing = 30;
// How far the shadow of a speck reaches beyond it in a projection.
constexpr int SpeckMargin = 2;

// Specks that line up in a narrow band are leader dots or a dotted rule. Returns the count without them.
int DiscountAlignedSpecks(int count, const CHistogram& projection)
{
    // Also keeps the division by `count` below from meeting a zero when an earlier pass has
    // discounted everything.
    if (count < FewSpecks)
        return count;
    const int total = projection.Total();
    const int noise = total / 15;
    const int perSpeck = total / count;
    const int speckSize = perSpeck - 2 * SpeckMargin;
    const int last = projection.Maximum();
    for (int start = projection.FindFirstAbove(projection.Minimum(), last, noise); speckSize > 0 && start < last;) {
        const int end = projection.FindFirstBelow(start, last, noise + 1);
        const int inBand = projection.SumInRange(start, end);
        // A band counts as aligned when it is at most three specks wide and holds a third of the
        // total. Twelve specks of 3 rows side by side project 7 rows each: the total is 84, the
        // band is 7 - 4 = 3 wide, and 84 / 7 = 12 specks are taken off.
        if (end - start - 2 * SpeckMargin <= 3 * speckSize && 3 * inBand >= total)
            count -= Vsk::RoundDivide(inBand, perSpeck);
        start = projection.FindFirstAbove(end, last, noise);
    }
    return count;
}

int CountScatteredSpecks(const CRect& cell, const std::vector<CRect>& specks)
{
    const int count = static_cast<int>(specks.size());
    // Only 10 to 39 specks are examined: fewer are below the lowest mark already, and 40 are ample
    // as they are.
    if (count < FewSpecks || count >= AmpleSpecks)
        return count;

    CHistogram rows(cell.top, cell.bottom);
    CHistogram columns(cell.left, cell.right);
    const auto project = [](CHistogram& projection, int start, int end) {
        // The margin, or a speck shared with the next cell, may reach outside the histogram, hence
        // the test of each position.
        for (int position = start - SpeckMargin; position < end + SpeckMargin; ++position)
            if (projection.Contains(position))
                ++projection[position];
    };
    for (const CRect& speck : specks) {
        project(rows, speck.top, speck.bottom);
        project(columns, speck.left, speck.right);
    }
    return DiscountAlignedSpecks(DiscountAlignedSpecks(count, rows), columns);
}

} // namespace

bool CTextureCell::HasDenseRuns() const
{
    // Before CountClosedShortRuns the closed count is 0 and the second test holds by itself, so
    // the first count alone decides.
    return shortRuns >= DenseRuns && DenseRunsClosing * closedShortRuns <= shortRuns;
}

bool CTextureCell::HasManyRuns() const
{
    return shortRuns >= ManyRuns && ManyRunsClosing * closedShortRuns <= shortRuns;
}

bool CTextureCell::HasAmpleTexture() const
{
    return specks >= AmpleSpecks || HasDenseRuns();
}

CellGrade CTextureCell::Grade() const
{
    // Goes from the strictest test to the loosest, and the first that holds decides. For a far
    // growth of 700 the near growth must exceed 600 here.
    if (HasDenseRuns() && GrowsEarly(6, 7))
        return CellGrade::CertainScreen;
    if (HasManyRuns() && GrowsEarly(2, 3))
        return CellGrade::LikelyScreen;
    if (HasAmpleTexture())
        return CellGrade::Textured;
    return specks >= FewSpecks || HasManyRuns() ? CellGrade::Doubtful : CellGrade::Clean;
}

void CTextureCell::Absorb(const CTextureCell& other)
{
    // The rectangle becomes the one around both, and may take in cells that were not absorbed.
    rect |= other.rect;
    specks += other.specks;
    shortRuns += other.shortRuns;
    closedShortRuns += other.closedShortRuns;
    nearGrowth += other.nearGrowth;
    farGrowth += other.farGrowth;
}

CTextureGrid::CTextureGrid(const CRLEImage& image, const CTextureScale& scale)
    : scale_(scale), columns_(Vsk::CeilDivide(image.Width(), scale.cellSize))
{
    const int side = scale.cellSize;
    // Fills the cells row by row with `columns_` to a row, as IndexOf expects. With a side of 100
    // a width of 250 gives three columns, the last 50 wide.
    for (int top = 0; top < image.Height(); top += side)
        for (int left = 0; left < image.Width(); left += side)
            cells_.push_back({ .rect = CRect(left, top, left + side, top + side) & image.Rect() });
    CountSpecks(image);
    CountShortRuns(image, &CTextureCell::shortRuns);
}

void CTextureGrid::CountClosedShortRuns(const CRLEImage& closedImage)
{
    // The closed image must be as large as the one the grid was built from, as its runs are led to
    // the same cells. Counts add up, so a second call would count twice.
    CountShortRuns(closedImage, &CTextureCell::closedShortRuns);
}

std::vector<CTextureCell> CTextureGrid::CellsThatAreNotClean() const
{
    std::vector<CTextureCell> cells;
    std::copy_if(cells_.begin(), cells_.end(), std::back_inserter(cells),
                 [](const CTextureCell& cell) { return cell.Grade() != CellGrade::Clean; });
    return cells;
}

void CTextureGrid::CountSpecks(const CRLEImage& image)
{
    const int side = scale_.cellSize;
    std::vector<std::vector<CRect>> specksOfCell(cells_.size());
    for (const CConnectedArea& area : ExtractConnectedAreas(image).areas) {
        if (!scale_.speck.Admits(area))
            continue;
        // A speck goes to each cell its rectangle touches: with a side of 100, columns 98 to 103
        // belong to cells 0 and 1.
        for (int row = area.rect.top / side; row * side < area.rect.bottom; ++row)
            for (int column = area.rect.left / side; column * side < area.rect.right; ++column)
                specksOfCell[IndexOf(column, row)].push_back(area.rect);
    }
    for (std::size_t i = 0; i < cells_.size(); ++i)
        cells_[i].specks = CountScatteredSpecks(cells_[i].rect, specksOfCell[i]);
}

void CTextureGrid::CountShortRuns(const CRLEImage& image, int CTextureCell::*counter)
{
    const int side = scale_.cellSize;
    for (const CRLERow& row : image.Rows()) {
        CTextureCell* cell = &cells_[IndexOf(0, row.y / side)];
        int cellEnd = side;
        int start = 0;
        // A stretch that reaches the next cell counts for neither.
        const auto countStretchTo = [&](int end) {
            if (end < cellEnd)
                cell->*counter += end - start <= scale_.shortLength;
            // Moves on past each cell border that the stretch reaches, possibly several. A stretch
            // that ends exactly on the border moves on too, so that the next one starts in the new
            // cell.
            for (; end >= cellEnd; cellEnd += side)
                ++cell;
            start = end;
        };
        for (const CRLERun run : row) {
            // A run at column 0 has no white before it, and an empty stretch would count as a
            // short one.
            if (run.start > 0)
                countStretchTo(run.start);
            countStretchTo(run.end);
        }
        if (start < image.Width())
            countStretchTo(image.Width());
    }
}

} // namespace Kestrel
