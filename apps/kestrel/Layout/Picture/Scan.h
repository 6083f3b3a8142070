// The input picture made fit for layout analysis: bilevel, nearly level, and with letters large enough to be read.
#pragma once

#include "Layout/Ideographs/WritingDirection.h"
#include "Layout/Ink/Blob.h"
#include "Layout/PageScript.h"
#include "Layout/Picture/Bend.h"
#include "Layout/Picture/Rulings.h"

#include <optional>

namespace Kestrel {

// How a scan was made of the input picture: turned about its middle, and enlarged.
struct CScanTransform {
    CRect input;
    CRect scan;
    // Its text runs in columns, so it was first laid on its left side.
    bool isOnItsSide = false;
    double angle = 0; // of the input's lines, clockwise
    double scale = 1;
    // Taken out after turning and enlarging.
    CBend bend{};
    // Where the input begins, if it was cut out of a page.
    CPoint origin{};

    CRect ToInput(const CRect& rect) const;
};

struct CScan {
    // The picture may have any depth.
    explicit CScan(PIX* picture, Lettering lettering = Lettering::Cased);

    CRect rect;
    CScanTransform transform;
    std::vector<CBlob> blobs;
    // Those of a grid are no longer among the blobs.
    CRules rules;
    // With an even white background; null for a bilevel picture.
    CPix gray;
    int threshold = 0; // a darker pixel is ink
    // The skew that is left. Turning a picture blurs it, so a slight one is taken out letter by letter instead.
    double slope = 0;
    // None on a blank page, so where there is a size, there are blobs.
    std::optional<int> letterSize;
    // In the input picture. They are not part of a scan that lies on its side.
    CMarginLines marginLines;

private:
    // Each of these steps leaves the blobs of the bilevel picture that it returns.
    CPix BringOutPrint(const CPix& picture);
    CPix Binarize(const CPix& picture);
    CPix InvertPanels(CPix bilevel);
    CPix LayColumnsOnTheirSide(CPix bilevel);
    CPix KeepMoreLettersWhole(CPix bilevel);
    void EnlargeAndTurn(const CPix& bilevel);
    void Straighten();

    // Leaves the blobs that may be print, and measures them.
    void FindPrint(const CPix& bilevel);
    void TakeAwayRules();
    bool HasWord() const;

    Lettering lettering_;
};

} // namespace Kestrel
