// Where a line stands and how it is printed. The page driver fills one record for each line; a hypothesis copies it,
// changes a few fields and builds a new line from it. Lengths are pixels of the line's image, after it was scaled.
#pragma once

#include "Platform/Vsk/Rational.h"

#include <Kestrel/Rect.h>
#include <Kestrel/TextType.h>

#include <optional>

namespace Kestrel {

enum class LineFlag : std::uint32_t {
    WholeLine = 0x1,      // cut from the page, not made of a piece of another line
    SinglePiece = 0x2,    // its spaces do not divide it
    JoinsNext = 0x4,      // no word space follows its text
    MayBeMatrix = 0x8,    // normal text that may turn out to be dot-matrix print,
    MayBeOcrA = 0x10,     // OCR-A
    MayBeGothic = 0x20,   // or Gothic
    HasSolidBlock = 0x40, // a large black area lies across it
    Flooded = 0x80,       // the dots of dot-matrix print were joined
    FirstInBlock = 0x100,
    LastInBlock = 0x200,
    InvertedImage = 0x400,
    Retouched = 0x800, // a hypothesis has changed the ink, as by removing an underline
    Derived = 0x1000,  // a hypothesis made it
    VerticalCjk = 0x2000,
};
using LineFlags = Vsk::CFlags<LineFlag>;

struct CLineParams {
    int lineNumber = 1;         // on the page, from 1
    int previousLineNumber = 0; // of the last line before it that had a piece
    int block = 0;
    // The image's corner on the page.
    int left = 0;
    int top = 0;
    int baseLine = 0; // a row of the image; positive
    int xHeight = 0;  // positive
    // The rows that the neighbouring lines leave to this one.
    int bodyTop = 0;
    int bodyBottom = 0;
    Vsk::rational resolution = 300;
    Vsk::rational scale = 1;           // against the page
    Vsk::rational horizontalScale = 1; // what a hypothesis has stretched it by
    int strokeOffset = 0;              // what a hypothesis has thinned the strokes by; negative when it thickened them
    LineFlags flags;
    int scaleShift = 0;    // the power of two that the page driver scaled it by
    CPoint scanResolution; // before the host made the pixels square
    std::optional<int> pitchHint;
    TextTypes textType;
    int binarizationLevel = 0; // of the top-level line image

    // For a line over a part of this line's image that has its corner at the offset.
    void MoveImage(CPoint offset)
    {
        left += offset.x;
        top += offset.y;
        baseLine -= offset.y;
        bodyTop -= offset.y;
        bodyBottom -= offset.y;
    }
};

} // namespace Kestrel
