#include "TextLayer/ObjectsMap.h"

#include "Platform/Vsk/Arithmetic.h"

#include <Kestrel/Errors.h>

#include <iterator>

namespace Kestrel {

namespace {

constexpr size_t MinObjectsForGrid = 8;
constexpr int HalfCellsPerSide = 40;
constexpr int MinHalfCell = 10;

void SortUnique(CObjectIndexSet& indices)
{
    std::ranges::sort(indices);
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
}

// The outermost row or column of a range of cells: `edge` names the side, and `opposite` the one across from it.
CRect Border(CRect cells, int CRect::*edge, int CRect::*opposite)
{
    cells.*opposite = cells.*edge + (cells.*opposite > cells.*edge ? 1 : -1);
    return cells;
}

} // namespace

CObjectsMapBodyGrid::CObjectsMapBodyGrid(const CRect& bounds, CPoint cellSize)
    : bounds_(bounds),
      cellSize_(cellSize),
      columnCount_(Vsk::CeilDivide(bounds.Width(), cellSize.x)),
      cells_(columnCount_ * Vsk::CeilDivide(bounds.Height(), cellSize.y))
{
}

CRect CObjectsMapBodyGrid::CellsOf(const CRect& rect) const
{
    VSK_ASSERT(!rect.IsEmpty() && bounds_.Contains(rect));
    const CRect inner = rect.Shifted(-bounds_.left, -bounds_.top);
    return { inner.left / cellSize_.x, inner.top / cellSize_.y, Vsk::CeilDivide(inner.right, cellSize_.x),
             Vsk::CeilDivide(inner.bottom, cellSize_.y) };
}

void CObjectsMapBodyGrid::Add(int index, const CRect& rect)
{
    const CRect cells = CellsOf(rect);
    for (int row = cells.top; row < cells.bottom; ++row)
        for (int column = cells.left; column < cells.right; ++column)
            cells_[row * columnCount_ + column].push_back(index);
}

CObjectIndexSet CObjectsMapBodyGrid::Collect(const CRect& cells) const
{
    CObjectIndexSet found;
    for (int row = cells.top; row < cells.bottom; ++row)
        for (int column = cells.left; column < cells.right; ++column)
            std::ranges::copy(cells_[row * columnCount_ + column], std::back_inserter(found));
    SortUnique(found);
    return found;
}

CObjectsMapBody::CObjectsMapBody(const CRect& bounds, std::vector<CRect> objects)
    : bounds_(bounds), objects_(std::move(objects))
{
    VSK_ASSERT(!bounds.IsEmpty() && std::ranges::is_sorted(objects_, {}, &CRect::top));
    if (objects_.size() < MinObjectsForGrid)
        return;

    const CPoint half{ std::max(MinHalfCell, bounds.Width() / HalfCellsPerSide),
                       std::max(MinHalfCell, bounds.Height() / HalfCellsPerSide) };
    grid_ = { bounds, half + half };
    staggeredGrid_ = { bounds | bounds.Shifted(-half.x, -half.y), half + half };
    for (int index = 0; index < std::ssize(objects_); ++index) {
        if (const CRect rect = objects_[index] & bounds; !rect.IsEmpty()) {
            grid_.Add(index, rect);
            staggeredGrid_.Add(index, rect);
        }
    }
}

CObjectIndexSet CObjectsMapBody::Scan(const CRect& query) const
{
    CObjectIndexSet found;
    for (int index = 0; index < std::ssize(objects_) && objects_[index].top < query.bottom; ++index)
        if (objects_[index].Intersects(query))
            found.push_back(index);
    return found;
}

CObjectIndexSet CObjectsMapBody::FindObjects(const CRect& rect) const
{
    const CRect query = rect & bounds_;
    if (query.IsEmpty())
        return {};
    if (objects_.size() < MinObjectsForGrid)
        return Scan(query);

    const CRect cells = grid_.CellsOf(query);
    const CRect staggered = staggeredGrid_.CellsOf(query);
    CObjectIndexSet found = grid_.Collect(cells.Inflated(-1, -1));
    // Where the query takes only the inner half of the cells at an edge, the other grid knows who lies in that half.
    const auto addBorder = [&](int CRect::*edge, int CRect::*opposite, bool isHalfTaken) {
        const CObjectIndexSet border = grid_.Collect(Border(cells, edge, opposite));
        const CObjectIndexSet half = isHalfTaken ? staggeredGrid_.Collect(Border(staggered, edge, opposite)) : border;
        std::ranges::set_intersection(border, half, std::back_inserter(found));
    };
    addBorder(&CRect::top, &CRect::bottom, cells.top != staggered.top);
    addBorder(&CRect::bottom, &CRect::top, cells.bottom == staggered.bottom);
    addBorder(&CRect::left, &CRect::right, cells.left != staggered.left);
    addBorder(&CRect::right, &CRect::left, cells.right == staggered.right);
    SortUnique(found);
    return found;
}

} // namespace Kestrel
