// Features and difference patterns read a cell in the form that their patterns were made from. An inspector hides
// which.
#pragma once

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

class IImageInspector {
public:
    virtual const CRLEImage& GetImage(const CRecognizerImage& cell) const = 0;
    virtual const CRLEImage& GetTransposedImage(const CRecognizerImage& cell) const = 0;
    // The frame that the image sits in.
    virtual Vsk::CSize GetImageSize(const CRecognizerImage& cell) const = 0;
    // From the coordinates of the image to those of the cell's own image.
    virtual Vsk::CRect MapRect(const CRecognizerImage& cell, const Vsk::CRect& rect) const = 0;

    // The image is centred in its frame.
    Vsk::CPoint GetImageOffset(const CRecognizerImage& cell) const;
    const CRLEImage& GetOriginalImage(const CRecognizerImage& cell) const { return cell.GetImage(); }

protected:
    ~IImageInspector() = default;
};

// Shows the cell as it is.
const IImageInspector& OriginalImageInspector();
// Shows the cell's grapheme image.
const IImageInspector& OmnifontImageInspector();

} // namespace Kestrel
