#include "Cjk/Unified/UnifiedPatterns.h"
#include "Cjk/Stores/ZeroLevel.h"
#include "Patterns/RecognizerPatternsManager.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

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
    copy.SetData({});
    load({ older.Bytes().begin(), older.Bytes().end() });
    EXPECT_EQ(Saved(copy), bytes);

    // The tag, the two versions, and the end of the file.
    for (const size_t place : { 0, 4, 8 }) {
        std::vector<uint8_t> damaged = bytes;
        ++damaged[place];
        EXPECT_THROW(load(damaged), Vsk::CCheckException) << place;
    }
    EXPECT_THROW(load({ bytes.begin(), bytes.begin() + 150 }), Vsk::CCheckException);
    EXPECT_EQ(Saved(copy), bytes);
}

TEST(UnifiedPatterns, TheOldestFilesHaveOnlyTheEuropeanScales)
{
    CUnifiedData data;
    data.contour.quality = { { 0, 50 }, { 40, 1 } };
    CEuropeanAndCjkUnifiedPatterns expected("Normal");
    expected.SetData(data);

    constexpr int WithDifferences = 2;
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
    EXPECT_EQ(store.NormalCollection(), nullptr);
    EXPECT_EQ(manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>(TextType::Korean).NormalCollection(),
              &store.Collection());
}

} // namespace
} // namespace Kestrel
