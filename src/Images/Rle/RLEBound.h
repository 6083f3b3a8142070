// A cut through a run-length image from its top row to its bottom row, as between two letters. It may bend to stay on
// white, and it only ever moves to the right.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <memory>

namespace Kestrel {

enum class BoundOrder { Before = -1, Same = 0, After = 1, Crossing = 2 };

// The rows [first, end).
struct CRowRange {
    int first = 0;
    int end = 0;
};

// An image, and where its corner lies in the image that it was cut from.
struct CImageCutOut {
    CRLEImage image;
    int left = 0;
    int top = 0;
};

// A value that is cheap to copy. It keeps its image alive.
class CRLEBound {
public:
    // Where the cut crosses one row.
    struct CCrossing {
        // The first run that ends right of the cut, or the row's terminator. run[-1].end is the black left of the cut.
        const CRLERun* run;
        // The start of that run (32767 when there is none), or the cut's own column where it goes through the run.
        int x;
    };

    CRLEBound() = default;
    // The cut along the left edge.
    explicit CRLEBound(const CRLEImage& image);

    bool IsNull() const { return body_ == nullptr; }
    const CRLEImage& Image() const { return Body().image; }
    // The corridor: the rightmost black left of the cut and the leftmost black right of it. Left() > Right() if it
    // bends.
    int Left() const { return Body().left; }
    int Right() const { return Body().right; }
    // The cut goes through black, or the black on its two sides touches across it.
    bool TouchesBlack() const { return Body().touchesBlack; }
    std::span<const CCrossing> Crossings() const { return Body().rows; }

    // Moves to a white corridor that the caller has measured exactly, such as a gap of CGapFinder.
    void SetRange(int left, int right);
    // Becomes the straight cut at a column that is not left of Right().
    void AdvanceTo(int column);

    // Whether this cut lies before the leftmost white path of a corridor.
    bool IsBefore(int left, int right) const;
    bool IsNear(const CRLEBound& other, int tolerance) const;
    // Where this cut lies relative to the other.
    BoundOrder Compare(const CRLEBound& other) const;
    // Both ends equal the height when no row differs.
    CRowRange GetDifferingRows(const CRLEBound& other) const;
    // The black between this cut and one right of it. With `clipRows` only the rows in which they differ are taken, and
    // the image is null when there are none.
    CImageCutOut ExtractImageBetween(const CRLEBound& rightBound, bool clipRows) const;

    // Per column, of the black right of the cut: the height less its top row; 0 for an empty column.
    std::vector<int> CalculateUpperProfile() const;
    // Per column, of the black right of the cut: its bottom row plus one; 0 for an empty column.
    std::vector<int> CalculateLowerProfile() const;

private:
    struct CBody {
        CRLEImage image;
        int left = 0;
        int right = 0;
        bool touchesBlack = false;
        std::vector<CCrossing> rows;
    };

    const CBody& Body() const
    {
        VSK_ASSERT(body_ != nullptr);
        return *body_;
    }
    CBody& MutableBody();

    std::shared_ptr<CBody> body_;
};

} // namespace Kestrel
