/*
 * Checks how lists of recognition variants are merged, sorted and kept short, and which variants
 * and pairs of variants are allowed or preferred. The list tests turn a result into a line of
 * names and qualities, so that order and content are compared at once. The last tests cover rules
 * for special pairs, passed through an archive before use, and the choice of a pattern part for a
 * text type.
 */
#include "Graphemes/Results/RecResult.h"

#include "Graphemes/Shapes/SpecialPairSet.h"
#include "Platform/Vsk/Archive.h"

#include <Kestrel/TextType.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum VariantFlag;

// Gives each variant as its name and quality with a space after it, so the expected strings end in
// a space too.
std::string Describe(std::span<const CRecVariant> variants)
{
    std::string text;
    for (const CRecVariant& variant : variants)
        text += GetGridNameUtf8(variant.grid) + std::to_string(variant.quality) + ' ';
    return text;
}

TEST(RecResult, RepeatsMergeIntoTheBestEvenFromBelowTheMinimum)
{
    CRecVariant weak("a"_grid, 5, { Raster, Accented });
    weak.raster.distance = 77;
    CRecResult result{ weak, CRecVariant("b"_grid, 9), CRecVariant("a"_grid, 30, Subscript),
                       CRecVariant("a"_grid, 40) };
    // Repeats merge before weak variants are dropped. The first a has quality 5, below the minimum
    // of 10, yet it hands its raster flag and distance 77 to the a at 40; its accent flag is not
    // passed on. The subscript a counts as a different variant and stays, while b at 9 goes.
    result.MergeAndPrune(10);
    ASSERT_EQ(Describe(result), "a40 a30 ");
    EXPECT_EQ(result[0].flags, VariantFlags(Raster));
    EXPECT_EQ(result[0].raster.distance, 77);
}

TEST(RecResult, TiesGoToTheNearerPatternOrElseKeepTheirOrder)
{
    CRecResult result{ CRecVariant("a"_grid, 40), CRecVariant("b"_grid, 40, Omnifont),
                       CRecVariant("d"_grid, 40, Omnifont) };
    // Of the two omnifont variants, b now has the greater distance and falls behind d. The first
    // one has no omnifont answer to compare and keeps its place.
    result[1].omnifont.distance = 9;
    result.Sort();
    EXPECT_EQ(Describe(result), "a40 d40 b40 ");
}

TEST(CompactRecResult, TheWorstOfNineFallsOut)
{
    CCompactRecResult result;
    int quality = 0;
    // Fills the list with eight variants of quality 10 to 80.
    for (const GridId grid : MakeGridArray("a b d e f g h k"))
        result.AddVariant(CRecVariant(grid, quality += 10, Contour));
    result.AddVariant(CRecVariant("m"_grid, 10));
    // The list holds eight, so with m and n added both variants of quality 10 have to go, and n at
    // 20 stands after b, which came earlier.
    result.AddVariant(CRecVariant("n"_grid, 20));
    // This d is already in the list at 30. It rises to 75 without pushing anything out and keeps
    // the contour flag it had.
    result.AddVariant(CRecVariant("d"_grid, 75));
    EXPECT_EQ(Describe(result), "k80 d75 h70 g60 f50 e40 b20 n20 ");
    EXPECT_TRUE(result[1].Has(Contour));
}

TEST(RecVariant, ClassifiersOfTwoScriptsDoNotMix)
{
    EXPECT_TRUE(CRecVariant("a"_grid, 0, { Cjk, GeneralRaster }).IsValid());
    EXPECT_FALSE(CRecVariant("a"_grid, 0, { Cjk, SimpleScriptRaster }).IsValid());
}

TEST(SpecialPairs, ARuleHoldsForTheHeirsOfItsManner)
{
    constexpr int Hei = 1, Song = 2, KaiShu = 5;
    CSpecialPairSet written;
    // Zero as the kind of the second grapheme lets the rule hold for any kind of it.
    written.Add({ "a"_grid, Song }, { "b"_grid, 0 }, SpecialPairRule::PreferSecond);
    Vsk::CArchive stored;
    written.Write(stored);
    Vsk::CArchive loading(stored.Bytes(), "pairs");
    CSpecialPairSet pairs;
    // The rules are compared after a round through the archive, so their stored form is tested as
    // well.
    pairs.Read(loading);

    CRecVariant first("a"_grid, 0, Cjk), second("b"_grid, 0, Cjk);
    first.kind = Hei;
    second.kind = KaiShu;
    // The rule was given for Song and holds for Hei too. The negative sign means that the second
    // variant is preferred.
    EXPECT_THAT(pairs.Compare(first, second), testing::FieldsAre(SpecialPairVerdict::Fixed, -1));
    first.kind = KaiShu;
    // KaiShu does not take over the rule of Song, so the pair is left open.
    EXPECT_EQ(pairs.Compare(first, second).strength, SpecialPairVerdict::Undecided);
}

TEST(TextType, TheFirstFittingPartWins)
{
    // The text is both bold and underlined, and the underline part comes first. Clean paper asks
    // for no special part and gets the normal one.
    EXPECT_EQ(PatternsParts[FindPatternsPart({ TextType::Bold, TextType::Underline })].name, "Underline");
    EXPECT_EQ(PatternsParts[FindPatternsPart(TextType::CleanPaper)].name, "Normal");
}

} // namespace
} // namespace Kestrel
