/*
 * Checks character features, the catalog that selects among them, the search for the nearest
 * feature patterns, and DFeatures with their stored forms. Small drawn pictures have values that
 * can be worked out by hand, while random data is compared with a plain exhaustive search.
 * FeaturesOf fills a grapheme image directly and Group cuts one run of seven values from the
 * result, so the character tests depend on the order of the feature list. The scale used
 * throughout runs from 0 to about 30.
 */
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/DFeatures/DFeature.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/FeatureCatalog.h"
#include "Patterns/Features/FeaturePatternSet.h"
#include "Platform/Vsk/Archive.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

#include <random>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// Takes the picture as it is, without normalizing it.
CCharacterFeatures FeaturesOf(const CRLEImage& picture, int baseLineOffset, int xHeight)
{
    // The transposed image has to be made from the same picture, since both are handed over and
    // nothing here derives one from the other later.
    CGraphemeImage image;
    image.image = picture;
    image.transposedImage = picture.Transpose();
    image.baseLineOffset = baseLineOffset;
    image.xHeight = xHeight;
    // Neither side of the frame may fall below a third of the picture's other side. A picture of
    // 300 by 1 gets a frame of 300 by 100, while one of 12 by 16 keeps its own size.
    image.frameWidth = std::max(picture.Width(), picture.Height() / 3);
    image.frameHeight = std::max(picture.Height(), picture.Width() / 3);
    return CalculateFeatures(image);
}

// Group 9, for example, is made of features 63 to 69. The last three features of the list lie
// outside the groups.
std::vector<int> Group(const CCharacterFeatures& features, int group)
{
    return { features.begin() + 7 * group, features.begin() + 7 * (group + 1) };
}

TEST(CharacterFeatures, MeasureTheBandsOfAnL)
{
    const CCharacterFeatures features =
        FeaturesOf(PictureOfRects(12, 16, { { 0, 0, 4, 16 }, { 0, 12, 12, 16 } }), 12, 16);
    // runs, lead, trail, ink, squares, lead jumps, trail jumps
    EXPECT_THAT(Group(features, 0), ElementsAre(5, 0, 16, 5, 2, 0, 0));
    // No row or column of the L crosses more than one run, so the run value is 5 in each group
    // checked. Here the ink stops well short of the right side, which gives the trail of 17.
    EXPECT_THAT(Group(features, 1), ElementsAre(5, 0, 17, 10, 5, 0, 0));
    // The foot reaches the right edge, so the trail drops to 0.
    EXPECT_THAT(Group(features, 2), ElementsAre(5, 0, 0, 15, 22, 0, 0));
    EXPECT_THAT(Group(features, 3), ElementsAre(5, 0, 0, 20, 26, 0, 0));
    // The lead of 20 with no trail fits a band that meets only the foot, below blank rows.
    EXPECT_THAT(Group(features, 5), ElementsAre(5, 20, 0, 5, 1, 0, 0));
    EXPECT_THAT(std::span(features).last(3), ElementsAre(11, 11, 30));
}

TEST(CharacterFeatures, TransposingAWideCellKeepsWhatItsDiagonalsMean)
{
    // Ink in the top-right corner is at the start of the second diagonal, whichever side is longer.
    for (const auto& [width, height] : { std::pair(24, 25), std::pair(25, 24) }) {
        // The two sizes differ by one pixel, so one cell is taller than wide and the other wider
        // than tall. The ink must give a short lead and a long trail in both.
        const std::vector<int> diagonal =
            Group(FeaturesOf(PictureOfRects(width, height, { { 12, 0, width, 12 } }), 24, 24), 9);
        EXPECT_LT(diagonal[1] + 8, diagonal[2]) << width;
    }
}

TEST(CharacterFeatures, StayInRangeForCellsOfAnySize)
{
    for (const int width : { 1, 2, 4, 5, 9, 300 }) {
        for (const int height : { 1, 3, 5, 8, 70 }) {
            // Ink alternates at every pixel along a row, so a row 300 wide has 150 runs, far more
            // than the scale can show without a cap.
            const CRLEImage picture = PictureWhere(width, height, [](int x, int y) { return (x + y / 2) % 2 == 0; });
            EXPECT_THAT(FeaturesOf(picture, height, 20), testing::Each(testing::Le(MaxFeatureValue)));
        }
    }
}

TEST(FeatureCatalog, SelectsByFamilyKindAndZone)
{
    using enum FeatureFlag;
    const CRecognizerImage cell(CreateMetricImageAtOrigin(RandomPicture(20, 30, 1), 30, 20));
    // Without a zone mask the selection covers all zones, as the first check shows by getting the
    // full list.
    const FeatureFlags allCharacterFeatures{ CharacterFamily, Margin, Ink, Runs, Squares, WholeCell };
    EXPECT_THAT(CFeatureExtractor(SelectFeatures(allCharacterFeatures)).Extract(cell),
                ElementsAreArray(GetFeatures(cell)));
    EXPECT_EQ(SelectFeatures(FeatureFlags::FromWord(~0U)).count(), CatalogFeatureCount);
    // A zone mask of 0 selects nothing, whatever the flags say.
    EXPECT_TRUE(SelectFeatures({ 0, allCharacterFeatures }).none());
    // Narrowing to Runs in the zones of 0x000F leaves a single feature, the first of the list.
    EXPECT_THAT(GetFeatureExtractor({ 0x000F, { CharacterFamily, Runs } }).Extract(cell),
                ElementsAre(GetFeatures(cell)[0]));
}

TEST(FeaturePatternSet, FindsWhatAPlainSearchFinds)
{
    // A fixed seed repeats the same sequence in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    // Few values make many ties, and the whole range makes sums that 16 bits do not hold.
    for (const unsigned range : { 2, 6, 32 }) {
        std::vector<CFeaturePattern> patterns;
        // Five graphemes with 21 patterns each make 105 patterns, more than the 50 trials below
        // use as an index.
        for (const GridId grid : "A B C D E"_grids) {
            for (int16_t number = 0; number < 21; ++number) {
                patterns.push_back({ { static_cast<int16_t>(grid), number } });
                for (CPatternFeature& feature : patterns.back().features)
                    feature = { static_cast<int>(random() % range), static_cast<int>(random() % 8) };
            }
        }
        const CFeaturePatternSet set(patterns);
        for (int trial = 0; trial < 50; ++trial) {
            // The length alternates between 73 and 74, so that both odd and even counts are
            // searched.
            std::vector<uint8_t> features(73 + trial % 2);
            std::ranges::generate(features, [&] { return random() % range; });
            std::vector<CPatternMatch> all;
            for (const CFeaturePattern& pattern : patterns) {
                all.push_back({ pattern.id });
                for (size_t i = 0; i < features.size(); ++i)
                    all.back().distance += pattern.features[i].GetCost(features[i]);
            }
            // Stable sorting leaves equal distances in the order in which the patterns were added.
            // The set has to break ties in the same way, or the comparisons below fail.
            std::ranges::stable_sort(all, {}, &CPatternMatch::distance);
            // This has to come before the list is shortened, which might remove every pattern of
            // C.
            EXPECT_EQ(set.FindNearestPattern(features, "C"_grid),
                      *std::ranges::find(all, "C"_grid, [](const CPatternMatch& match) { return match.id.grid; }));

            // The limit is exclusive: patterns at exactly this distance are dropped, ties
            // included. In trial 0 it equals the smallest distance, so an empty result is
            // expected.
            const int limit = all[trial].distance;
            std::erase_if(all, [&](const CPatternMatch& match) { return match.distance >= limit; });
            all.resize(std::min<size_t>(all.size(), CNearestPatterns::Capacity));
            const CNearestPatterns nearest = set.FindNearestPatterns(features, limit);
            EXPECT_EQ(std::vector(nearest.begin(), nearest.end()), all);
        }
    }
}

TEST(DFeatures, MeasureTheirWindows)
{
    const CRLEImage u = Picture({ "##....##", "##....##", "##....##", "##....##", "########", "########" });
    const CRLEImage ring = Picture({ "######", "######", "##..##", "##..##", "######", "######" });
    const CRLEImage stairs = Picture({ "#...", ".#..", "..#.", "...#" });
    const CRLEImage colon = Picture({ "##", "..", "..", "..", "##" });
    // The enumerators convert to the side parameter by themselves, so their order must match the
    // sides as DFeatures number them.
    enum { Left, Top, Right, Bottom };
    using enum DFeatureKind;
    // Expected values are shares of 30. The u has 32 black pixels of 48, so its density is 20; the
    // colon has 3 empty rows of 5, so its empty band is 18; the longest run of the stairs is 1 of
    // 4, and 7.5 rounds to 8.
    const struct {
        // The table refers to the pictures without copying them, so they must outlive it.
        const CRLEImage& picture;
        DFeatureKind kind;
        uint32_t parameter;
        int value;
    } cases[] = {
        { u, Density, 0, 20 },
        { u, Concavity, Top, 20 },
        { u, Concavity, Bottom, 0 },
        { u, Convexity, Top, 0 },
        { u, MaxStep, Top, 25 },
        { u, MaxStep, Left, 15 },
        { u, WhiteBay, Top, 20 },
        { u, WhiteBay, Bottom, 0 },
        { u, WhiteBay, Right, 0 },
        { u, CentreOfMass, Top, 7 },
        { u, Skew, 0, 0 },
        { ring, Holes, 0, 10 },
        { stairs, Slope, Left, 30 },
        { stairs, Slope, Right, 30 },
        { stairs, Breaks, Left, 23 },
        { stairs, Skew, 0, 19 },
        { stairs, LongestRun, 0, 8 },
        { colon, EmptyBand, Left, 18 },
        { colon, EmptyBand, Top, 0 },
    };
    for (const auto& [picture, kind, parameter, value] : cases) {
        // The colon is two separate pieces, so cutting is switched off to keep both in the cell.
        const CRecognizerImage cell(CMetricImage(picture, picture.Rect(), 6, 6, { .cutDetachedParts = false }));
        EXPECT_EQ(CalculateInspectedDFeature(OriginalImageInspector(), cell, { .kind = kind, .parameter = parameter }),
                  value)
            << "kind " << static_cast<int>(kind) << ", parameter " << parameter;
    }

    const CRecognizerImage cell(CreateMetricImageAtOrigin(u, 6, 6));
    // One 256th of 8 columns is less than a pixel, so there is nothing to measure and the default
    // of 7 is returned.
    EXPECT_EQ(
        CalculateInspectedDFeature(OriginalImageInspector(), cell, { .window = { 0, 0, 1, 256 }, .defaultValue = 7 }),
        7);
}

TEST(DFeatures, HaveThreeStoredForms)
{
    const CDFeature feature{ { 1, 2, 11, 22 }, DFeatureKind::Slope, 3, -2, 9 };
    Vsk::CArchive stored;
    feature.Write(stored);
    feature.WriteRecord(stored);
    std::vector<uint8_t> bytes(stored.Bytes().begin(), stored.Bytes().end());
    // The first 9 bytes come from Write and the next 12 from WriteRecord. Right and bottom are
    // stored less one, 10 for 11 and 21 for 22, which lets an edge at 256 fit in a byte. The
    // offset -2 is the pair 254, 255, low byte first. Write puts left and right before top and
    // bottom, and WriteRecord widens the parameter to four bytes.
    EXPECT_THAT(bytes, ElementsAre(1, 10, 2, 21, 254, 255, 2, 9, 3, 1, 2, 10, 21, 254, 255, 2, 9, 3, 0, 0, 0));

    // This is the older record. The value 77 marks bytes that the reader must ignore, and the
    // default value 9 stands near the end.
    bytes.insert(bytes.end(), { 1, 2, 10, 21, 254, 255, 2, 77, 3, 77, 77, 77, 9, 77 });
    Vsk::CArchive archive(bytes, "features");
    EXPECT_EQ(CDFeature::Read(archive), feature);
    EXPECT_EQ(CDFeature::ReadRecord(archive), feature);
    EXPECT_EQ(CDFeature::ReadOldRecord(archive), feature);

    // The archive reads from this vector, so the change is seen after the seek. Growing the vector
    // at this point could move its storage, which is why the old record is added before the
    // archive is made.
    bytes[8] = 4; // no side
    archive.Seek(0);
    EXPECT_THAT([&] { CDFeature::Read(archive); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

} // namespace
} // namespace Kestrel
