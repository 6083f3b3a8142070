/*
 * Checks the table that turns a distance into a percentile and a quality: its arithmetic, its
 * file, and the rows taken over from the first file version. Rows are set for a grapheme and a
 * manner, and a pattern that finds none gets the default row. Serialize both writes and reads,
 * depending on the archive, so Load brings back what a test has just written or put together by
 * hand.
 */
#include "Patterns/Percentiles/PercentileTable.h"

#include "Patterns/Percentiles/ApportionTable.h"
#include "Platform/Vsk/Archive.h"
#include "Support/Failures.h"

namespace Kestrel {
namespace {

constexpr CPercentileTable::Row SteepRow{ 50, 60, 70, 80, 90, 91, 92, 93, 94, 95, 96, 97 };

CPatId PatternOf(GridId grapheme, int manner = DrawingManners::Unknown)
{
    return CPatId(grapheme, 0, manner);
}

CPercentileTable Load(std::span<const std::uint8_t> bytes)
{
    Vsk::CArchive archive(bytes, "table");
    CPercentileTable table;
    table.Serialize(archive);
    return table;
}

TEST(PercentileTable, GoesOnBeyondTheLastMeasuredPercent)
{
    const CPercentileTable table;
    // Percentiles run on past 100, as 2000 gives 139, and stop at 255 for a distance of 100000.
    for (const auto [distance, percentile] :
         { CCurvePoint{ 0, 0 }, { 77, 8 }, { 500, 50 }, { 971, 97 }, { 1000, 99 }, { 2000, 139 }, { 100000, 255 } })
        EXPECT_EQ(table.GetPercentile(distance, PatternOf(7)), percentile) << distance;
    EXPECT_EQ(table.PercentToDistance(97, table.DefaultRow()), 971);
    EXPECT_EQ(table.GetQuality(500, PatternOf(7)), 28);
}

TEST(PercentileTable, KeepsRowsThroughAFileAndLendsThemToChildManners)
{
    CPercentileTable table;
    table.SetRow(PatternOf(7, DrawingManners::KaiShu), SteepRow);
    Vsk::CArchive archive;
    table.Serialize(archive);

    const CPercentileTable loaded = Load(archive.Bytes());
    // FangSong has no row of its own and borrows the 50 of KaiShu; Hei does not, and gets the
    // default 8.
    EXPECT_EQ(loaded.GetPercentile(77, PatternOf(7, DrawingManners::FangSong)), 50);
    EXPECT_EQ(loaded.GetPercentile(77, PatternOf(7, DrawingManners::Hei)), 8);
    for (std::size_t size = 0; size < archive.Bytes().size(); ++size)
        EXPECT_THAT([&] { Load(archive.Bytes().first(size)); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(PercentileTable, ReadsTheRowsOfTheFirstVersionThroughTheirApportionTable)
{
    CApportionArray entries;
    entries.AddGroup({ { 7, 8 }, 0b110, { ApportionMode::EntryPerGrapheme, ApportionMode::EntryPerManner } });
    entries.AddGroup({ {}, 0b110, ApportionMode::CoversAllGraphemes });
    entries.Enable(2);
    entries.Enable(4);
    EXPECT_EQ(entries.FindGlobalIndex(DrawingManners::Song, 7), 2);
    EXPECT_EQ(entries.FindGlobalIndex(DrawingManners::Song, 8), 4);
    EXPECT_EQ(entries.FindGlobalIndex(DrawingManners::Yuan, 8), std::nullopt);

    const auto loadOld = [&](const CPercentileTable& head, const CPercentileTable::Row& row) {
        Vsk::CArchive current;
        head.Write(current);
        Vsk::CArchive old;
        old.Write<std::int32_t>(1);
        // The present form without its first 4 and last 4 bytes: version 1 takes the place of the
        // former, the entry count that of the latter.
        old.WriteBytes(current.Bytes().subspan(4, current.Bytes().size() - 8));
        old.Write<std::int32_t>(entries.EntryCount());
        for (int i = 0; i < entries.EntryCount(); ++i)
            old.WriteBytes(row);
        entries.Serialize(old);
        return Load(old.Bytes());
    };
    CPercentileTable expected;
    // Each stored entry holds the same row, but only grapheme 7 in Song comes out with one, though
    // grapheme 8 has an index too.
    expected.SetRow(PatternOf(7, DrawingManners::Song), SteepRow);
    EXPECT_EQ(loadOld({}, SteepRow), expected);

    // Beyond the last measured percent, so few distances cannot tell 97 from 100.
    CPercentileTable coarse;
    coarse.SetThresholds({ 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13 });
    EXPECT_THAT(
        [&] {
            loadOld(coarse, { 50, 60, 70, 80, 90, 91, 92, 93, 94, 95, 97, 100 });
        },
        FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

} // namespace
} // namespace Kestrel
