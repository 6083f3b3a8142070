/*
 * Each kind of patterns is looked up by its name, and those with a file of their own are loaded,
 * saved and compared with that file byte for byte. Loading goes through a manager that declines
 * file mapping. The list of mappings of the process, taken before and after, shows that it left
 * none behind.
 */
#include "Session/PatternsTypes.h"

#include "Patterns/Structural/StructCode.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Files.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

namespace Kestrel {
namespace {

class CCopyingManager final : public CPatternsManager {
public:
    using CPatternsManager::CPatternsManager;

private:
    bool DisablesFileMapping() const override { return true; }
};

// Linux lists the mapped files by their resolved paths, so the folder is made canonical first.
// Reached through a symbolic link, it would otherwise never be found.
bool IsAnyFileMapped(const std::string& folder)
{
    std::ifstream maps("/proc/self/maps");
    return std::string(std::istreambuf_iterator(maps), {}).find(std::filesystem::canonical(folder))
           != std::string::npos;
}

TEST(PatternsTypes, EveryKindIsFoundByItsNameAndSavesWhatItLoaded)
{
    const std::string folder = Vsk::GetSharedFilesFolder("StandardPatterns", "patterns");
    // Something else in the process may hold these files mapped already, so the end state is
    // compared with this one and not with false.
    const bool wasMapped = IsAnyFileMapped(folder);
    CCopyingManager manager(folder);
    for (int index = 0; index < PatternsKindCount; ++index) {
        const auto kind = static_cast<PatternsKind>(index);
        const std::string_view name = GetPatternsKindName(kind);
        const CPatternsTypeRegistration& type = FindPatternsTypeRegistration(name);
        EXPECT_EQ(type.create("Normal")->GetTypeName(), name);
        // The others lie inside the files of their owners.
        if (MapPatternsDataName(kind, "Normal")) {
            Vsk::CArchive saved;
            manager.Share(type, "Normal")->Save(saved);
            // This is a mapping too. It ends with the enclosing block, before the final check
            // looks at the list.
            const Vsk::CMappedFile file(folder + '/' + GetPatternsFileName(kind, "Normal"));
            EXPECT_TRUE(std::ranges::equal(saved.Bytes(), file.Bytes())) << name;

            // The code of the scripts is only ever shared.
            if (const auto store = manager.Share(type, "Normal"); kind != CStructCode::Kind) {
                // A null argument sets no limit: the subset has all the graphemes of the store.
                EXPECT_EQ(store->CreateSubset(nullptr)->GetGraphemes(), store->GetGraphemes()) << name;
            }
        }
    }
    EXPECT_EQ(IsAnyFileMapped(folder), wasMapped);
    EXPECT_THROW(FindPatternsTypeRegistration("omnifont"), Vsk::CInternalError);
}

} // namespace
} // namespace Kestrel
