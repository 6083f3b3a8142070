// Images written as rows of '#' and '.', and ways to look at an image when a test fails.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

#include <iosfwd>
#include <string>

namespace Kestrel {

// Anything but '.' and ' ' is black. The longest row gives the width.
CRLEImage Picture(const std::vector<std::string>& rows);
inline CRLEImage Picture(std::initializer_list<const char*> rows)
{
    return Picture(std::vector<std::string>(rows.begin(), rows.end()));
}
std::vector<std::string> RowsOf(const CRLEImage& image);

// Black where `isBlack(x, y)` holds.
template <class IsBlack>
CRLEImage PictureWhere(int width, int height, IsBlack isBlack)
{
    CRLEImageBuilder builder(width);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (isBlack(x, y))
                builder.AddRun(x, x + 1);
        }
        builder.EndRow();
    }
    return builder.Build();
}

CRLEImage PictureOfRects(int width, int height, const std::vector<CRect>& rects);
// Blots of all sizes; the same for the same seed on every machine.
CRLEImage RandomPicture(int width, int height, unsigned seed);

// GoogleTest finds this one by itself.
void PrintTo(const CRLEImage& image, std::ostream* stream);

// As PBM, PGM and PPM, which any image viewer opens.
void DumpImage(const CRLEImage& image, const std::string& path);
void DumpImage(const CGrayImage& image, const std::string& path);
void DumpImage(const CColorImage& image, const std::string& path);

} // namespace Kestrel
