// The door to the text layer that may come with a page: what the glyphs on a line tell those who binarize, cut and
// read it. A line without such glyphs has no ILineLayer.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Lines/Binarization/LineLevels.h"
#include "Platform/Vsk/Setup.h"

#include <Kestrel/Object.h>

namespace Kestrel {

class CGridSet;
class CImageRecognizer;
class CLine;
class CRecResult;
struct CGap;

// Letters that touch are cut where the layer says, and the layer may vouch for characters outside the alphabets.
extern const Vsk::CCacheSetup<bool> RelayOnXText;

// The columns [start, end] of a line, in which it may be cut between two glyphs.
struct CCutZone {
    static constexpr int None = -1;

    int start = 0;
    int end = 0;
    // The glyphs on its two sides.
    int before = None;
    int after = None;
    // A gap that holds the whole of the glyph `hintGlyph`; without such a glyph, the gap between two fonts.
    int hintGap = None;
    int hintGlyph = None;
    // The column of the origin of the glyph after it.
    int origin = 0;
    bool isInsideRun = false;
};

// How a line lies over the layer.
struct CLayerMatch {
    // Where its image begins on the page, at the scale of the line.
    CPoint origin;
    std::vector<CCutZone> zones;
};

// One way in which a glyph of a font has been read.
struct CLayerReading {
    int confidence = 0;
    GridId grapheme = NoGrid;
    // A reading whose text is unknown has a single zero.
    std::u16string text;
    bool isSmallCaps = false;
    bool isReshaped = false;
    // It was taken from the layer's code, of a font that had not proved sound, before the glyph was read.
    bool isGuess = false;
    std::optional<int> attribute;
    // What the layer says that the glyph is.
    char16_t layerCode = 0;
    int count = 0;
};

class ILineLayer : public Vsk::IObject {
public:
    // Nothing when the glyphs are not where their colours say.
    virtual std::optional<CLineLevels> Binarize(const CGrayImage& image, const CLineImageInfo& info) const = 0;

    // These two mark the gaps, which are the line's own: before its spaces are looked for, and after.
    virtual CLayerMatch Match(const CLine& line, std::vector<CGap>& gaps) = 0;
    virtual void AdjustSpaces(const CLine& line, std::vector<CGap>& gaps) = 0;

    // Whether what lies in these columns, or in this cell, is text however small it is.
    virtual bool HasTextBetween(const CLine& line, int left, int right) const = 0;
    virtual bool HasGlyphForCell(const CLine& line, const CRect& cell, int gapAfter) = 0;

    // Adds what is known of the cell's glyph to the result, and returns the index of its best variant.
    virtual std::optional<int> ClassifyCell(CImageRecognizer& cell, const CGridSet& allowed, CRecResult& result) = 0;
    virtual void LearnFromCell(const CImageRecognizer& cell, const CLayerReading& reading) = 0;
    // The glyph of a recognition variant has been read as this character, which is therefore not its font's space.
    virtual void NoteCharacter(std::uint64_t textLayerId, char16_t character) = 0;

    // Something is known of some glyph of the document.
    virtual bool HasReadings() const = 0;
    // Of the glyph that a recognition variant names; the most confident first.
    virtual std::vector<const CLayerReading*> GetReadings(std::uint64_t textLayerId) const = 0;
    // These take CImageRecognizer::layerGlyph. One that only a code speaks for is unknown if the font's are mostly
    // wrong.
    virtual bool IsGlyphKnown(int glyph) const = 0;
    // The codes of a trusted font have always agreed with its shapes.
    virtual bool IsFontTrusted(int glyph) const = 0;
    virtual std::optional<bool> IsFontSlanted(int glyph) const = 0;
};

// Current while the lines of a block are cut from a page that has a text layer.
class IBlockLayer {
public:
    // Null when no glyph lies on the line.
    virtual Vsk::CPtr<ILineLayer> SelectGlyphs(const CLineImageInfo& line) = 0;

protected:
    ~IBlockLayer() = default;
};

} // namespace Kestrel
