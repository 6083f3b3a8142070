/*
 * Checks how the answers of several classifiers live side by side in one recognition variant. A
 * placement made for a classifier's flag starts a variant or adds to it, and the tests then look
 * at the fields that all classifiers share: quality, percent and kind.
 */
#include "Graphemes/Results/ClassifierPlacement.h"

#include <Kestrel/Errors.h>
#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(ClassifierPlacement, KeepsEachAnswerInItsOwnFields)
{
    const CClassifierPlacement raster(VariantFlag::Raster);
    const CClassifierPlacement omnifont(VariantFlag::Omnifont);
    // The distance of 40000 does not fit and is cut to the maximum. The omnifont side has no
    // pattern yet, so it answers with the bare grapheme.
    CRecVariant variant = raster.InitVariant(40, CPatId("a"_grid, 7, 0), 40000);
    EXPECT_EQ(variant.raster.distance, MaxDistance);
    EXPECT_EQ(omnifont.GetPatId(variant), (CPatId{ "a"_grid }));

    // Storing leaves the shared quality at 40; it takes the separate call below to raise it to 48.
    // The raster pattern number 7 stays beside the omnifont number 3.
    omnifont.StoreResult(variant, 48, CPatId("a"_grid, 3, 0), 90);
    EXPECT_EQ(variant.quality, 40);
    EXPECT_EQ(omnifont.RaiseMainQuality(variant), 48);
    EXPECT_EQ(raster.GetPatId(variant).number, 7);
    // A variant stands for one grapheme, so an answer for another one is refused.
    EXPECT_THROW(omnifont.StoreResult(variant, 48, CPatId("b"_grid, 3, 0), 90), Vsk::CInternalError);
    EXPECT_THROW(CClassifierPlacement{ VariantFlag::PercentPairs }, Vsk::CInternalError);
}

TEST(ClassifierPlacement, TheConfidentClassifierSetsThePercentAndTheBestPercentTheKind)
{
    CRecVariant variant = CClassifierPlacement(VariantFlag::Cjk).InitVariant(55, CPatId("a"_grid, 0, 5), 0, 10);
    // An answer of quality 0 changes neither percent nor kind, although its 90 percent is the
    // highest. It still counts as the smallest value.
    CClassifierPlacement(VariantFlag::CjkFont).StoreResult(variant, 0, CPatId("a"_grid, 0, 1), 0, 90);
    EXPECT_EQ(variant.percent, 10);
    EXPECT_EQ(variant.kind, 5);
    EXPECT_EQ(GetSmallestClassifierValue(variant, 99), 0);

    // Both answers now stand at 10 percent, so kind 2 replaces kind 5.
    CClassifierPlacement(VariantFlag::GeneralRaster).StoreResult(variant, 45, CPatId("a"_grid, 0, 2), 0, 10);
    EXPECT_EQ(variant.kind, 2) << "a tie goes to the smaller kind";
    EXPECT_EQ(GetClassifierWeight(45), 1'000'000 / 34);
    EXPECT_EQ(GetClassifierWeight(-100), 2000);
}

} // namespace
} // namespace Kestrel
