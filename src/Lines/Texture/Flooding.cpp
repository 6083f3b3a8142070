/*
 * Measures how ragged print is, and thickens strokes so that small holes and notches fill.
 * Raggedness weighs the concave corners against the black area and the letter height. Flooding
 * dilates the image, then smooths it along its rows and, transposed, along its columns with the
 * same code.
 */
#include "Lines/Texture/Flooding.h"

#include <algorithm>

namespace Kestrel {

namespace {

// The raggedness above which print is of each porosity.
struct CRaggednessLimits {
    double doubtful;
    double porous;
};
constexpr CRaggednessLimits PrintLimits{ .doubtful = 5.0, .porous = 6.5 };
constexpr CRaggednessLimits DotMatrixLimits{ .doubtful = 3.5, .porous = 5.0 };

// Drops the short runs that sit on a longer run of one neighbouring row and touch nothing in the other.
CRLEImage RemoveRunBumps(const CRLEImage& image, int maxLength)
{
    CRLEImageBuilder builder(image.Width());
    const CRLERun* above = EmptyRLERow;
    for (const CRLERow& row : image.Rows()) {
        const CRLERun* below = row.y + 1 < image.Height() ? row.data() + row.size() + 1 : EmptyRLERow;
        for (const CRLERun run : row) {
            while (above->UnsignedEnd() < run.start)
                ++above;
            while (below->UnsignedEnd() < run.start)
                ++below;
            // Ends are exclusive, so a run that ends where this one starts touches it at a corner
            // and is not skipped above. `opposite` is thus the first run that could touch, and
            // must begin past `run.end`.
            const auto sitsOn = [run](CRLERun base, CRLERun opposite) {
                return base.start < run.start && base.end > run.end && opposite.start > run.end;
            };
            if (run.Length() > maxLength || !(sitsOn(*below, *above) || sitsOn(*above, *below)))
                builder.AddRun(run.start, run.end);
        }
        builder.EndRow();
        above = row.data();
    }
    return builder.Build();
}

CRLEImage SmoothRows(const CRLEImage& image, int amount)
{
    // Bumps go first: with an amount of 2, two bumps of 3 pixels and a gap of 1 would close into a
    // run of 7, beyond the limit of 4.
    CRLEImage smooth = RemoveRunBumps(image, 2 * amount);
    smooth.CloseGaps(amount);
    return smooth;
}

} // namespace

Porosity ClassifyPorosity(const CRLEImage& image, int xHeight, Vsk::rational pixelSize, bool isDotMatrix)
{
    // An x-height of 20 sets a floor of 200, so that a nearly blank image does not seem ragged.
    const int area = std::max({ xHeight * xHeight / 2, image.GetTotalBlackPixelCount(), 1 });
    const double raggedness = pixelSize.ToDouble() * xHeight * image.CalculatePerimeter().concaveCorners / area;
    const CRaggednessLimits& limits = isDotMatrix ? DotMatrixLimits : PrintLimits;
    if (raggedness > limits.porous)
        return Porosity::Porous;
    return raggedness > limits.doubtful ? Porosity::Doubtful : Porosity::Solid;
}

CFloodedImage Flood(const CRLEImage& image, Vsk::rational pixelSize)
{
    const int amount = pixelSize.Ceil();
    CRLEImage dilated = image.DilateVertically(amount);
    dilated.DilateRight(amount);
    const CRLEImage columns = SmoothRows(dilated, amount).Transpose();
    return { SmoothRows(columns, amount).Transpose().Crop(image.Rect()), amount };
}

} // namespace Kestrel
