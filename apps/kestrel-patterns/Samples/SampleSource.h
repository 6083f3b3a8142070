// The cells of a sample set: letters, and what a splitter offers that is no letter. A cell is made anew from its number
// whenever it is asked for, on any thread.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Samples/TypeCase.h"

namespace Kestrel {

struct CLabelledCell {
    CMetricImage image;
    GridId grid = NoGrid; // none for a non-character
    Scripts scripts;
    int face = 0;
};

class CSampleSource {
public:
    explicit CSampleSource(const CSampleSet& set);

    const CSampleSet& Set() const { return set_; }
    const std::map<GridId, CShape>& Shapes() const { return typeCase_.Shapes(); }
    CGridSet ListGraphemes() const { return typeCase_.ListGraphemes(); }
    // The letters come first, grapheme by grapheme.
    size_t GetLetterCount() const { return graphemes_.size(); }
    GridId GetGrapheme(size_t letterNumber) const { return graphemes_[letterNumber]; }
    size_t GetCount() const;
    CLabelledCell MakeCell(size_t number) const;

private:
    CSampleSet set_;
    CTypeCase typeCase_;
    std::vector<GridId> graphemes_; // by the number of the cell

    CLabelledCell MakeLetter(const CGlyph& glyph, CRandom& random) const;
    CLabelledCell MakeNonCharacter(CRandom& random) const;
};

} // namespace Kestrel
