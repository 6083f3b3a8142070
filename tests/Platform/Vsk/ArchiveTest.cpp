/*
 * Checks that archives return what was written, refuse damaged data, and reach the disk and come
 * back unharmed. Sample writes a fixed series of values and ReadSample reads them in the same
 * order, which has to match because the reader asks for each type in turn. SaveFile stores the
 * bytes and CMappedFile offers them for reading.
 */
#include "Platform/Vsk/Files.h"

#include "Support/Failures.h"
#include "Support/TemporaryFolder.h"

#include <filesystem>

namespace Vsk {
namespace {

using Kestrel::CTemporaryFolder;
using Kestrel::FailsWith;
using testing::ElementsAre;

CArchive Sample()
{
    CArchive archive;
    archive.SerializeVersion(2);
    archive.Write<uint16_t>(0x1234);
    archive.WriteSmallValue(-300);
    archive.WriteString("text");
    archive.WriteUnicodeString(u"\u0436");
    return archive;
}

auto ReadSample(CArchive archive)
{
    archive.SerializeVersion(2);
    // The braces matter: they evaluate the reads from left to right, whereas function arguments in
    // parentheses have no fixed order.
    return std::tuple{ archive.Read<uint16_t>(), archive.ReadSmallValue(), archive.ReadString(),
                       archive.ReadUnicodeString() };
}

TEST(Archive, ComesBackFromItsFileAndIsLittleEndian)
{
    const CTemporaryFolder folder;
    SaveFile(folder / "sample", Sample().Bytes());
    const CMappedFile file(folder / "sample");
    EXPECT_EQ(ReadSample(file.Archive()), std::tuple(0x1234, -300, "text", u"\u0436"));
    // The version takes the first byte, then 0x1234 follows with its low byte first.
    EXPECT_THAT(std::vector(file.Bytes().begin(), file.Bytes().begin() + 3), ElementsAre(2, 0x34, 0x12));
}

TEST(Archive, EveryShortOneIsBad)
{
    const CArchive whole = Sample();
    // Cuts the archive at each length from 0 to one byte short, so the end falls inside each kind
    // of value in turn.
    for (size_t size = 0; size < whole.Bytes().size(); ++size)
        EXPECT_THAT([&] { ReadSample({ whole.Bytes().first(size), "short" }); }, FailsWith(ERR_BAD_ARCHIVE));
}

TEST(Archive, TrustsNeitherCountsNorVersions)
{
    // As a little-endian number the first four bytes are 2147483647, yet only two bytes follow.
    const uint8_t hugeCount[] = { 0xFF, 0xFF, 0xFF, 0x7F, 1, 2 };
    EXPECT_THAT([&] { CArchive(hugeCount, "a").ReadCount(1); }, FailsWith(ERR_BAD_ARCHIVE));
    EXPECT_THAT([&] { CArchive(hugeCount, "a").ReadArray<int>(-1); }, FailsWith(ERR_BAD_ARCHIVE));
    const uint8_t version[] = { 2 };
    // A stored version above the one the reader supports has its own error; one below the expected
    // 3 counts as a bad archive here.
    EXPECT_THAT([&] { CArchive(version, "a").SerializeVersion(1); }, FailsWith(ERR_BAD_ARCHIVE_VERSION));
    EXPECT_THAT([&] { CArchive(version, "a").SerializeVersion(3); }, FailsWith(ERR_BAD_ARCHIVE));
}

TEST(Files, FailuresNameTheFileAndLeaveNothingBehind)
{
    const CTemporaryFolder folder;
    EXPECT_THAT([&] { CMappedFile(folder / "missing"); },
                testing::ThrowsMessage<CCheckException>(testing::HasSubstr("missing")));
    EXPECT_THAT([&] { CMappedFile(folder.Path()); }, FailsWith(ERR_FILE));
    EXPECT_THAT([&] { SaveFile(folder / "no/folder", Sample().Bytes()); }, FailsWith(ERR_FILE));
    // On Linux this device opens normally but fails writes as if the disk were full.
    EXPECT_THAT([&] { SaveFile("/dev/full", Sample().Bytes()); }, FailsWith(ERR_FILE));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

TEST(Files, WhoeverReadsAFileKeepsItWhenANewOneIsSaved)
{
    const CTemporaryFolder folder;
    const uint8_t before[] = { 1, 2, 3 };
    const uint8_t after[] = { 4, 5, 6 };
    SaveFile(folder / "file", before);
    // The mapping stays open during the second save, so the new bytes must not be written into the
    // file it maps.
    const CMappedFile reader(folder / "file");
    SaveFile(folder / "file", after);
    EXPECT_THAT(reader.Bytes(), testing::ElementsAreArray(before));
    EXPECT_THAT(CMappedFile(folder / "file").Bytes(), testing::ElementsAreArray(after));
}

TEST(Files, SavingKeepsLinksAndPermissionsAndTakesTheLongestName)
{
    namespace fs = std::filesystem;
    const CTemporaryFolder folder;
    const uint8_t bytes[] = { 1, 2, 3 };
    // Common Linux file systems allow 255 bytes in a name, so a temporary name made by lengthening
    // this one would not fit.
    const std::string longest = folder / std::string(255, 'x');
    SaveFile(longest, {});
    // Saving must work on a read-only file and leave it read-only, and saving through the link
    // must change its target.
    fs::permissions(longest, fs::perms::owner_read);
    fs::create_symlink(longest, folder / "link");
    SaveFile(folder / "link", bytes);
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(longest).permissions(), fs::perms::owner_read);
    EXPECT_THAT(CMappedFile(longest).Bytes(), testing::ElementsAreArray(bytes));
}

} // namespace
} // namespace Vsk
