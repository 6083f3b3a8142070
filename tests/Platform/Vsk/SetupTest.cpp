/*
 * Checks named settings, options supplied by a host, and shared folders read from an ini file.
 * Settings are changed and listed as text through free functions, while the typed objects return
 * the parsed value or their default. The settings outlast a single call, so tests must put back
 * what they change.
 */
#include "Platform/Vsk/Setup.h"

#include "Platform/Vsk/DataFolder.h"
#include "Support/Failures.h"
#include "Support/ScopedSetting.h"
#include "Support/TemporaryFolder.h"

#include <fstream>

namespace Vsk {
namespace {

using Kestrel::FailsWith;

class Settings : public testing::Test {
protected:
    // Two names end in Flag, so Flag alone is ambiguous while One\Flag is not.
    const CCacheSetup<bool> flag{ "Test\\One", "Flag", false };
    const CCacheSetup<int> otherFlag{ "Test\\Two", "Flag", 7 };
    const CCacheSetup<rational> ratio{ "Test", "Ratio", { 3, 2 } };
};

TEST_F(Settings, AreSetByAnyUnambiguousTailOfTheirName)
{
    // A slash serves as well as a backslash, and 2/6 is stored in lowest terms as 1/3.
    SetSetting("One/Flag", "true");
    SetSetting("Ratio", "2/6");
    EXPECT_TRUE(flag.Get());
    EXPECT_EQ(GetSetting("Test\\Ratio"), "1/3");
    EXPECT_THAT(ListSettings(), testing::Contains(testing::FieldsAre("Test\\Ratio", "fraction", "1/3", "3/2")));
    ResetSettings();
    EXPECT_FALSE(flag.Get());
}

TEST_F(Settings, RefuseWrongNamesAndValues)
{
    // A tail must begin at a whole part of the name, so atio does not find Ratio.
    const std::tuple<const char*, const char*, CError> cases[] = {
        { "atio", "1", ERR_UNKNOWN_SETTING },        { "Flag", "1", ERR_AMBIGUOUS_SETTING },
        { "One\\Flag", "2", ERR_BAD_SETTING_VALUE }, { "Two\\Flag", "3x", ERR_BAD_SETTING_VALUE },
        { "Ratio", "1/0", ERR_BAD_SETTING_VALUE },
    };
    for (const auto& [name, value, error] : cases)
        EXPECT_THAT(std::bind(SetSetting, name, value), FailsWith(error)) << name;
    // The refused 3x must not leave its readable start, 3, behind.
    EXPECT_EQ(otherFlag.Get(), 7);
}

TEST(TaskOptions, AreAskedOfTheTaskProcessorHostAtTheirFirstUse)
{
    struct COptions final : Qd::ITaskOptions {
        std::string GetOption(std::string_view name) const override
        {
            return name == "Known" ? "5" : name == "Wrong" ? "5x" : "";
        }
    };
    struct CHost final : Qd::ITaskProcessorHost {
        CPtr<Qd::ITaskOptions> GetTaskOptions() const override { return MakeObject<COptions>(); }
    };
    const CTaskOption<int> known("Known", 1);
    const CTaskOption<int> wrong("Wrong", 2);
    const CTaskOption<int> unknown("Unknown", 3);
    const CTaskOption<int> usedBefore("Known", 4);
    // Asked before the host is registered, this option settles on its default and keeps it,
    // although known, with the same name, later gets 5.
    EXPECT_EQ(usedBefore.Get(), 4);
    RegisterCreateObjectFunction(Qd::ITaskProcessorHost::ClassName,
                                 []() -> CPtr<IObject> { return MakeObject<CHost>(); });
    EXPECT_EQ(known.Get(), 5);
    // The host's 5x is not a whole number, so the default stays; the empty answer for Unknown has
    // the same effect.
    EXPECT_EQ(wrong.Get(), 2);
    EXPECT_EQ(unknown.Get(), 3);
    EXPECT_EQ(usedBefore.Get(), 4);
    // The registration is global and would otherwise reach later tests.
    UnregisterCreateObjectFunction(Qd::ITaskProcessorHost::ClassName);
}

TEST(DataFolder, SharedFoldersComeFromTheIniFile)
{
    const Kestrel::CTemporaryFolder folder;
    const Kestrel::CScopedSetting setting("DataFolder", folder.Path());
    // A in the section Other must be ignored, and mixed line ends and blanks around the equals
    // sign must do no harm.
    std::ofstream(folder / "SharedFiles.ini") << "[Other]\nA=wrong\n[Folders]\r\nA = here\r\nB=/there\n";
    // A relative path is joined to the data folder, an absolute one stands as it is, and a missing
    // key falls back to the second argument.
    EXPECT_EQ(GetSharedFilesFolder("A", "x"), folder / "here");
    EXPECT_EQ(GetSharedFilesFolder("B", "x"), "/there");
    EXPECT_EQ(GetSharedFilesFolder("C", "x"), folder / "x");
}

} // namespace
} // namespace Vsk
