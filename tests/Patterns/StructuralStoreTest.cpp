#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Platform/Vsk/Archive.h"
#include "Support/Failures.h"
#include "Support/TemporaryFolder.h"

namespace Kestrel {
namespace {

TEST(StructuralStore, AnEmptyOneLoadsWithItsCodeAndHasNoOpinion)
{
    const CTemporaryFolder folder;
    CPatternsManager manager(folder.Path());
    manager.Save(CStructPatternsSelection("Italic"));
    EXPECT_THAT([&] { manager.Share<CStructPatternsSelection>("Italic"); }, FailsWith(Vsk::ERR_FILE));

    manager.Save(CStructCode("Normal"));
    EXPECT_EQ(manager.Share<CStructPatternsSelection>("Italic")->FindPattern("a"_grid), StructuralPatternKind::None);
}

TEST(StructuralStore, RefusesWhatItCannotRun)
{
    Vsk::CArchive code;
    CStructCode("Normal").Save(code);
    Vsk::CArchive set;
    CStructPatternsSelection("Normal").Save(set);
    const auto loadWithByte = [](auto store, const Vsk::CArchive& file, size_t offset, uint8_t value) {
        return [=] {
            std::vector<uint8_t> bytes(file.Bytes().begin(), file.Bytes().end());
            bytes[offset] = value;
            Vsk::CArchive archive(bytes, "damaged");
            auto loaded = store;
            loaded.Load(archive, nullptr);
        };
    };
    const size_t end = code.Bytes().size();
    EXPECT_THAT(loadWithByte(CStructCode("Normal"), code, 4, 34), FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION));
    EXPECT_THAT(loadWithByte(CStructCode("Normal"), code, end - 29, 1), FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION))
        << "function set";
    EXPECT_THAT(loadWithByte(CStructCode("Normal"), code, end - 24, 1), FailsWith(ERR_KS_STRUCTURAL_SCRIPTS));
    EXPECT_THAT(loadWithByte(CStructCode("Normal"), code, end - 12, 1), FailsWith(Vsk::ERR_BAD_ARCHIVE)) << "a pattern";
    EXPECT_THAT(loadWithByte(CStructPatternsSelection("Normal"), set, 6, 1), FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION))
        << "assembly";
}

} // namespace
} // namespace Kestrel
