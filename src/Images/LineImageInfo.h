// What line extraction knows about a text line: its guide rows, and the rules and objects that get in its way.
#pragma once

#include <Kestrel/Rect.h>
#include <Kestrel/TextType.h>

#include <optional>
#include <vector>

namespace Kestrel {

// A vertical rule that crosses a line.
struct CLineSeparator {
    enum class Position { LeftEnd, RightEnd, Inside };

    int left = 0;
    int right = 0;
    int thickness = 0;
    // It reaches no further than this line, so it may just as well be one of its letters.
    bool isConfined = false;
    Position position = Position::Inside;
};

// From the lightest to the heaviest. The grains of TouchingSpecks meet at their corners.
enum class TextureKind { Specks, TouchingSpecks, Screen, DenseScreen };

// A patch of texture over a line.
struct CLineObject {
    CRect rect;
    TextureKind kind = TextureKind::Specks;
    // The pixel count and the longer side of the texture's grains.
    int grainWeight = 0;
    int grainSize = 0;
};

// A line of a block, in the coordinates of the page.
struct CBlockLineInfo {
    static constexpr int NoLeftLimit = 0;
    static constexpr int NoRightLimit = 0x7FFF;

    int baseLine = 0;
    int meanLine = 0;
    int bottom = 0;
    int top = 0;
    int leftLimit = NoLeftLimit;
    int rightLimit = NoRightLimit;
    std::vector<CLineSeparator> verticalSeparators;
    std::vector<CLineObject> objects;
    // Rules that reach into the line from above and below; empty without such a rule.
    CRect upperIntrusion;
    CRect lowerIntrusion;
    // A rule covers the line, so there is nothing to read.
    bool hasEmptyImage = false;
    // The columns that the block's area leaves to the line.
    int extentLeft = 0;
    int extentRight = 0;
    bool isBounded = false;
    std::optional<int> letterPitch;

    int XHeight() const { return baseLine - meanLine; }
};

struct CNeighbourLine {
    // The guide row that faces this line: the base line of the line above, the mean line of the one below.
    int row = 0;
    int xHeight = 0;
};

// Goes with the image of a line. All its coordinates count from the first pixel of that image.
struct CLineImageInfo : CBlockLineInfo {
    // Where that pixel lies on the page.
    CPoint origin;
    TextTypes textType;
    std::optional<CNeighbourLine> previousLine;
    std::optional<CNeighbourLine> nextLine;

    struct CRows {
        int top = 0;
        int bottom = 0;
    };

    // The rows between the mean line and the base line in the line's image, as far as it has them.
    CRows BodyRows(int imageHeight) const;
    // Takes the record of a line from the coordinates of the page to those of the image that starts at `pixel`.
    void MoveOrigin(CPoint pixel);
    // Follows an image that was enlarged to twice its size.
    void Double();
};

} // namespace Kestrel
