// Where the library's data files are.
#pragma once

#include <string>
#include <string_view>

namespace Vsk {

// The setting "DataFolder" when it is set; else share/kestrel beside the folder of the running program, when that
// exists; else the folder that the library was built to be installed in.
std::string GetModuleDirectory();

// A folder of data files: the value of the key in the section "Folders" of "SharedFiles.ini" in the module directory,
// or the default. A relative one is taken from the module directory.
std::string GetSharedFilesFolder(std::string_view key, std::string_view defaultFolder);

} // namespace Vsk
