// The input picture made fit for layout analysis: bilevel, nearly level, and with letters large enough to be read.
#pragma once

#include "Layout/Ideographs/WritingDirection.h"
#include "Layout/Picture/Bend.h"
#include "Layout/Picture/Print.h"

#include <optional>

namespace Kestrel {

// How a scan was made of the input picture: turned about its middle, and enlarged.
struct CScanTransform {
    CRect input;
    CRect scan;
    // Its text runs in columns, so it was first laid on its left side.
    bool isSetInColumns = false;
    double angle = 0; // of the input's lines, clockwise
    double scale = 1;
    // Taken out after turning and enlarging.
    CBend bend{};
    // Where the input begins, if it was cut out of a page.
    CPoint origin{};

    CRect ToPicture(const CRect& rect) const;
};

struct CScan {
    // The picture may have any depth.
    explicit CScan(PIX* picture, Lettering lettering = Lettering::Cased);

    CScanTransform transform;
    // Its slope is slight. Turning a picture blurs it, so that is taken out letter by letter.
    CPrint print;
    // With an even white background; null for a bilevel picture.
    CPix gray;
    int threshold = 0; // a darker pixel is ink
    // The running head and the folio of a page that is set in columns, in the input picture. They are no part of the
    // scan.
    CMarginLines marginLines;

private:
    // Returns the bilevel picture, which is needed only where there is no gray one.
    CPix BringOutPrint(const CPix& picture);
    CBilevelPicture Binarize(const CPix& picture);
    CBilevelPicture InvertPanels(CBilevelPicture bilevel);
    CBilevelPicture LayColumnsOnTheirSide(CBilevelPicture bilevel);
    // The print that has been found so far tells whether another picture of the page would be easier to read. If so,
    // each of these makes that picture, and finds the print in it.
    void KeepMoreLettersWhole();
    void EnlargeAndTurn(const CPix& bilevel);
    void Straighten();
    bool HasWord() const;

    Lettering lettering_;
};

} // namespace Kestrel
