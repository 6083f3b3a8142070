// A straight stroke of a character: a turned rectangle in line coordinates, with the ink that it covers.
#pragma once

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

// The columns [start, end) of a row.
struct CRowSpan {
    int start = 0;
    int end = 0;

    bool IsEmpty() const { return start >= end; }
    bool operator==(const CRowSpan&) const = default;
};

struct CImageStick {
    static constexpr double UndefinedWidth = -1;

    // The centre.
    double x = 0;
    double y = 0;
    int angle = 0;
    // Both sizes of the rectangle run between the centres of its outermost pixels.
    double boxWidth = UndefinedWidth;
    double length = 0;
    // The ink per unit of length, and its largest extent across the stroke.
    double width = 0;
    double maxWidth = 0;
    // The cell cut to the stick. Empty when a search found no stick, null when there was no search.
    Vsk::CPtr<CRecognizerImage> image{};

    bool IsDefined() const { return boxWidth != UndefinedWidth; }

    // These refuse an undefined stick.
    double GetX() const { return Defined().x; }
    double GetY() const { return Defined().y; }
    int GetAngle() const { return Defined().angle; }
    double GetBoxWidth() const { return Defined().boxWidth; }
    double GetWidth() const { return Defined().width; }
    double GetMaxWidth() const { return Defined().maxWidth; }
    double GetLength() const { return Defined().length; }
    CRowSpan GetRowSpan(int row) const;

    const Vsk::CPtr<CRecognizerImage>& GetImage() const;
    // Makes the stick undefined and its image, if it has one, empty.
    void Reset();
    // By the rectangle alone.
    bool operator==(const CImageStick& other) const;

private:
    const CImageStick& Defined() const
    {
        CheckInterpreterArgument(IsDefined(), "Stick is undefined.");
        return *this;
    }
};

} // namespace Kestrel
