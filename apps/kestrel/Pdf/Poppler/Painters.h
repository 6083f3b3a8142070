// Draw a page for the recognizer.
#pragma once

#include "Pdf/Poppler/Outlines.h"
#include "Pdf/Poppler/TurnedText.h"

#include <SplashOutputDev.h>

namespace Kestrel {

// On white paper.
class CPagePainter : public SplashOutputDev {
public:
    using SplashOutputDev::SplashOutputDev;

    // What runs another way is read from pictures of its own.
    void LeaveOutTurnedText() { showsTurnedText_ = false; }

    void drawChar(GfxState* state, double x, double y, double dx, double dy, double originX, double originY,
                  CharCode code, int byteCount, const Unicode* unicode, int unicodeCount) override
    {
        if (showsTurnedText_ || IsNearlyLevel(FindCourse(TextDeltaToDevice(*state, state->getFontSize(), 0))))
            SplashOutputDev::drawChar(state, x, y, dx, dy, originX, originY, code, byteCount, unicode, unicodeCount);
    }

    // Poppler lays the paper under the page in the same way, but takes a fifth of the time of a page for it.
    void endPage() override;

private:
    bool showsTurnedText_ = true;
};

// A page that carries its text, as it is best read: without rulings, which would pass for letters.
class CTextPainter final : public CPagePainter {
public:
    // Of the page, or of the text that is turned so that it runs across.
    template <class... Args>
    explicit CTextPainter(const CTurnedText* text, Args... args) : CPagePainter(args...), shownText_(text)
    {
    }

    void startPage(int number, GfxState* state, XRef* references) override
    {
        if (shownText_)
            shownText_->ShowOn(*state);
        CPagePainter::startPage(number, state, references);
    }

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

    const CTurnedText* shownText_;
    bool isInGlyph_ = false;
    bool isInGradient_ = false;
};

} // namespace Kestrel
