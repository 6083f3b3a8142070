// Finds the objects of a page that lie near a rectangle. Two grids, half a cell apart, index them.
#pragma once

#include <Kestrel/Rect.h>

#include <vector>

namespace Kestrel {

// Ascending.
using CObjectIndexSet = std::vector<int>;

class CObjectsMapBodyGrid {
public:
    CObjectsMapBodyGrid() = default;
    CObjectsMapBodyGrid(const CRect& bounds, CPoint cellSize);

    // The columns and rows that a rectangle inside the bounds meets.
    CRect CellsOf(const CRect& rect) const;
    void Add(int index, const CRect& rect);
    CObjectIndexSet Collect(const CRect& cells) const;

private:
    CRect bounds_;
    CPoint cellSize_;
    int columnCount_ = 0;
    std::vector<CObjectIndexSet> cells_;
};

class CObjectsMapBody {
public:
    CObjectsMapBody() = default;
    // The objects are sorted by their tops, and are known by their indices.
    CObjectsMapBody(const CRect& bounds, std::vector<CRect> objects);

    // All the objects that meet the rectangle inside the bounds, and perhaps some that lie within a cell of it.
    CObjectIndexSet FindObjects(const CRect& rect) const;

private:
    CObjectIndexSet Scan(const CRect& query) const;

    CRect bounds_;
    std::vector<CRect> objects_;
    CObjectsMapBodyGrid grid_;
    CObjectsMapBodyGrid staggeredGrid_;
};

} // namespace Kestrel
