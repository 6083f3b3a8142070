// Gray openings that remove thin dark detail before binarization: a pixel keeps its darkness only as far as some shape
// of neighbours is as dark. They leave the outermost columns alone.
#pragma once

#include "Images/Gray/GrayImage.h"

namespace Kestrel {

// Four neighbours that follow each other around the pixel.
void OpenGrayHalfRing(CGrayImage& image);
// Five neighbours that follow each other around the pixel.
void OpenGrayFiveRing(CGrayImage& image);
// Any four of the eight neighbours.
void OpenGrayRank4(CGrayImage& image);
// A horizontal or vertical line of three pixels through the pixel.
void OpenGrayLines(CGrayImage& image);

} // namespace Kestrel
