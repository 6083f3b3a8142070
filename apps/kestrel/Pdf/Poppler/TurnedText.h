// Text that runs another way than across the page, such as the label of an axis or a watermark.
#pragma once

#include "Pdf/Poppler/DeviceSpace.h"

namespace Kestrel {

// The way that text runs, clockwise from left to right, in steps so small that letters of one course are parallel. The
// usual angles, such as 45 degrees, lie in the middle of theirs.
constexpr int CoursesPerQuarter = 156;

int FindCourse(CVector along);

// As on a skewed scan: such text is drawn with what is level.
constexpr bool IsNearlyLevel(int course)
{
    constexpr int MostSkewed = 9;
    return -MostSkewed <= course && course <= MostSkewed;
}

struct CTurnedText {
    int course = 0;
    int glyphCount = 0;
    // On the page when it is turned so that the text runs across.
    CRect bounds;

    void AddGlyph(const CRect& place, int size);
    // To what lies on the page.
    void Crop(CPoint pageSize);
    // Lays the page so that the device shows the bounds.
    void ShowOn(GfxState& state) const;
    // From the picture that the device has made of the bounds.
    CRect ToPage(const CRect& part) const;
};

} // namespace Kestrel
