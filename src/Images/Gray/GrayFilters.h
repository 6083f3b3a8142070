// Filters that prepare a gray image for binarization.
#pragma once

#include "Images/Gray/GrayImage.h"

namespace Kestrel {

// The kernel is a square of 2 * radius + 1 rows. Pixels without data stay so; as neighbours, they and the pixels beyond
// the edges count as the pixel itself.
CGrayImage ConvolveGrayImage(const CGrayImage& image, std::span<const int> kernel, int radius, int divisor);

// Openings remove thin dark detail: a pixel keeps its darkness only as far as some shape of neighbours is as dark.
// They leave the outermost columns alone.

// Four neighbours that follow each other around the pixel.
void OpenGrayHalfRing(CGrayImage& image);
// Five neighbours that follow each other around the pixel.
void OpenGrayFiveRing(CGrayImage& image);
// Any four of the eight neighbours.
void OpenGrayRank4(CGrayImage& image);
// A horizontal or vertical line of three pixels through the pixel.
void OpenGrayLines(CGrayImage& image);

} // namespace Kestrel
