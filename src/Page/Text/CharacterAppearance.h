// Measures how a character looks in the gray or colour image, for hosts that rebuild the page.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/StrokeThickness.h"

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// The part of an image that holds one character.
struct CCharacterPixels {
    const CGrayImage& gray;
    // May be null.
    const CColorImage& color;
    CRect rect;
    // The images have twice the resolution of the page.
    bool isUpscaled = false;
    // The darkness at which the character was binarized, from which a pixel is surely ink, and below which paper.
    int threshold = 0;
    int inkThreshold = 0;
    int paperThreshold = 0;
    // The darkness that the values 0 and 255 of `gray` had on the page.
    int lightest = 0;
    int darkest = 255;
};

void FillGrayProfile(const CCharacterPixels& pixels, CTextCharacter& record);
void FillCharacterColors(const CCharacterPixels& pixels, CTextCharacter& record);

// A bilevel character is black on white at every level. It was read at 2^scaleShift times the scale of the page.
void FillBilevelAppearance(CStrokeThickness stroke, int scaleShift, CTextCharacter& record);

} // namespace Kestrel
