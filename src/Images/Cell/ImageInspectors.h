// Features and difference patterns read a cell in the form that their patterns were made from. An inspector hides
// which.
#pragma once

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

struct CFrameSize {
    int width = 0;
    int height = 0;
};

class IImageInspector {
public:
    virtual const CRLEImage& GetImage(const CRecognizerImage& cell) const = 0;
    virtual const CRLEImage& GetTransposedImage(const CRecognizerImage& cell) const = 0;
    // The frame that the image sits in.
    virtual CFrameSize GetImageSize(const CRecognizerImage& cell) const = 0;
    // From the coordinates of the image to those of the cell's own image.
    virtual CRect MapRect(const CRecognizerImage& cell, const CRect& rect) const = 0;

    // The image is centred in its frame.
    CPoint GetImageOffset(const CRecognizerImage& cell) const;
    const CRLEImage& GetOriginalImage(const CRecognizerImage& cell) const { return cell.GetImage(); }

protected:
    ~IImageInspector() = default;
};

// Shows the cell as it is.
const IImageInspector& OriginalImageInspector();
// Shows the cell's grapheme image.
const IImageInspector& OmnifontImageInspector();
// Shows the cell's CJK adjusted image.
const IImageInspector& CjkImageInspector();

// The cell normalized as an ideograph, from which the CJK features are taken. Built once for a cell.
const CGraphemeImage& GetCjkAdjustedImage(const CRecognizerImage& cell);

} // namespace Kestrel
