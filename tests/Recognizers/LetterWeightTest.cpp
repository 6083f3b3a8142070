/*
 * Checks that a letter's weight comes from the table made current, by classifier, grapheme and
 * pattern, and then from the distance of the pattern that answered.
 */
#include "Recognizers/LetterWeight.h"
#include "Platform/Vsk/Current.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum WeightedClassifier;
using Kind = CGraphemeWeightClass::Kind;

TEST(LetterWeight, FollowsTheLimitsOfThePatternThatAnswered)
{
    const CGraphemeWeightTable table(
        { { Raster, "a"_grid, CGraphemeWeightTable::EveryPattern, { Kind::AlwaysSupports } },
          { Omnifont, "a"_grid, 2, { Kind::Graded, 10, 20, 30 } } });
    const Vsk::CScopedCurrent current(table);
    CRecVariant variant("a"_grid, 50, VariantFlag::Omnifont);
    variant.omnifont.patternNumber = 2;
    // Between the limits 10, 20 and 30 the weight falls in a straight line through 100, 0 and
    // -100: 15 gives 50 and 29 gives -90.
    for (const auto& [distance, weight] : { std::pair(0, 100), { 15, 50 }, { 20, 0 }, { 29, -90 }, { 30, -100 } }) {
        variant.omnifont.distance = static_cast<std::int16_t>(distance);
        EXPECT_EQ(CalculateLetterWeightO(variant), weight);
    }
    // The omnifont record is for pattern 2 alone, so pattern 5 gets a neutral 0 and not a penalty.
    variant.omnifont.patternNumber = 5;
    EXPECT_EQ(CalculateLetterWeightO(variant), 0);
    EXPECT_EQ(CalculateLetterWeightR(variant), 0);
    variant.flags.Set(VariantFlag::Raster);
    EXPECT_EQ(CalculateLetterWeightR(variant), 100);
    EXPECT_EQ(CalculateLetterWeightR(CRecVariant(UnknownGrid)), -100);
}

TEST(LetterWeight, RecordForEveryPatternExcludesOthers)
{
    EXPECT_THROW(CGraphemeWeightTable({ { Raster, "a"_grid, 0, {} }, { Raster, "a"_grid, -1, {} } }),
                 Vsk::CInternalError);
}

} // namespace
} // namespace Kestrel
