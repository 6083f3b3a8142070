/*
 * Checks how the size and place of a cell in its line become geometry features, and how patterns
 * for groups and single graphemes turn these into penalties. Cell makes a solid rectangle in a
 * line of known measures, and SmallStore supplies a few patterns with hand-picked intervals, so
 * the expected numbers can be worked out by hand. The last test stands apart and looks up
 * radicals, frequencies and Korean pairs.
 */
#include "Cjk/Geometry/GeometryPatterns.h"
#include "Graphemes/Cjk/Radicals.h"
#include "Graphemes/Cjk/SymbolFrequency.h"
#include "Graphemes/Results/RecResult.h"
#include "Images/Cell/RecognizerImage.h"
#include "Platform/Vsk/Archive.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

namespace Kestrel {
namespace {

using namespace testing;
using enum GeometryFeature;

// In a line of characters 40 pixels square that stand on row 50.
Vsk::CPtr<CRecognizerImage> Cell(int width, int height, int bottom)
{
    const auto line = std::make_shared<CCjkLineGeometryInfoData>(
        CCjkLineGeometryInfoData{ { 38, 40, 42, 100 }, { 38, 40, 42, 100 }, { 49, 50, 51, 100 } });
    const CRLEImage ink = PictureWhere(width, height, [](int, int) { return true; });
    // Cell(20, 20, 30) puts the ink in rows 10 to 30, and 50 - 30 + 20 = 40 is the distance from
    // its top to the base line.
    return Vsk::MakeObject<CRecognizerImage>(CMetricImage(
        ink, ink.Rect().Shifted(0, bottom - height), 50 - bottom + height, 40, { .lineGeometry = { false, line } }));
}

CCjkSizeRange Feature(const CRecognizerImage& cell, GeometryFeature feature)
{
    return BuildGeometryFeatures(cell)[static_cast<int>(feature)];
}

CGeometryPatterns SmallStore()
{
    CGeometryPatterns store("Normal");
    store.SetGroupPattern(GeometryGroup::Hieroglyph, { { Height, 5, 45, 55 }, { Width, 5, 45, 55 } });
    store.SetGroupPattern(GeometryGroup::LowHieroglyph, { { Height, 5, 10, 30 } });
    // The Width item would refuse a mark 30 pixels wide, but NotInLines keeps it from counting for
    // a cell in a line.
    store.SetGraphemePattern("j_full_stop"_grid,
                             { { Height, 5, 10, 20 }, { Width, 0, 0, 1, GeometryItemFlag::NotInLines } });
    return store;
}

TEST(GeometryFeatures, AreAsUncertainAsTheLine)
{
    const auto raised = Cell(20, 20, 30);
    // 20 rows of ink against 40 give 20 / 40 * 50 = 25; the line's extremes of 42 and 38 give 24
    // and 26.
    EXPECT_EQ(Feature(*raised, Height), (CCjkSizeRange{ 24, 25, 26, 100 }));
    // The numbers agree with 125 + 50 * rise / size: 20 / 40 gives 150, 19 / 42 gives 148 and 21 /
    // 38 gives 153.
    EXPECT_EQ(Feature(*raised, Bottom), (CCjkSizeRange{ 148, 150, 153, 100 }));
    EXPECT_EQ(Feature(*raised, Top).typical, ConvertToGeometryScale(100, Top));
    EXPECT_EQ(Feature(*raised, Aspect).typical, ConvertToGeometryScale(100, Aspect));
    EXPECT_FALSE(Feature(*raised, ColumnMiddle).IsMeasured());
}

TEST(GeometryFeatures, DescribeWhatAnEditHasLeft)
{
    const auto cell = Cell(20, 20, 30);
    const int height = Feature(*cell, Height).typical;
    // Keeps the lower 10 of the 20 rows. The height was asked for before the edit, so a value
    // remembered from then would fail the test.
    cell->SetImage({ 0, 20, 20, 30 }, cell->GetImage().Crop({ 0, 10, 20, 20 }));
    EXPECT_LT(Feature(*cell, Height).typical, height);
}

TEST(GeometryGroups, GiveAGraphemeUpToTwoClasses)
{
    using enum GeometryGroup;
    EXPECT_THAT(GeometryGroups::GetGroups("E"_grid), ElementsAre(EuroCapitalLetter, EuroSmallLetter));
    EXPECT_THAT(GeometryGroups::GetGroups(GetCanonicalGrid(GetGridByUnicodeName(u"語"))), ElementsAre(Hieroglyph));
    EXPECT_THAT(GeometryGroups::GetGroups("Я"_grid), ElementsAre(EuroCapitalLetter, EuroSmallLetter));
    EXPECT_THAT(GeometryGroups::GetGroups("j_HACHI"_grid), ElementsAre(Hieroglyph, LowHieroglyph));
    EXPECT_THAT(GeometryGroups::GetGroups(GetCanonicalGrid(GetGridByUnicodeName(u"一"))),
                ElementsAre(Hieroglyph, LowHieroglyph));
    EXPECT_THAT(GeometryGroups::GetGroups("hir_no"_grid), ElementsAre(Kana));
    EXPECT_TRUE(GeometryGroups::GetGroups("f"_grid).empty());
    // 八 is in two groups, so it is no member of Hieroglyph alone.
    EXPECT_FALSE(GeometryGroups::GetSingleGroupMembers(Hieroglyph).Has("j_HACHI"_grid));
}

TEST(GeometryPatterns, ScoreEachVariantByItsOwnPatternOrItsBestGroup)
{
    CRecResult variants{ CRecVariant("j_full_stop"_grid), CRecVariant("j_HACHI"_grid), CRecVariant("j_SAN"_grid),
                         CRecVariant("f"_grid) };
    // The height is about 14 / 40 * 50 = 17.5. That suits the full stop's own pattern and
    // LowHieroglyph, which saves 八, but it is far below the 45 that Hieroglyph asks of 三.
    SmallStore().EstimateResult(variants, *Cell(30, 14, 50));
    EXPECT_EQ(variants[0].geometryPenalty, 0);
    EXPECT_EQ(variants[1].geometryPenalty, 0);
    EXPECT_EQ(variants[2].geometryPenalty, MaxGeometryScore);
    // "f" belongs to no group and has no pattern here, so it is left without an estimate instead
    // of getting a penalty of 0.
    EXPECT_FALSE(variants[3].Has(VariantFlag::Geometry));

    // A width of 36 to 39 lies 6 below the interval, and the spread on that side is 5 + 1.
    EXPECT_EQ(SmallStore().EstimateGrapheme(*Cell(30, 40, 50), "j_SAN"_grid)->score, 55);
}

TEST(GeometryPatterns, MakeASuperscriptOfASmallRaisedNumeral)
{
    CRecResult variants{ CRecVariant("7"_grid), CRecVariant("T"_grid) };
    // The ink ends 19 rows above row 50 and is 22 high in a line of 40. Both variants share that
    // cell, but T is no numeral and stays normal.
    SmallStore().EstimateResult(variants, *Cell(14, 22, 31), SuperscriptNumerals::Find);
    EXPECT_EQ(variants[0].GetScriptPosition(), ScriptPosition::Superscript);
    EXPECT_EQ(variants[1].GetScriptPosition(), ScriptPosition::Normal);
}

TEST(GeometryPatterns, SurviveTheirFileAndRefuseADamagedOne)
{
    Vsk::CArchive saved;
    SmallStore().Save(saved);
    std::vector<std::uint8_t> bytes(saved.Bytes().begin(), saved.Bytes().end());
    CGeometryPatterns store("Normal");
    // Reads bytes anew at each call, so the damage done further down reaches the next load.
    const auto load = [&](const CPatList* filter) {
        Vsk::CArchive archive(bytes, "Normal.geo");
        store.Load(archive, filter);
    };
    load(nullptr);
    EXPECT_EQ(*store.FindGraphemePattern("j_full_stop"_grid), *SmallStore().FindGraphemePattern("j_full_stop"_grid));

    const CPatList letters("a"_grids);
    load(&letters);
    EXPECT_FALSE(store.HasAnyGraphemePattern("j_full_stop"_grid));
    // The filter drops the full stop's own pattern, but the group patterns remain and still cover
    // 三.
    EXPECT_TRUE(store.GetGraphemes().Has("j_SAN"_grid));

    constexpr int FirstGroupOffset = 8;
    bytes[FirstGroupOffset] = 19;
    EXPECT_THAT([&] { load(nullptr); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    // The store still holds the filtered load; the full stop's pattern, which the file has, would
    // show that part of the failed one got in.
    EXPECT_FALSE(store.HasAnyGraphemePattern("j_full_stop"_grid)) << "a failed load changes nothing";
}

TEST(CjkTables, KnowRadicalsAndFrequencies)
{
    const auto grid = [](std::u16string_view character) { return GetCanonicalGrid(GetGridByUnicodeName(character)); };
    EXPECT_TRUE(IsFormOfRadical(grid(u"亻"), grid(u"休")));
    // 木 is a part of 休 but not its radical.
    EXPECT_FALSE(IsFormOfRadical(grid(u"木"), grid(u"休")));
    EXPECT_THAT(GetFrequencyClass(grid(u"的")), Optional(Lt(16)));
    EXPECT_EQ(GetFrequencyClass("hir_no"_grid), std::nullopt);
    // No text has it, but it looks like a common one.
    EXPECT_GE(PenaltyForKoreanPair(grid(u"뿅"), grid(u"용")), 5);

    EXPECT_GE(PenaltyForKoreanPair(grid(u"닥"), grid(u"다")), 5);
    // The penalty weighs the first syllable against the second, so swapping them flips the sign.
    EXPECT_EQ(PenaltyForKoreanPair(grid(u"다"), grid(u"닥")), -PenaltyForKoreanPair(grid(u"닥"), grid(u"다")));
    EXPECT_EQ(PenaltyForKoreanPair(grid(u"이"), grid(u"다")), 0);
    EXPECT_EQ(PenaltyForKoreanPair(grid(u"닥"), grid(u"的")), 0);
}

} // namespace
} // namespace Kestrel
