/*
 * Checks the pattern stores: distances and candidate lists, neighbour lists, recognition with both
 * classifiers, and reading and refusing saved data. MakeStore builds a store with one feature
 * pattern and one raster template for each of two graphemes, from cells that MakeCell can make
 * again from their seeds. Save and Load carry a store through bytes, and equality of stores is
 * mostly judged by comparing what they save. The tests for older forms write an archive by hand
 * around pieces of that store, so the order of the writes is the format itself.
 */
#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/General/PatternsNeighbours.h"
#include "Patterns/General/SscPatterns.h"
#include "Patterns/Stores/StandardPatternsFile.h"
#include "Platform/Vsk/Archive.h"
#include "Rendering/Random.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using namespace testing;

// The bytes are copied out because the archive ends with the function.
std::vector<uint8_t> Save(const CPatterns& store)
{
    Vsk::CArchive archive;
    store.Save(archive);
    return { archive.Bytes().begin(), archive.Bytes().end() };
}

template <class Store>
Store Load(std::span<const uint8_t> bytes, const CPatList* filter = nullptr)
{
    // A null filter loads every pattern; otherwise only graphemes in the list are kept. A failed
    // load throws, so no half-filled store is returned.
    Store store("Normal");
    Vsk::CArchive archive(bytes, "file");
    store.Load(archive, filter);
    return store;
}

// Equal seeds must give equal cells, since the recognition test expects a distance of 0 for a cell
// rebuilt from its seed.
CRecognizerImage MakeCell(unsigned seed)
{
    return CRecognizerImage(CreateMetricImageAtOrigin(RandomPicture(24, 30, seed), 30, 30));
}

// Knows the cell of seed 1 as A and that of seed 2 as B.
CSscPatterns MakeStore()
{
    CSscPatterns store("Normal");
    const CRasterShape shape = store.Raster().Shape();
    Vsk::CArchive universal;
    Vsk::CArchive rasters;
    // B is written before A, so both setters are given records that are not in ascending order of
    // grapheme.
    for (const auto& [seed, grid] : { std::pair(2, "B"_grid), { 1, "A"_grid } }) {
        const CRecognizerImage cell = MakeCell(seed);
        // A feature record is the id followed by one byte for each feature, which packs the
        // feature's value with a weight of 4.
        CPatId(grid, 0).Write(universal);
        for (const uint8_t feature : GetFeatures(cell))
            universal.Write<uint8_t>(CPatternFeature(feature, 4).ToByte());
        // The template starts as white everywhere at -5, and the runs of ink are then set to 5.
        // Cells are stored row by row, so the image must be stretched to exactly the rows and
        // columns of the shape, or the fill would land in the wrong place or outside the vector.
        std::vector<int> weights(shape.rows * shape.columns, -5);
        for (const CRLERow& row : cell.GetStretchedImage(shape.GetStretchKey()).Rows())
            for (const CRLERun run : row)
                std::fill_n(&weights[row.y * shape.columns + run.start], run.Length(), 5);
        rasters.WriteBytes(CRasterPattern::MakeRecord(shape, CPatId(grid, 0), weights, 0));
    }
    store.SetUniversal({ { {}, universal.Bytes() }, {} });
    store.Raster().SetPatterns(shape, rasters.Bytes(), {});
    return store;
}

TEST(PatternDistance, IsTheSumOfTheCostsUpToTheBound)
{
    CRandom random(1);
    // The counts lie on both sides of 16 and go up to several hundred, to cover short inputs, full
    // blocks and remainders.
    for (const size_t count : { 1, 15, 16, 73, 320, 634 }) {
        // The first round sets every feature 32 against a pattern value of 0 with weight 7, which
        // makes large sums; later rounds are random.
        std::vector<uint8_t> pattern(count, CPatternFeature(0, 7).ToByte());
        std::vector<uint8_t> features(count, 32);
        for (int round = 0; round < 50; ++round) {
            int sum = 0;
            for (size_t i = 0; i < count; ++i)
                sum += CPatternFeature::FromByte(pattern[i]).GetCost(features[i]);
            EXPECT_EQ(PatternDistance(pattern.data(), features, INT32_MAX), sum);
            // Once the sum reaches the bound, the result is the bound itself. With a sum of 9 and
            // a bound of 4 the answer is 4, not some partial sum above it.
            EXPECT_EQ(PatternDistance(pattern.data(), features, sum / 2), sum / 2);
            std::ranges::generate(pattern, [&] { return random.Below(256); });
            std::ranges::generate(features, [&] { return random.Below(33); });
        }
    }
}

TEST(CandidateList, KeepsTheNearestPatternOfEachOfTheNearestGraphemes)
{
    const CPatId a("A"_grid), b("B"_grid), c("C"_grid);
    // The list holds two graphemes and takes only distances below 400, so the first offer of
    // exactly 400 is refused.
    CCandidateList list(2, 400);
    EXPECT_FALSE(list.Offer({ 400, a }));
    EXPECT_TRUE(list.Offer({ 30, a }));
    // A already stands at 30, so a worse pattern of the same grapheme changes nothing.
    EXPECT_FALSE(list.Offer({ 40, a }));
    EXPECT_TRUE(list.Offer({ 20, b }));
    // The better pattern replaces the 30 of A and takes no second place, which leaves B in the
    // list.
    EXPECT_TRUE(list.Offer({ 10, a }));
    // The list is full and C only ties with its last entry, so the earlier one stays.
    EXPECT_FALSE(list.Offer({ 20, c }));
    EXPECT_THAT(list.Candidates(), ElementsAre(CCandidate{ 10, a }, CCandidate{ 20, b }));
    EXPECT_EQ(list.Summarize(0, 0).mean, 207);

    // The first numbers are powers of two, so a sum of them shows which stages were counted: 31 is
    // all five, and 24 can only be 8 + 16. The second numbers add up to 4.
    const CStageSummary stages[] = {
        { 1, 1, 90, 300 }, { 2, 0, 90, 300 }, { 4, 2, 10, 250 }, { 8, 1, 10, 200 }, { 16, 0, 10, 200 }
    };
    EXPECT_THAT(Summarize(stages), FieldsAre(31, 4, 24, 16, 3));
}

TEST(Neighbours, AreFoundByGraphemeOrByPatternAndCheckedWhenRead)
{
    const auto save = [](std::vector<CNeighbour> list) {
        CPatternsNeighbours base("Normal");
        // This entry has an empty list and comes before A, so reading has to cope with both.
        base.AddEntry(CPatId("B"_grid, 4, 1), {});
        base.AddEntry(CPatId("A"_grid), list);
        return Save(base);
    };
    // C and B are equally near and B does not come first, so the order of equal distances is free.
    const std::vector<CNeighbour> list = { { "C"_grid, 5 }, { "B"_grid, 5 }, { "D"_grid, 7 } };
    const auto base = Load<CPatternsNeighbours>(save(list));
    // No entry was added for this pattern of A, so the lookup falls back on the grapheme. The
    // exact lookup below finds nothing.
    EXPECT_THAT(base.FindEntry(CPatId("A"_grid, 3, 2)), ElementsAreArray(list));
    EXPECT_FALSE(base.FindExactEntry(CPatId("A"_grid, 3, 2)));
    EXPECT_THAT(Load<CPatternsNeighbours>(save({})).FindEntry(CPatId("A"_grid)), IsEmpty());
    const CPatList onlyB("B"_grids);
    // The filter looks at the grapheme that owns the entry, not at the neighbours in its list.
    EXPECT_EQ(Load<CPatternsNeighbours>(save(list), &onlyB).GetGraphemes(), "B"_grids);

    // Three kinds of damage are refused: distances that fall, from 7 to 5; a grapheme listed
    // twice; and a grapheme number out of range. Saving does not object to them, so the check
    // rests with the reader.
    for (const std::vector<CNeighbour>& damaged : { std::vector<CNeighbour>{ { "B"_grid, 7 }, { "C"_grid, 5 } },
                                                    { { "B"_grid, 5 }, { "B"_grid, 7 } },
                                                    { { 999999, 1 } } })
        EXPECT_THAT([&] { Load<CPatternsNeighbours>(save(damaged)); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(GeneralStore, RatesVariantsWithBothClassifiersAfterARoundTrip)
{
    const std::vector<uint8_t> bytes = Save(MakeStore());
    // The bytes were saved from a CSscPatterns, and the Arabic store must read them and write them
    // back unchanged.
    auto store = Load<CArabicPatterns>(bytes);
    EXPECT_EQ(Save(store), bytes);

    // Without the limits at which a template gives up, it measures the same.
    CRasterShape plain = store.Raster().Shape();
    plain.thresholdRows = 0;
    // The format is changed after a pass, so the first one runs with the limits and the second
    // without them.
    for (int pass = 0; pass < 2; ++pass, store.Raster().SetFormat(plain)) {
        // A and B have patterns, C has none, and the last A is rotated.
        CRecResult result{ CRecVariant("A"_grid), CRecVariant("B"_grid), CRecVariant("C"_grid),
                           CRecVariant("A"_grid, 0, VariantFlag::Rotated) };
        store.RecognizeFirstLevel(result, MakeCell(1));
        EXPECT_EQ(result[0].flags, VariantFlags({ VariantFlag::SimpleScript, VariantFlag::SimpleScriptRaster }));
        EXPECT_EQ(result[0].general.distance + result[0].generalRaster.distance, 0);
        EXPECT_GT(std::min(result[1].general.distance, result[1].generalRaster.distance), 20);
        // Having no pattern leaves a variant without flags, so its distances must not be taken as
        // a rating. The rotated variant likewise keeps just the flag it came with.
        EXPECT_TRUE(result[2].flags.IsEmpty());
        EXPECT_EQ(result[3].flags, VariantFlags(VariantFlag::Rotated));
    }

    CRecResult raised{ CRecVariant("A"_grid, 0, VariantFlag::Superscript), CRecVariant("A"_grid) };
    // The universal recognizer runs alone here, so the plain A gains SimpleScript but not the
    // raster flag, and the superscript is left unrated.
    CUniversalRecognizer(MakeCell(1), store.Universal(), store.Placement()).EstimateResult(raised);
    EXPECT_EQ(raised[0].flags, VariantFlags(VariantFlag::Superscript));
    EXPECT_EQ(raised[1].flags, VariantFlags(VariantFlag::SimpleScript));

    const CPatList onlyB("B"_grids);
    EXPECT_EQ(Load<CSscPatterns>(bytes, &onlyB).GetAllGraphemes(), "B"_grids);
    // Filtering during the load and taking a subset afterwards must give the same bytes.
    EXPECT_EQ(Save(*Load<CSscPatterns>(bytes).CreateSubset(&onlyB)), Save(Load<CSscPatterns>(bytes, &onlyB)));
}

TEST(GeneralStore, ASteepTemplateIsNearItsOwnCellAndFarFromTheOpposite)
{
    const CRasterShape shape{ .rows = 8, .columns = 8 };
    const CRLEImage left = PictureOfRects(8, 8, { { 0, 0, 4, 8 } });
    std::vector<int> weights(64, -1);
    for (const CRLERow& row : left.Rows())
        std::fill_n(&weights[row.y * 8], 4, 1);
    std::vector<uint8_t> record = CRasterPattern::MakeRecord(shape, CPatId("A"_grid, 0), weights, 0);
    constexpr int HighestScaleByte = 11;
    // The record is altered before it is handed to the store, since SetPatterns is where the
    // template is taken in.
    record[HighestScaleByte] = 2; // three times as steep as usual
    CGeneralRasterPatterns store("Normal");
    store.SetPatterns(shape, record, {});

    const auto distanceOf = [&](const CRLEImage& image) {
        // The picture already has the size of the template, so it is passed as its own stretched
        // image and no scaling blurs the result.
        const CRecognizerImage cell(CreateMetricImageAtOrigin(image, 8, 8), image, shape.GetStretchKey());
        return CRasterRecognizer(cell, store).FindBestPattern("A"_grid)->distance;
    };
    EXPECT_EQ(distanceOf(left), 0);
    // Every pixel is the opposite of what the template expects, which is the worst match it can
    // meet.
    EXPECT_EQ(distanceOf(left.Invert()), 2000);
}

TEST(GeneralStore, FilesOfTheOlderFormatsGiveTheSameStore)
{
    constexpr int RasterFirst = 2;
    constexpr int WithDifferences = 3;
    const CSscPatterns store = MakeStore();
    // Format decides whether the raster part comes before or after the main body, and bodyFormat
    // whether a block of differences follows the feature patterns. The result is saved again, so
    // all combinations are compared in the current form.
    const auto load = [&](int format, int bodyFormat) {
        Vsk::CArchive file;
        file.Write<int32_t>(1);
        WriteHeader(file, 8, { 1, format });
        if (format == RasterFirst)
            store.Raster().Save(file);
        file.Write<int32_t>(1);
        WriteHeader(file, 12, { 1, bodyFormat, CCommonDifPatterns::Version, CCommonDefaultDifPattern::Version });
        file.Write<int32_t>(1);
        store.Comparator().Write(file);
        store.Universal().Write(file);
        if (bodyFormat == WithDifferences)
            CCommonDifPatterns().Write(file, CCommonDifPattern::Form::Expanded);
        if (format == RasterFirst)
            WriteHeader(file, 10, { 1 }); // one entry of a map that is skipped
        else
            store.Raster().Save(file);
        return Save(Load<CSscPatterns>(file.Bytes()));
    };
    for (const auto& [format, bodyFormat] : { std::pair(1, 3), { 1, 4 }, { 2, 3 }, { 3, 4 } })
        EXPECT_EQ(load(format, bodyFormat), Save(store)) << format << ' ' << bodyFormat;
    // An unknown format or body format is reported as a wrong version, which is a different error
    // from damaged data.
    EXPECT_THAT([&] { load(4, 4); }, FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION));
    EXPECT_THAT([&] { load(1, 2); }, FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION));
}

TEST(GeneralStore, FeaturePatternsInTheOlderFormCarryTheirOwnSizes)
{
    // The holder is kept by value because the store made here ends with the statement, and body
    // points into the holder's records.
    const CUniversalPatternHolder holder = MakeStore().Universal().holder;
    // A has one pattern in this store, so its records without the leading id are exactly one body.
    const std::span<const uint8_t> body = holder.Patterns().RecordsOf("A"_grid).subspan(CIndexedPatterns::IdSize);
    const auto load = [&](std::initializer_list<int> numbers) {
        Vsk::CArchive file;
        file.Write<int32_t>(2);
        holder.Selection().Write(file);
        WriteHeader(file, 2, { holder.Patterns().RecordSize(), static_cast<int>(numbers.size()) });
        for (const int number : numbers) {
            CPatId("A"_grid, number).Write(file);
            // Each pattern states the size of its own body in this form, though all are equal
            // here.
            file.Write<int32_t>(static_cast<int>(body.size()));
            file.WriteBytes(body);
        }
        WriteCurvePoints(file, { { { 0, 55 }, { 99, 0 } } });
        Vsk::CArchive archive(file.Bytes(), "file");
        return CUniversalPatternHolder::Read(archive, nullptr).Patterns().CollectIds();
    };
    EXPECT_THAT(load({ 0, 1 }), ElementsAre(CPatId("A"_grid, 0), CPatId("A"_grid, 1)));
    // Feature patterns must come in ascending order of number, unlike the raster templates in the
    // next test.
    EXPECT_THAT([&] { load({ 1, 0 }); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(GeneralStore, RasterTemplatesInTheOlderFormsComeInAnyOrderOfNumbersButNotTwice)
{
    const CGeneralRasterPatterns raster = MakeStore().Raster();
    const std::span<const uint8_t> body = raster.Patterns().RecordsOf("A"_grid).subspan(CIndexedPatterns::IdSize);
    const auto load = [&](int version, std::initializer_list<int> numbers) {
        Vsk::CArchive file;
        file.Write<int32_t>(version);
        WriteHeader(file, StandardHeaderWords, { StandardPatternsMagic, 9, static_cast<int>(numbers.size()) });
        raster.Shape().Write(file);
        // Version 3 has seven more words after the shape; version 2 has none.
        file.WriteArray<int32_t>(std::vector<int32_t>(version == 3 ? 7 : 0));
        for (const int number : numbers) {
            CPatId("A"_grid, number).Write(file);
            file.WriteBytes(body);
        }
        raster.Percentiles().Write(file);
        return Load<CGeneralRasterPatterns>(file.Bytes()).Patterns().CollectIds();
    };
    for (const int version : { 2, 3 })
        EXPECT_THAT(load(version, { 1, 0 }), ElementsAre(CPatId("A"_grid, 0), CPatId("A"_grid, 1)));
    // Sorting cannot settle two templates with the same number, so the load is refused.
    EXPECT_THAT([&] { load(3, { 1, 1 }); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(GeneralStore, RefusesAFileThatIsCutShortOrOutOfOrder)
{
    constexpr size_t BannerRoom = 110;
    constexpr size_t ComparatorVersionOffset = 88;
    std::vector<uint8_t> bytes = Save(MakeStore());
    CSscPatterns store("Normal");
    // The bytes are captured by reference, so the change made to them further down is seen by the
    // next load.
    const auto load = [&](size_t size) {
        Vsk::CArchive archive({ bytes.data(), size }, "file");
        store.Load(archive, nullptr);
    };
    // Cuts are tried every 7 bytes to keep the number of loads low. The last 110 bytes are left
    // out, so nothing is claimed about a cut there.
    for (size_t size = 0; size < bytes.size() - BannerRoom; size += 7)
        EXPECT_THAT([&] { load(size); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    ++bytes[ComparatorVersionOffset];
    EXPECT_THAT([&] { load(bytes.size()); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    // The same store went through all the failed loads, so equality with a fresh one shows that
    // none of them left anything behind.
    EXPECT_EQ(Save(store), Save(CSscPatterns("Normal"))) << "a failed load changes nothing";

    Vsk::CArchive unsorted;
    // The second number matches the two ids that follow, and 16 is 8 times 2, so the sizes agree
    // and the order of B before A is what gets refused.
    unsorted.WriteArray<int32_t>({ { 8, 2, 16 } });
    CPatId("B"_grid, 0).Write(unsorted);
    CPatId("A"_grid, 0).Write(unsorted);
    Vsk::CArchive archive(unsorted.Bytes(), "file");
    EXPECT_THAT([&] { CIndexedPatterns::Read(archive, nullptr); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

} // namespace
} // namespace Kestrel
