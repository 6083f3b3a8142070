/*
 * Turns images by quarter turns, each built from a transposition and a mirroring, and carries the
 * metrics of a cell along.
 */
#include "Images/Cell/ImageRotations.h"

namespace Kestrel {

Rotation InvertRotation(Rotation rotation)
{
    if (rotation == Rotation::Clockwise)
        return Rotation::CounterClockwise;
    return rotation == Rotation::CounterClockwise ? Rotation::Clockwise : rotation;
}

CRLEImage RotateImage(CRLEImage image, Rotation rotation)
{
    switch (rotation) {
    case Rotation::Clockwise:
        // Mirroring after the transposition turns clockwise, before it counterclockwise; the half
        // turn is two clockwise turns.
        image = image.Transpose();
        image.MirrorHorizontally();
        return image;
    case Rotation::HalfTurn:
        return RotateImage(RotateImage(std::move(image), Rotation::Clockwise), Rotation::Clockwise);
    case Rotation::CounterClockwise:
        image.MirrorHorizontally();
        return image.Transpose();
    case Rotation::None:
        break;
    }
    return image;
}

CMetricImage RotateMetricImage(const CMetricImage& cell, Rotation rotation)
{
    CMetricImageOptions options{ .lineGeometry = cell.lineGeometry, .scaleFactor = cell.scaleFactor };
    int baseLineOffset = cell.baseLineOffset;
    int baseColumn = cell.baseColumn;
    if (rotation == Rotation::Clockwise || rotation == Rotation::CounterClockwise) {
        // Without a base column the base line offset serves for both, so the turned cell still has
        // a base line.
        baseLineOffset = cell.baseColumn == CMetricImage::Unset ? cell.baseLineOffset : cell.baseColumn;
        baseColumn = cell.baseLineOffset;
        options.lineGeometry.isVerticalLine = !cell.lineGeometry.isVerticalLine;
    }
    const CRLEImage image = RotateImage(cell.image, rotation);
    CMetricImage rotated(image, image.Rect(), baseLineOffset, cell.xHeight, options);
    rotated.baseColumn = baseColumn;
    return rotated;
}

Vsk::CPtr<CRecognizerImage> RotateRecognizerImage(const CMetricImage& cell, Rotation rotation)
{
    // Without a turn the cell is passed on with its place in the line, whereas RotateMetricImage
    // would move it to the origin.
    return Vsk::MakeObject<CRecognizerImage>(rotation == Rotation::None ? cell : RotateMetricImage(cell, rotation));
}

} // namespace Kestrel
