// An output device that draws nothing, and notes what a page draws and in which order.
#pragma once

#include "Pdf/Poppler/Fonts.h"
#include "Pdf/Poppler/Outlines.h"
#include "Pdf/Poppler/TurnedText.h"

#include <Kestrel/TextLayer.h>

#include <OutputDev.h>

#include <map>

namespace Kestrel {

// The picture of a page that has the most pixels. The ground of a compressed scan is coarser than its print.
struct CMainPicture {
    CRect bounds;
    // Its own pixels across and down the page, and those of the device that it is stretched over.
    CPoint pixels;
    double width = 0;
    double height = 0;
};

struct CPageContents {
    // Only with the text that is upright.
    CTextLayer layer;
    // By course, and thus with that which is upright.
    std::map<int, CTurnedText> texts;
    CMainPicture mainPicture;
    std::vector<CRect> rulings;
    // The upright glyphs that stand right under the one before them, as in the columns of Chinese and Japanese.
    int stackedGlyphs = 0;
    // Filled outlines, and glyphs that are not in the layer.
    std::vector<CRect> shapes;
    // The glyphs among them, and the outlines that are round like letters.
    int letterLikeShapes = 0;
    // Something on it is neither a ruling nor a box.
    bool mayHaveText = false;

    int CountGlyphs(int course) const
    {
        const auto text = texts.find(course);
        return text != texts.end() ? text->second.glyphCount : 0;
    }
};

class CLayerDevice final : public OutputDev {
public:
    // Of the page, or of the text that is turned so that it runs across.
    explicit CLayerDevice(const CTurnedText* text) : shownText_(text) {}

    CPageContents TakeContents()
    {
        EndField();
        return std::move(contents_);
    }

    // What follows was filled into a form, up to EndField.
    void BeginField();
    void EndField();

    void startPage(int, GfxState* state, XRef*) override
    {
        if (shownText_)
            shownText_->ShowOn(*state);
    }
    bool upsideDown() override { return true; }
    bool useDrawChar() override { return true; }
    bool interpretType3Chars() override { return false; }
    // These keep Poppler from drawing a pattern tile by tile.
    bool useTilingPatternFill() override { return true; }
    bool tilingPatternFill(GfxState*, Gfx*, Catalog*, GfxTilingPattern*, const double*, int, int, int, int, double,
                           double) override
    {
        contents_.mayHaveText = true;
        return true;
    }

    // Poppler asks this before it draws a gradient, as narrow stripes.
    bool useShadedFills(int) override
    {
        isInGradient_ = true;
        contents_.mayHaveText = true;
        return false;
    }
    void saveState(GfxState* state) override;
    void restoreState(GfxState*) override
    {
        isInGradient_ = false;
        if (transparency_.size() > 1)
            transparency_.pop_back();
    }

    // What a mask is made of comes as a group before it. The state that was saved last tells how a group is painted.
    void beginTransparencyGroup(GfxState*, const double*, GfxColorSpace*, bool, bool, bool isSoftMask) override
    {
        unfinishedMasks_ += isSoftMask;
        if (transparency_.size() > 1) {
            const CTransparency& saved = transparency_[transparency_.size() - 2];
            transparency_.back().isInSheerGroup |= saved.hasSheerPaint || saved.hasSoftMask;
        }
    }
    void setSoftMask(GfxState*, const double*, bool, Function*, GfxColor*) override
    {
        --unfinishedMasks_;
        transparency_.back().hasSoftMask = true;
    }
    void clearSoftMask(GfxState*) override { transparency_.back().hasSoftMask = false; }

    void beginString(GfxState* state, const GooString* text) override;
    void drawChar(GfxState* state, double x, double y, double dx, double dy, double originX, double originY,
                  CharCode code, int byteCount, const Unicode* unicode, int unicodeCount) override;

    void beginActualText(GfxState* state, const GooString* text) override;
    void endActualText(GfxState* state) override;

    void stroke(GfxState* state) override;
    void fill(GfxState* state) override;
    void eoFill(GfxState* state) override { fill(state); }

    void drawImageMask(GfxState* state, Object* ref, Stream* stream, int width, int height, bool invert,
                       bool interpolate, bool isInline) override;
    void drawImage(GfxState* state, Object* ref, Stream* stream, int width, int height, GfxImageColorMap* colors,
                   bool interpolate, const int* maskColors, bool isInline) override;
    void drawMaskedImage(GfxState* state, Object*, Stream*, int width, int height, GfxImageColorMap*, bool, Stream*,
                         int maskWidth, int maskHeight, bool, bool) override
    {
        AddPicture(*state, { std::max(width, maskWidth), std::max(height, maskHeight) }, false);
    }
    void drawSoftMaskedImage(GfxState* state, Object*, Stream*, int width, int height, GfxImageColorMap*, bool, Stream*,
                             int, int, GfxImageColorMap*, bool) override
    {
        AddPicture(*state, { width, height }, false);
    }

private:
    // Why what is painted may let the page show through.
    struct CTransparency {
        bool hasSoftMask = false;
        bool isInSheerGroup = false;
        // Only of a saved state. That of the current one may change.
        bool hasSheerPaint = false;

        bool IsSheer() const { return hasSoftMask || isInSheerGroup; }
    };
    struct CKnownFont {
        int index;
        double emScale;
        std::map<unsigned, CHangingSign> hangingSigns;
    };

    const CKnownFont& FindFont(const GfxFont& font);
    void CountIfStacked(CPoint origin);
    // With all codes of a ligature.
    void AddCharacter(CLayerCharacter character, std::u16string_view codes);
    // False if the glyph is no such part of the one before it.
    bool JoinMark(const CLayerCharacter& given, std::u16string_view codes);
    bool JoinAccent(const CLayerCharacter& character, char16_t meaning);
    // What a mask is made of is not seen on the page.
    bool IsDrawingMask() const { return unfinishedMasks_ > 0; }
    // Notes a glyph that is not in the layer.
    void AddGlyphShape(const CRect& bounds);
    void AddPicture(GfxState& state, CPoint pixels, bool isOpaque);
    // Notes the path unless it is something else.
    bool NoteRulings(GfxState& state, Painting painting);
    // Takes away the text under what was painted or, if it shows through, its colour. `isWhole` tells whether the paint
    // fills the bounds.
    void CoverText(GfxState& state, const CRect& bounds, bool isWhole);

    const CTurnedText* shownText_;
    CPageContents contents_;
    // By id.
    std::map<uint32_t, CKnownFont> fonts_;
    const CKnownFont* font_ = nullptr;
    // The string that is being drawn; its run is added with the first character.
    CLayerRun run_;
    bool hasRunBegun_ = false;
    // That the string belongs to, unless it runs down the page letter by letter.
    CTurnedText* text_ = nullptr;
    int paintOrder_ = 0;
    bool isInGradient_ = false;
    // For each saved state and the current one.
    std::vector<CTransparency> transparency_ = { {} };
    int unfinishedMasks_ = 0;
    CPoint lastOrigin_;
    // The place of its first run.
    std::optional<size_t> field_;
    std::optional<int> paintOrderOfPage_;
    // What the current span stands for, letter by letter, and its characters so far, by run and index.
    std::u16string actualText_;
    std::vector<std::pair<size_t, size_t>> spanCharacters_;
};

// What somebody has filled into a form is painted after the whole page. Moves the runs of a field, which begin there,
// to the text that they belong to. Those of the page itself have a lower paint order than all fields.
void PlaceFieldText(std::vector<CLayerRun>& runs, size_t first, int paintOrderOfPage);

} // namespace Kestrel
