/*
 * Finds the folder of data files and resolves named folders inside it. GetSharedFilesFolder starts
 * from GetModuleDirectory, looks its key up with ReadIniString and joins the two paths.
 */
#include "Platform/Vsk/DataFolder.h"

#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Strings.h"

#include <filesystem>
#include <fstream>

namespace Vsk {
namespace {

namespace fs = std::filesystem;

const CCacheSetup<std::string> DataFolder("Kestrel", "DataFolder", "");

std::string ReadIniString(const fs::path& path, std::string_view section, std::string_view key,
                          std::string_view defaultValue)
{
    // A file that cannot be opened gives no lines, so the default is returned. The first match
    // wins, and a key with nothing after the equals sign gives an empty string, not the default.
    std::ifstream file(path);
    bool isInSection = false;
    for (std::string buffer; std::getline(file, buffer);) {
        const std::string_view line = Trim(buffer);
        const size_t equals = line.find('=');
        if (line.starts_with('[') && line.ends_with(']'))
            isInSection = line.substr(1, line.size() - 2) == section;
        else if (isInSection && equals != line.npos && Trim(line.substr(0, equals)) == key)
            return std::string(Trim(line.substr(equals + 1)));
    }
    return std::string(defaultValue);
}

} // namespace

std::string GetModuleDirectory()
{
    if (!DataFolder.Get().empty())
        return DataFolder.Get();

    std::error_code error;
    // For /opt/bin/tool the two steps up give /opt, and so /opt/share/kestrel.
    const fs::path besideProgram =
        fs::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "share/kestrel";
    return !error && fs::is_directory(besideProgram, error) ? besideProgram.string() : KESTREL_INSTALLED_DATA;
}

std::string GetSharedFilesFolder(std::string_view key, std::string_view defaultFolder)
{
    const fs::path directory = GetModuleDirectory();
    const std::string folder = ReadIniString(directory / "SharedFiles.ini", "Folders", key, defaultFolder);
    return folder.empty() ? directory : directory / folder;
}

} // namespace Vsk
