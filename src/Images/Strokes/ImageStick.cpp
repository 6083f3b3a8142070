/*
 * Turns the rectangle of a stick into pixel columns, row by row, and handles its undefined state.
 * A row span is computed in 1/1024 of a pixel: first the strip around the axis, then the cut at
 * the two ends.
 */
#include "Images/Strokes/ImageStick.h"

#include <cmath>

namespace Kestrel {

namespace {

constexpr int One = CFixedNumber::One;

int64_t Truncate(double value)
{
    return static_cast<int64_t>(value);
}

// The columns from the lesser to the greater of two places that are given in 1/1024 of a pixel.
CRowSpan SpanBetween(int64_t one, int64_t other)
{
    const auto toColumn = [](int64_t place) {
        // A sine near zero throws places far out; half the range of int leaves room for the 1
        // added below.
        return static_cast<int>(std::clamp<int64_t>(Vsk::RoundDivide(place, One), INT_MIN / 2, INT_MAX / 2));
    };
    return { toColumn(std::min(one, other)), toColumn(std::max(one, other)) + 1 };
}

} // namespace

CRowSpan CImageStick::GetRowSpan(int row) const
{
    const int sine = GetSine(NormalizeAngle(GetAngle()));
    const int cosine = GetCosine(NormalizeAngle(angle));

    CRowSpan span{ INT_MIN, INT_MAX };
    if (sine != 0) {
        // Dividing by the sine turns a width across the axis into one along the row. An upright
        // stick at x = 10 with a box width of 4 covers the columns 8 to 12, so [8, 13).
        const int64_t inverse = One * One / sine;
        const int64_t axis = Truncate(sine * x) - Truncate(cosine * y) + int64_t{ cosine } * row;
        const int64_t halfWidth = Truncate(boxWidth * One / 2);
        span = SpanBetween(((axis - halfWidth) * inverse) >> CFixedNumber::FractionBits,
                           ((axis + halfWidth) * inverse) >> CFixedNumber::FractionBits);
    } else if (std::abs(y - row) > boxWidth / 2) {
        return {};
    }

    // A flat stick is cut off at columns and a steep one at rows, so the ends of an oblique stick
    // are not square to its axis.
    if (std::abs(cosine) > std::abs(sine)) {
        const int64_t halfLength = Truncate(cosine * length) / 2;
        const CRowSpan ends = SpanBetween(Truncate(x * One) - halfLength, Truncate(x * One) + halfLength);
        span = { std::max(span.start, ends.start), std::min(span.end, ends.end) };
    } else if (Truncate(std::abs(row - y) * One) - Truncate(std::abs(sine) * length) / 2 >= One / 2) {
        return {};
    }
    return span.IsEmpty() ? CRowSpan() : span;
}

const Vsk::CPtr<CRecognizerImage>& CImageStick::GetImage() const
{
    CheckInterpreterArgument(static_cast<bool>(image), "Stick has no image.");
    return image;
}

// The angle stays. An image with ink is replaced and not cleared, so others that hold it keep its
// ink.
void CImageStick::Reset()
{
    *this = { .angle = angle, .image = image && !image->IsEmpty() ? image->CreateEmptyCopy() : image };
}

bool CImageStick::operator==(const CImageStick& other) const
{
    if (!IsDefined() || !other.IsDefined())
        return IsDefined() == other.IsDefined();
    return length == other.length && boxWidth == other.boxWidth && angle == other.angle && x == other.x && y == other.y;
}

} // namespace Kestrel
