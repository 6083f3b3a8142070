// Between the pixels of a block's image and those of a line, which may be scaled, stretched and sheared.
#pragma once

#include "Images/Scaling.h"
#include "Lines/Line.h"
#include "TextLayer/Glyph.h"

namespace Kestrel {

class CLineFrame {
public:
    CLineFrame(const CLine& line, CPoint origin) : params_(line.Params()), origin_(origin) {}
    // Of a line that has been matched.
    explicit CLineFrame(const CLine& line) : CLineFrame(line, line.LayerMatch().origin) {}

    int ToColumn(int x) const
    {
        return ((ScaleByShift(x, params_.scaleShift) - origin_.x) * params_.horizontalScale).Round();
    }
    int ToRow(int y) const { return ScaleByShift(y, params_.scaleShift) - origin_.y; }

    int ToPageX(int column) const
    {
        return ScaleByShift((column / params_.horizontalScale).Round() + origin_.x, -params_.scaleShift);
    }
    int ToPageY(int row) const { return ScaleByShift(row + origin_.y, -params_.scaleShift); }
    CRect ToPage(const CRect& rect) const
    {
        return { ToPageX(rect.left), ToPageY(rect.top), ToPageX(rect.right), ToPageY(rect.bottom) };
    }
    double ToPageWidth(int columns) const
    {
        return std::ldexp(columns, -params_.scaleShift) / params_.horizontalScale.ToDouble();
    }

private:
    const CLineParams& params_;
    CPoint origin_;
};

// Where the image of a line begins, at its own scale. A slanted line is taken at the row where its letters lie over the
// middles of their boxes.
CPoint FindLineOrigin(const CLine& line, std::span<const CXGlyph> glyphs);

} // namespace Kestrel
