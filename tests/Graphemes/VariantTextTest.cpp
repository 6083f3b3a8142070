/*
 * Checks the one-line text that describes a recognition variant, while classifiers store their
 * results in it and its flags change.
 */
#include "Graphemes/Results/VariantText.h"
#include "Graphemes/Results/ClassifierPlacement.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(VariantText, NamesThePatternsAndTheQualities)
{
    EXPECT_EQ(GetDescription(CRecVariant("a"_grid, 80)), "a(80)");

    CRecVariant variant("a"_grid, 80);
    CClassifierPlacement(VariantFlag::Omnifont).StoreResult(variant, 70, CPatId("a"_grid, 3), 120);
    EXPECT_EQ(GetDescription(variant), "a/o3(80, o70:120)");

    variant.flags |= { VariantFlag::Subscript, VariantFlag::Structural, VariantFlag::Attribute, VariantFlag::Merged };
    variant.verdict = StructuralVerdict::Approved;
    variant.probableGroups = OtherGraphemesProbable;
    variant.attribute = UnknownAttribute;
    EXPECT_EQ(GetDescription(variant), "a/-,o3(80, o70:120, s+{...}, f?, m)");

    // InitVariant gives a new variant, so none of the flags set above show. The two results print
    // as j and r, each with its own pattern, quality and distance.
    variant = CClassifierPlacement(VariantFlag::Cjk).InitVariant(-5, CPatId("a"_grid, 7, 2), 200, 30);
    CClassifierPlacement(VariantFlag::Raster).StoreResult(variant, 41, CPatId("a"_grid, 1, 1), 250);
    EXPECT_EQ(GetDescription(variant), "a(Song)/j7,r1(Hei)(-5,30%, j-5,30%:200, r41:250(Hei))");
}

} // namespace
} // namespace Kestrel
