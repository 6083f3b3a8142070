// Binarizes a gray line by the colours of its glyphs: in each column, ink is the range of grays around the colour of
// the glyph there, whether the paper is lighter or darker.
#pragma once

#include "Images/LineImageInfo.h"
#include "Lines/Binarization/Thresholds.h"
#include "TextLayer/Glyph.h"

namespace Kestrel {

class CXStripBinarizer {
public:
    // There is at least one glyph. All three must outlive the binarizer.
    CXStripBinarizer(const CGrayImage& image, std::span<const CXGlyph> glyphs, const CLineImageInfo& line);

    // False when the colour of a glyph is not found where the glyph is.
    bool Binarize();
    CRLEImage CreateImage() const;
    // What lies between the glyphs is all lighter than they are.
    bool AreGapsLighter() const { return gapMaximum_ < glyphMinimum_; }
    // Leaves that out, from now on.
    CRLEImage CreateImageAboveGapLevel();
    Thresholds GetLowerBounds() const;

private:
    // Both ends belong to it.
    struct CInkRange {
        int lower;
        int upper;
    };
    class CHistogram;

    int Left(const CXGlyph& glyph) const { return glyph.box.left - originX_; }
    int Right(const CXGlyph& glyph) const { return glyph.box.right - originX_; }
    void FindInkColumns();
    bool IsFinalGlyph(size_t index) const;
    bool BinarizeGlyph(int left, int right, const CXGlyph& glyph);
    void BinarizeGap(int left, int right, const CXGlyph& neighbour);
    std::optional<CInkRange> FindGapInk(int left, int right) const;
    bool TouchesEdge(int left, int right, int bin) const;

    const CGrayImage& image_;
    std::span<const CXGlyph> glyphs_;
    const CLineImageInfo& line_;
    int originX_;
    // The columns [first, end) hold all the ink.
    int first_ = 0;
    int end_ = 0;
    std::vector<CInkRange> ranges_;
    int gapMaximum_ = 0;
    int glyphMinimum_ = 255;
    // Of the paper under the last glyph.
    int backgroundBin_ = 0;
};

} // namespace Kestrel
