// The outline of a glyph as closed curves, with y pointing up and the base line at y = 0.
#pragma once

#include <vector>

namespace Kestrel {

struct COutlinePoint {
    float x = 0;
    float y = 0;
};

struct COutlineBox {
    float left = 0;
    float bottom = 0;
    float right = 0;
    float top = 0;

    float Width() const { return right - left; }
    float Height() const { return top - bottom; }
};

struct COutline {
    std::vector<COutlinePoint> points;
    std::vector<char> pointKinds; // FreeType's curve tags
    std::vector<short> contourEnds;
    float advance = 0;

    COutlineBox GetBox() const;
    std::vector<COutline> SplitContours() const;

    void Move(float dx, float dy);
    void Scale(float xFactor, float yFactor);
    // Leans the glyph to the right by `slant` units of x for each unit of y.
    void Shear(float slant);
    void Rotate(float radians);

    // Adds another glyph with its origin at x, and advances to its end.
    void Append(const COutline& other, float x);
    void AddPolygon(const std::vector<COutlinePoint>& corners);
    void AddRectangle(const COutlineBox& box);
    void AddDisc(COutlinePoint centre, float radius);
};

} // namespace Kestrel
