// Draw a page for the recognizer.
#pragma once

#include "Pdf/Poppler/DeviceSpace.h"
#include "Pdf/Poppler/Outlines.h"

#include <SplashOutputDev.h>

namespace Kestrel {

// On white paper.
class CPagePainter : public SplashOutputDev {
public:
    using SplashOutputDev::SplashOutputDev;

    // Poppler lays the paper under the page in the same way, but takes a fifth of the time of a page for it.
    void endPage() override;
};

// A page that carries its text, as it is best read: without rulings, which would pass for letters, and without the text
// that runs another way than most.
class CTextPainter final : public CPagePainter {
public:
    using CPagePainter::CPagePainter;

    void stroke(GfxState* state) override
    {
        if (!IsRuling(*state, Painting::Stroke))
            SplashOutputDev::stroke(state);
    }
    void fill(GfxState* state) override
    {
        if (!IsRuling(*state, Painting::Fill))
            SplashOutputDev::fill(state);
    }
    void eoFill(GfxState* state) override
    {
        if (!IsRuling(*state, Painting::Fill))
            SplashOutputDev::eoFill(state);
    }

    void drawChar(GfxState* state, double x, double y, double dx, double dy, double originX, double originY,
                  CharCode code, int byteCount, const Unicode* unicode, int unicodeCount) override
    {
        if (RunsAcross(*state))
            SplashOutputDev::drawChar(state, x, y, dx, dy, originX, originY, code, byteCount, unicode, unicodeCount);
    }

    // The outlines of a drawn glyph come as paths.
    bool beginType3Char(GfxState* state, double x, double y, double dx, double dy, CharCode code,
                        const Unicode* unicode, int unicodeCount) override
    {
        const bool isDone = SplashOutputDev::beginType3Char(state, x, y, dx, dy, code, unicode, unicodeCount);
        isInGlyph_ = !isDone;
        return isDone;
    }
    void endType3Char(GfxState* state) override
    {
        isInGlyph_ = false;
        SplashOutputDev::endType3Char(state);
    }

    // Poppler asks this before it draws a gradient, as narrow stripes.
    bool useShadedFills(int type) override
    {
        isInGradient_ = true;
        return CPagePainter::useShadedFills(type);
    }
    void restoreState(GfxState* state) override
    {
        isInGradient_ = false;
        CPagePainter::restoreState(state);
    }

private:
    // The stripes of a gradient and the outlines of a drawn glyph may look like one.
    bool IsRuling(GfxState& state, Painting painting) const
    {
        return !isInGlyph_ && !isInGradient_ && !FindRulings(state, painting).empty();
    }

    bool isInGlyph_ = false;
    bool isInGradient_ = false;
};

} // namespace Kestrel
