// One printing and scanning of a few glyphs, with everything about it that is left to chance.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Rendering/InkImage.h"
#include "Samples/TypeCase.h"

namespace Kestrel {

// What makes a cell of a joined letter no letter.
struct CMishaps {
    bool isMiscut = false;   // inside the letter, or well into a neighbour
    bool losesMarks = false; // as when a body is tried without the dots over or under it
};

class CImpression {
public:
    CImpression(const CPrintConditions& conditions, CRandom& random);

    // Sets a glyph so that its ink starts `gap` x-heights after that of the last one. Returns where the ink lies, in
    // x-heights from the start of the first.
    CInterval Set(const CGlyph& glyph, float gap = 0);
    // The cell between two cuts. Ink that does not reach into `core` is a neighbour's and is dropped. Empty when no ink
    // is left.
    CMetricImage Cut(CInterval cuts, CInterval core);
    // Prints a letter with the neighbours that it joins, and cuts it out as a line would: somewhere on the strokes that
    // join them. Empty when the mishap cannot befall this letter.
    CMetricImage CutFromWord(const CGlyph& glyph, CMishaps mishaps = {});
    // The width and the height, in x-heights, of the glyph that was set last.
    COutlinePoint GetLastSize() const { return lastSize_; }
    // Whether enough is left of a glyph of that size to know it by.
    bool IsWhole(const CMetricImage& cell, COutlinePoint size) const;

private:
    const CPrintConditions& conditions_;
    CRandom& random_;
    float xHeight_;
    bool isFlawless_;
    // From 0 for ordinary print to 1 for the worst that can still be read.
    float wear_;
    // The slant at which italic glyphs are printed, to be straightened after scanning.
    float slant_ = 0;
    // What the line would take for the height of its letters, in x-heights.
    float lineHeight_ = 1;
    float right_ = 0;
    COutlinePoint lastSize_;
    std::vector<COutline> glyphs_;

    struct CPrint {
        CRLEImage image;
        COutlinePoint origin;
        float inkSpread = 0; // upwards and downwards together
    };

    // Returns the factor by which the glyph was widened.
    float Distort(COutline& glyph);
    CPrint Print();
    CMetricImage ToCell(const CRLEImage& image, const CPrint& print);
    CDegradation ChooseDegradation();
    COutlinePoint ChooseInkSpread();
    void Damage(CInkImage& ink, COutlinePoint origin);
    CRLEImage RemoveUnderline(const CRLEImage& image, int baseLine);
};

} // namespace Kestrel
