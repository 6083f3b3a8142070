// What one glyph of one font has been read as.
#pragma once

#include "Lines/LineLayer.h"
#include "TextLayer/Glyph.h"

namespace Kestrel {

// All that makes the same glyph look different.
struct CTextState {
    explicit CTextState(const CXChar& character);

    double fontSize;
    double horizontalScaling;
    bool isSkewed;
    bool isEmboldened;

    bool operator==(const CTextState&) const = default;
};

// How a reading looked in one text state, in pixels of the page.
struct CXRecVarParams {
    CTextState state;
    // From the origin of the glyph.
    CRect rect;
    double strokeThickness = 0;
    int inkArea = 0;
};

struct CXObservation {
    CLayerReading reading;
    // The width of the cell in hundredths of the font's size; positive.
    int size = 1;
    CXRecVarParams look;
};

struct CXPatternVariant : CLayerReading {
    explicit CXPatternVariant(const CXObservation& observation);

    int64_t sizeSum;
    std::vector<CXRecVarParams> looks;

    bool HasText() const { return text.front() != 0; }
    int Size() const;
    const CXRecVarParams* FindLook(const CXChar& character) const;
    bool Matches(const CXObservation& observation) const;
    void Merge(const CXObservation& observation);
};

class CXPattern {
public:
    // The most confident first; there is one once something has been learned.
    const std::vector<CXPatternVariant>& Variants() const { return variants_; }
    int LastUsedPage() const { return lastUsedPage_; }

    void Learn(CXObservation observation, int page);

private:
    void LearnRival(CXObservation observation);

    std::vector<CXPatternVariant> variants_;
    int lastUsedPage_ = 0;
    int observationCount_ = 0;
};

} // namespace Kestrel
