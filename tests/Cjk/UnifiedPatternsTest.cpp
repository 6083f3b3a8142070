/*
 * Loads, edits and queries the unified and zero-level pattern stores and checks what they answer.
 * Stores are compared through the bytes that Saved writes, so a load is judged by saving again.
 * The file tests build older layouts by hand or change the bytes of a new file, then expect the
 * same content or an exception. Later tests take ready patterns from a manager and check pair
 * comparison, subsets and the choice of script.
 */
#include "Cjk/Unified/UnifiedPatterns.h"
#include "Cjk/Stores/ZeroLevel.h"
#include "Cjk/Unified/EuropeanOrCjkDetector.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::FieldsAre;

// Saves into a fresh archive and copies the bytes out, because the archive ends with the call. Two
// stores count as equal when these bytes match.
std::vector<uint8_t> Saved(const CPatterns& store)
{
    Vsk::CArchive archive;
    store.Save(archive);
    return { archive.Bytes().begin(), archive.Bytes().end() };
}

TEST(UnifiedPatterns, AFileComesBackAsItWasAndADamagedOneChangesNothing)
{
    CEuropeanAndCjkUnifiedPatterns store("Normal");
    store.SetData(
        { .cjkQuality = { { 0, 50 }, { 40, 1 } }, .splittingStatistics = { { { { 1, 2 } }, { { 3, 4 } } } } });
    const std::vector<uint8_t> bytes = Saved(store);

    CEuropeanAndCjkUnifiedPatterns copy("Normal");
    const auto load = [&](const std::vector<uint8_t>& file) {
        Vsk::CArchive archive(file, "Normal.ecjk");
        copy.Load(archive, nullptr);
    };
    load(bytes);
    EXPECT_EQ(Saved(copy), bytes);

    // The layout before this one has a longer header, with the flags further back.
    constexpr int CurrentHeaderSize = 56;
    Vsk::CArchive older;
    older.Write<int32_t>(3);
    WriteHeader(older, 15, { 3, 4, 0, 0, 3 });
    older.WriteBytes(std::span(bytes).subspan(CurrentHeaderSize));
    // Emptied first, so that equal bytes afterwards can only come from this load and not from the
    // one before.
    copy.SetData({});
    load({ older.Bytes().begin(), older.Bytes().end() });
    EXPECT_EQ(Saved(copy), bytes);

    // The tag, the two versions, and the end of the file.
    copy.SetData({});
    // The saved form of the empty store is the yardstick: after four failed loads the copy must
    // still produce exactly these bytes, so a load may not leave half of its data behind.
    const std::vector<uint8_t> before = Saved(copy);
    for (const size_t place : { 0, 4, 8 }) {
        std::vector<uint8_t> damaged = bytes;
        ++damaged[place];
        EXPECT_THROW(load(damaged), Vsk::CCheckException) << place;
    }
    EXPECT_THROW(load({ bytes.begin(), bytes.end() - 150 }), Vsk::CCheckException);
    EXPECT_EQ(Saved(copy), before);
}

TEST(UnifiedPatterns, TheOldestFilesHaveOnlyTheEuropeanScales)
{
    CUnifiedData data;
    // Only the contour quality departs from the defaults, so a loader that filled the scales in
    // another order would give different bytes.
    data.contour.quality = { { 0, 50 }, { 40, 1 } };
    CEuropeanAndCjkUnifiedPatterns expected("Normal");
    expected.SetData(data);

    constexpr int WithDifferences = 2;
    // Tag 1 goes with 19 header words and content 2, tag 2 with 15 words and content 3. Only the
    // first therefore carries the packed differences, which are left at their defaults, and both
    // must load to the same expected store.
    for (const auto& [tag, headerWords, content] : { std::tuple(1, 19, 2), { 2, 15, 3 } }) {
        Vsk::CArchive file;
        file.Write<int32_t>(tag);
        WriteHeader(file, headerWords, { tag, content });
        CPatternsNeighbours("").Write(file);
        WriteHeader(file, 4, { 7, 0, 9, 0 }); // two default patterns without entries
        if (content == WithDifferences)
            data.difPatterns.Write(file, CCommonDifPattern::Form::Packed);
        for (const CEuropeanScale* scale : { &data.omnifont, &data.raster, &data.contour })
            scale->quality.Write(file);
        for (const CEuropeanScale* scale : { &data.omnifont, &data.raster, &data.contour })
            scale->percentiles.Write(file);

        CEuropeanAndCjkUnifiedPatterns store("Normal");
        Vsk::CArchive archive(file.Bytes(), "Normal.ecjk");
        store.Load(archive, nullptr);
        EXPECT_EQ(Saved(store), Saved(expected)) << tag;
    }
}

TEST(ZeroLevel, TheOlderFileHasTheThresholdAndLeavesTheOtherParametersAlone)
{
    constexpr size_t LaterParametersSize = 9 * sizeof(int32_t);
    CZeroLevel store("Normal");
    store.SetPatterns({}, CPatternsNeighbours(""), 20);
    std::vector<uint8_t> file = Saved(store);
    // Nine four-byte parameters, 36 bytes, are cut from the end. Version 1 is read without them
    // and must leave them as the constructor set them; with versions 2 and 3 the same bytes are
    // refused.
    file.resize(file.size() - LaterParametersSize);
    const auto load = [&](uint8_t version) {
        file[0] = version;
        CZeroLevel loaded("Normal");
        Vsk::CArchive archive(file, "Normal.zlv");
        loaded.Load(archive, nullptr);
        return Saved(loaded);
    };
    EXPECT_EQ(load(1), Saved(store));
    EXPECT_THROW(load(2), Vsk::CCheckException);
    EXPECT_THROW(load(3), Vsk::CCheckException);
}

TEST(ZeroLevel, AFileWithoutTheListOfAPatternIsRefused)
{
    const CUniversalSelection selection;
    Vsk::CArchive record;
    CPatId(UnknownGrid, 1).Write(record);
    record.WriteBytes(std::vector<uint8_t>(selection.features.count()));
    CPatternsNeighbours lists("");
    // Takes the lists by reference, so the second call sees the entry added in between. That entry
    // has no neighbours: what counts is that the pattern has a list at all, even an empty one.
    const auto load = [&] {
        CZeroLevel store("Normal");
        store.SetPatterns({ selection, record.Bytes() }, lists, 20);
        const std::vector<uint8_t> file = Saved(store);
        Vsk::CArchive archive(file, "Normal.zlv");
        store.Load(archive, nullptr);
    };
    EXPECT_THAT(load, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    lists.AddEntry(CPatId(UnknownGrid, 1), {});
    EXPECT_NO_THROW(load());
}

TEST(UnifiedPatterns, PairsGoToTheComparatorOfTheirGroups)
{
    CRecognizerPatternsManager manager;
    const auto& store = manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({});
    const CRecognizerImage cell(10, 10);
    const auto codeOf = [&](GridId first, GridId second) {
        return store.Comparator().Compare(store, CRecVariant(first, 50), CRecVariant(second, 40), cell).code;
    };
    EXPECT_EQ(codeOf("kat_ro"_grid, "O"_grid), VariantsComparison::DefaultDifPattern);
    EXPECT_EQ(codeOf("O"_grid, "Q"_grid), VariantsComparison::Skipped);
    // Without a text type there is no normal collection. For Korean it is the collection of the
    // store fetched above, compared by address, so it has to be shared and not copied.
    EXPECT_EQ(store.NormalCollection(), nullptr);
    EXPECT_EQ(manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>(TextType::Korean).NormalCollection(),
              &store.Collection());
}

TEST(UnifiedPatterns, ARuleForAPairSpeaksForTheSameGraphemeInEitherOrder)
{
    CRecognizerPatternsManager manager;
    auto store = manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({});
    // After ordering, either grapheme may come first, so the variants below are taken from the
    // pair and not from the names. The bias of 5 then shows as a margin of 500, and as -500 when
    // the variants are swapped.
    const CPatIdPair pair = OrderPatIds(CPatId("O"_grid), CPatId("kat_ro"_grid));
    CCommonDifPatterns rules;
    rules.Insert(pair, { .state = CDiffPattern::State::Trained, .bias = 5 });
    store.SetData({ .difPatterns = rules });
    const CRecVariant first(pair.first.grid);
    const CRecVariant second(pair.second.grid);
    const CRecognizerImage cell(10, 10);
    EXPECT_THAT(store.Comparator().Compare(store, first, second, cell), FieldsAre(VariantsComparison::DifPattern, 500));
    EXPECT_EQ(store.Comparator().Compare(store, second, first, cell).margin, -500);
}

TEST(UnifiedPatterns, ASubsetRatesEuropeanLettersLikeTheWhole)
{
    CRecognizerPatternsManager manager;
    const auto& store = manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({});
    const CPatList filter("A kat_ro"_grids);
    const std::unique_ptr<CPatterns> created = store.CreateSubset(&filter);
    const auto& subset = static_cast<const CEuropeanAndCjkUnifiedPatterns&>(*created);
    // Guards the next check, which would prove little if both tables were still the default.
    EXPECT_NE(store.Data().omnifont.percentiles, CPercentileTable());
    EXPECT_EQ(subset.Data().omnifont.percentiles, store.Data().omnifont.percentiles);
}

TEST(EuropeanOrCjk, FollowsTheBestReadingAndItsRivals)
{
    using enum EuropeanOrCjk;
    const CSecondLevelPatterns patterns("Normal");
    const CRLEImage block = PictureOfRects(40, 40, { { 0, 0, 40, 40 } });
    const CRLEImage twoStrokes = PictureOfRects(40, 40, { { 0, 0, 5, 40 }, { 35, 0, 40, 40 } });
    const auto percent = [](std::string_view name, int quality, int value) {
        return CClassifierPlacement(VariantFlag::Cjk).InitVariant(quality, CPatId(GetGridByName(name)), 0, value);
    };
    // The A at 54 gives European on the block but None on the two strokes, so the picture matters
    // as well as the reading. In the last two rows the rival j_SAN changes nothing at quality 30
    // and value 90, but turns the answer to Cjk at quality 50 and value 20.
    const struct {
        CRecResult variants;
        const CRLEImage& image;
        EuropeanOrCjk script;
    } cases[] = {
        { { CRecVariant("A"_grid, 54) }, block, European },
        { { CRecVariant("A"_grid, 54) }, twoStrokes, None },
        { { CRecVariant("kat_ro"_grid, 54) }, block, Cjk },
        { { CRecVariant("&"_grid, 54) }, block, European },
        // A double bracket belongs to no European text, a single one to any.
        { { CRecVariant("j_((angle"_grid, 54) }, block, Cjk },
        { { CRecVariant("j_(angle"_grid, 54) }, block, Both },
        { { percent("&", 54, 10), percent("j_SAN", 30, 90) }, block, European },
        { { percent("&", 54, 10), percent("j_SAN", 50, 20) }, block, Cjk },
    };
    for (const auto& [variants, image, script] : cases) {
        const CRecognizerImage cell(CreateMetricImageAtOrigin(image, 40, 40));
        EXPECT_EQ(DetectEuropeanOrCjk(variants, patterns, cell), script) << GetGridNameUtf8(variants.front().grid);
    }
}

} // namespace
} // namespace Kestrel
