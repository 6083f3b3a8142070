/*
 * Checks the comparison of cells with raster templates, from the record of one template up to the
 * answers of a store. MakeTemplates derives templates from a cell with a growing share of wrong
 * signs, so template 0 fits it perfectly and later ones less and less. A plain sum over pixels
 * serves as the measure for the generated code, the portable routine and the table scan. Other
 * tests cover the files, the memory for generated code and the rules that compare two answers.
 */
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Raster/JitCodeMemory.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <fstream>
#include <numeric>
#include <random>
#include <thread>

namespace Kestrel {
namespace {

using Pruning = CRasterCompareCode::Pruning;

// Row by row, 1 for a black pixel and 0 for the others, the same order in which the weights of a
// template are given.
std::vector<int> PixelsOf(const CRLEImage& image)
{
    std::vector<int> pixels;
    for (const std::string& row : RowsOf(image))
        std::ranges::transform(row, std::back_inserter(pixels), [](char pixel) { return pixel == '#'; });
    return pixels;
}

// Templates of the cell with more and more of their signs wrong. Rows must stay within a byte.
CRasterPatternTable MakeTemplates(const CRasterShape& shape, const CRLEImage& cell, int maxWeight)
{
    // The fixed seed makes each call repeat the same sequence, so tables made for two shapes of
    // one size hold the same weights.
    std::mt19937 random(1);
    std::vector<uint8_t> records;
    for (int number = 0; number < 45; ++number) {
        std::vector<int> weights = PixelsOf(cell);
        // A black pixel gets a positive weight and a white one a negative, of size 1 to maxWeight.
        // The sign is turned when a number from 0 to 99 is below the template's number: not at all
        // in template 0, in about 44 of 100 pixels in template 44.
        for (int& weight : weights)
            weight =
                (2 * weight - 1) * (static_cast<int>(random() % 100) < number ? -1 : 1) * (1 + random() % maxWeight);
        std::ranges::copy(CRasterPattern::MakeRecord(shape, CPatId("A"_grid, number), weights, 0),
                          std::back_inserter(records));
    }
    return { shape, records };
}

TEST(RasterPatterns, RecordSizeFollowsTheShape)
{
    EXPECT_EQ(CRasterShape{}.GetRecordSize(), 240);
    EXPECT_EQ(CRasterShape{ .thresholdRows = 0 }.GetRecordSize(), 228);
}

TEST(RasterPatterns, GeneratedCodeThePortableRoutineAndTheScanAgreeWithAPixelSum)
{
    const CRLEImage stripes = PictureWhere(32, 32, [](int x, int y) { return (x + y) % 2 == 0; });
    for (const CRLEImage& cell :
         { RandomPicture(14, 14, 1), RandomPicture(9, 20, 2), CRLEImage::Blank(14, 14), stripes }) {
        const CRasterShape shape{ .rows = cell.Height(), .columns = cell.Width() };
        const CRasterPatternTable table = MakeTemplates(shape, cell, 7);
        const CRasterCompareCode whole(cell, shape, Pruning::Off);
        const CRasterCompareCode pruning(cell, shape, Pruning::On);
        const std::vector<int> pixels = PixelsOf(cell);

        std::vector<CRasterMatch> expected;
        for (int index = 0; index < table.GetCount(); ++index) {
            // Pixels are 0 or 1, so the product adds up just the weights under black pixels.
            const int sum = std::inner_product(pixels.begin(), pixels.end(), table[index].GetWeights(shape).begin(), 0);
            EXPECT_EQ(whole(table[index]), sum);
            EXPECT_EQ(whole.SumPortably(table[index]), sum);
            // The pruned sums below may differ from the full one, but only for a template whose
            // distance is at least the limit less 2. With a limit of 400 that means 398 or more.
            const int distance = table.GetDistance(index, sum);
            // Rounding may let pruning drop a template that is just inside the limit.
            for (const int pruned : { pruning(table[index]), pruning.SumPortably(table[index]) })
                EXPECT_TRUE(pruned == sum
                            || std::min(distance, table.GetDistance(index, pruned)) >= shape.distanceLimit - 2);
            if (distance < shape.distanceLimit)
                expected.push_back({ index, distance });
        }
        EXPECT_EQ(expected.front(), (CRasterMatch{ 0, 0 }));
        // Some templates must miss the limit, or the scan would have nothing to leave out.
        EXPECT_LT(expected.size(), table.GetCount());
        std::vector<CRasterMatch> matches;
        // Unlike pruning, the scan gets no tolerance: it must give the same indexes and distances
        // in the same order.
        table.FindMatches(cell, matches);
        EXPECT_EQ(matches, expected);
    }
}

TEST(RasterPatterns, TemplatesTooHeavyForTheScanAreStillFound)
{
    // Each row has 16 black pixels of weight 100, so it adds up to 1600, far more than a byte
    // holds.
    const CRLEImage cell = PictureWhere(32, 32, [](int x, int) { return x % 2 == 0; });
    const CRasterShape shape{ .rows = 32, .columns = 32, .thresholdRows = 0 };
    std::vector<int> weights = PixelsOf(cell);
    std::ranges::transform(weights, weights.begin(), [](int pixel) { return pixel != 0 ? 100 : -100; });
    std::vector<CRasterMatch> matches;
    CRasterPatternTable(shape, CRasterPattern::MakeRecord(shape, CPatId("A"_grid, 0), weights, 0))
        .FindMatches(cell, matches);
    EXPECT_THAT(matches, testing::ElementsAre(CRasterMatch{ 0, 0 }));
}

TEST(RasterPatterns, ANewShapeMovesTheThresholdsAndKeepsTheTemplates)
{
    const CRLEImage cell = RandomPicture(14, 14, 1);
    const CRasterShape other{ .thresholdRows = 0x90, .distanceLimit = 250 };
    const CRasterPatternTable table = MakeTemplates({}, cell, 9);
    // Only the thresholds depend on the new values, so the moved table must equal, byte for byte,
    // one built for that shape from the start.
    EXPECT_THAT(table.WithShape(other).Bytes(), testing::ElementsAreArray(MakeTemplates(other, cell, 9).Bytes()));
    // Templates of 14 rows cannot serve a shape of 10, so none are kept.
    EXPECT_EQ(table.WithShape({ .rows = 10 }).GetCount(), 0);
}

TEST(RasterPatterns, TheSettingTurnsGeneratedCodeOff)
{
    const CScopedSetting off("JitCodeEnabled", "false");
    EXPECT_FALSE(CRasterCompareCode(RandomPicture(14, 14, 1), {}, Pruning::Off).IsCompiled());
}

TEST(RasterPatterns, AreComparedEvenWhereTheSystemRefusesExecutableMemory)
{
    const CRLEImage cell = RandomPicture(14, 14, 1);
    const CRasterPatternTable table = MakeTemplates({}, cell, 9);
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    // A soft limit of 0 makes each attempt to open a descriptor fail. Keeping the hard limit is
    // what lets the soft one be raised again afterwards.
    const rlimit none{ 0, files.rlim_max };
    // A new thread has no such memory yet.
    std::thread([&] {
        // The limit holds for the whole process, not just this thread, so it is lowered for the
        // one constructor and restored before the checks, which may need files to report.
        setrlimit(RLIMIT_NOFILE, &none);
        const CRasterCompareCode code(cell, {}, Pruning::Off);
        setrlimit(RLIMIT_NOFILE, &files);
        EXPECT_FALSE(code.IsCompiled());
        EXPECT_EQ(table.GetDistance(0, code(table[0])), 0);
    }).join();
}

TEST(RasterPatterns, AFileWithShortIdsStillLoads)
{
    const CRasterShape shape{ .rows = 2, .columns = 2 };
    const std::vector<uint8_t> record =
        CRasterPattern::MakeRecord(shape, CPatId("B"_grid, 3), std::array{ 1, -2, 3, 4 }, 7);
    CRasterPatterns store("Normal");
    const auto load = [&](CCompactPatId id) {
        Vsk::CArchive stored;
        WriteHeader(stored, StandardHeaderWords, { StandardPatternsMagic, 7, 1, 0, 0, 0, 1 });
        stored.WriteArray<int32_t>(std::array{ 2, 2, 4, 0 });
        id.Write(stored);
        // The first 8 bytes of the record are its full id; the short id written just before stands
        // in for them.
        stored.WriteBytes(std::span(record).subspan(8));
        CRasterData().confidence.Write(stored);
        Vsk::CArchive archive(stored.Bytes(), "Normal.pts");
        store.Load(archive, nullptr);
    };
    load({ static_cast<int16_t>("B"_grid), 3 });
    EXPECT_THAT([&] { load({ -5, 3 }); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    // This comes after the refused load of grapheme -5, so it also shows that the failure left the
    // loaded table alone, with the short id widened to the full one.
    EXPECT_THAT(store.Data().table.Bytes(), testing::ElementsAreArray(record));
    EXPECT_EQ(store.Data().table.Shape().distanceLimit, 400);
}

TEST(RasterPatterns, AnAnswerNamesItsTemplateAndTheMannerInWhichThatIsDrawn)
{
    const CRecognizerImage cell(CreateMetricImageAtOrigin(PictureOfRects(20, 20, { { 0, 0, 20, 20 } }), 20, 20));
    const CRasterShape shape;
    // With a weight of 1 everywhere and a cell that is black throughout, each pixel agrees, which
    // earns the top quality of 55.
    const std::vector<int> allBlack(shape.rows * shape.columns, 1);
    CRecResult result;
    CRasterPatterns("Normal", { { shape, CRasterPattern::MakeRecord(shape, CPatId("B"_grid, 3, 2), allBlack, 0) } })
        .Recognize(result, cell, ScriptPosition::Normal, true);
    ASSERT_EQ(result.size(), 1);
    EXPECT_EQ(result[0].quality, 55);
    EXPECT_EQ(result[0].raster.patternNumber, 3);
    EXPECT_EQ(result[0].kind, 2);
}

TEST(JitCodeMemory, ReusesOnlyDeadUnitsAndNeverMapsWritableCode)
{
    CJitCodeMemoryManager pool;
    const std::optional<CJitCodeUnit> kept = pool.Allocate(100);
    if (!kept)
        GTEST_SKIP() << "the system refuses executable memory";
    std::ranges::fill(kept->writable, 1);
    std::set<const uint8_t*> places;
    for (int i = 0; i < 1000; ++i) {
        // The unit dies at the end of each pass, so its place can be used again. The set holds
        // bare addresses, which keep nothing alive; 1000 units must get by with fewer than 50
        // places.
        const CJitCodeUnit unit = *pool.Allocate(4000);
        std::ranges::fill(unit.writable, 2);
        places.insert(unit.executable.get());
    }
    // The bytes were written through one address and are read through the other, so both show the
    // same memory, and none of the later units has overwritten it.
    EXPECT_THAT(std::span(kept->executable.get(), 100), testing::Each(1));
    EXPECT_LT(places.size(), 50);

    // Read while the pool and the kept unit still exist, so their mappings are in the list. No
    // line may grant writing and execution at once.
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);)
        EXPECT_THAT(line, testing::Not(testing::ContainsRegex(" rwx")));
}

TEST(RasterPatterns, ADifferencePatternWeighsPixelsAndDistancesAndSurvivesItsFile)
{
    const CRecognizerImage cell(CreateMetricImageAtOrigin(PictureOfRects(20, 20, { { 0, 0, 20, 20 } }), 20, 20));
    CRasterData data;
    data.differences.Add({ CPatId("A"_grid, 0), CPatId("B"_grid, 0) },
                         { .bias = 1, .divisor = 64, .qualityWeight = 2, .pixels = { { 15, 4 }, { 255, 100 } } });
    Vsk::CArchive stored;
    CRasterPatterns("Normal", data).Save(stored);
    Vsk::CArchive archive(stored.Bytes(), "Normal.pts");
    CRasterPatterns store("Normal");
    store.Load(archive, nullptr);

    CRecVariant a("A"_grid, 50, VariantFlag::Raster);
    CRecVariant b("B"_grid, 50, VariantFlag::Raster);
    a.raster.distance = 200;
    b.raster.distance = 300;
    // A distance 100 smaller gives a difference of 128, which enters the next sum with its sign
    // turned: (-256 + 1280) * 8 / 64 = 128. Pixel 15 adds its weight of 4 to the bias of 1.
    EXPECT_EQ(CRasterPatterns::GetQualityDifference(a, b), 128);
    // The second pixel lies outside the cell.
    EXPECT_EQ(store.ComparePair(a, b, cell), (2 * -128 + (1 + 4) * 256) * 8 / 64);
    EXPECT_EQ(store.ComparePair(b, a, cell), -*store.ComparePair(a, b, cell));
    // The rule names pattern 0 of both graphemes, so with pattern 1 of B there is nothing to
    // compare by.
    b.raster.patternNumber = 1;
    EXPECT_EQ(store.ComparePair(a, b, cell), std::nullopt);

    // A rule for whole graphemes names both manners or neither.
    const CRasterDiffPattern forAll{ .type = CRasterDiffPattern::Type::WholeGrapheme };
    const CPatId anyC("C"_grid);
    EXPECT_NO_THROW(data.differences.Add({ CPatId("A"_grid), anyC }, forAll));
    EXPECT_THROW(data.differences.Add({ CPatId("B"_grid, CPatId::NoNumber, 2), anyC }, forAll), Vsk::CInternalError);
}

} // namespace
} // namespace Kestrel
