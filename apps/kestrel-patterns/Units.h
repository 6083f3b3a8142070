// The files of a data name are made of units: the pattern set of that name and the additions to it. Each grapheme
// belongs to the first unit that has it, and a unit is made anew without touching the patterns of any other.
#pragma once

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Recipe.h"

namespace Kestrel {

class CUnit {
public:
    CUnit(const CRecipe& recipe, const CSampleSet& set, std::string folder);

    // The graphemes that this unit learns. Its other ones keep the patterns that they have, and are rivals.
    const CGridSet& Graphemes() const { return own_; }

    // What the files hold of the other units.
    COmnifontData LoadOmnifont() const;
    CContourData LoadContour() const;
    CRasterData LoadRaster() const;

    // The patterns of the other units with those that this one has learnt.
    CFeaturePatternSet Merge(const CFeaturePatternSet& others, const CFeaturePatternSet& learnt) const;
    CRasterPatternTable Merge(const CRasterPatternTable& others, const CRasterPatternTable& learnt) const;

private:
    std::string folder_;
    std::string dataName_;
    CGridSet own_;
    CGridSet later_;
    CGridSet others_; // earlier and later

    template <class Store>
    auto LoadAll() const;
    CGeometryTable KeepOthers(const CGeometryTable& geometry) const;
    COmnifontDifPatterns KeepOthers(const COmnifontDifPatterns& rules) const;
};

} // namespace Kestrel
