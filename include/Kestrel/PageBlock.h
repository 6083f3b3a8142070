// A block of text as the host's layout analysis found it. All coordinates are those of the page image.
#pragma once

#include <Kestrel/PageImage.h>
#include <Kestrel/RecognizedText.h>
#include <Kestrel/RecognizerParams.h>

#include <optional>
#include <vector>

namespace Kestrel {

// The line is read from the rows [top, bottom) of the block's area, between its limits. These may overlap those of the
// lines before and after it, whose ink is left out.
struct CBlockLine {
    static constexpr int NoLeftLimit = 0;
    static constexpr int NoRightLimit = 0x7FFF;

    int top = 0;
    // The first row of the letter x, and the row after its last. The case of every letter depends on them.
    int meanLine = 0;
    int baseLine = 0;
    int bottom = 0;
    int leftLimit = NoLeftLimit;
    int rightLimit = NoRightLimit;
    // Its last word does not continue on the next line.
    bool isClosed = false;
    // Beyond a limit stands another part of the same line, so the lines before and after are not above and below it.
    bool isBounded = false;
    // The letter pitch, when the host knows it.
    std::optional<int> letterPitch;

    int XHeight() const { return baseLine - meanLine; }
    CRect Rect() const { return { leftLimit, top, rightLimit, bottom }; }
};

// A printed rule that touches the block.
struct CBlockSeparator {
    enum class Style { Solid = 1, Dotted };

    CRegion area;
    int thickness = 1;
    Style style = Style::Solid;
};

// Something that is not text and lies over the block, such as a tint.
struct CBlockObject {
    CRegion area;
    // 0 to 3; the two values measure its grain.
    int kind = 0;
    int firstValue = 0;
    int secondValue = 0;
    // It counts only in an image that is inverted likewise.
    bool isInverted = false;
};

// A large initial, and the index of the line that it begins.
struct CBlockDropCap {
    CRegion area;
    int line = 0;
    // White on a black panel.
    bool isInverted = false;
    // The letter may fill only a small part of the area.
    bool hasWideMargins = false;
};

enum class BlockFlag : uint32_t {
    // Strong dark print on light paper without stains, tints or shadows, so that a simple threshold parts the two.
    CleanPaper = 0x2,
    Vertical = 0x4,
    GrayInFastMode = 0x8
};

// The way that text runs on the page.
enum class TextDirection { Right, Down, Left, Up };

// The part of the page that an image shows. Only a page with a text layer needs it.
struct CImagePlacement {
    // The top left corner of that part.
    CPoint origin;
    // The image is turned so that text which runs this way on the page is upright.
    TextDirection direction = TextDirection::Right;
};

struct CPageBlock {
    // Must outlive the recognition. All the blocks of a page have one resolution.
    const IPageImageSource* image = nullptr;
    CRegion area;
    // What IRecognizerSession::RegisterParams returned.
    int paramsId = 0;
    // In reading order.
    std::vector<CBlockLine> lines;

    BlockKind kind = BlockKind::Text;
    Vsk::CFlags<BlockFlag> flags;
    std::vector<CBlockSeparator> horizontalSeparators;
    std::vector<CBlockSeparator> verticalSeparators;
    std::vector<CBlockObject> objects;
    std::vector<CBlockDropCap> dropCaps;
    CImagePlacement placement;

    // The result.
    CBlockText text;
};

} // namespace Kestrel
