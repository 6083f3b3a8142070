// The switches and numbers that tune the library, for a host to list, read and set. A setting is named by its section
// and key, as in "Kestrel\Control\UseCache"; any unambiguous tail of that, such as the bare key, serves too, and so
// does a forward slash. Set them before a session opens.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Vsk {

struct CSettingInfo {
    std::string name;
    std::string type;
    std::string value;
    std::string defaultValue;
};

// Sorted by name.
std::vector<CSettingInfo> ListSettings();

// These throw ERR_UNKNOWN_SETTING and ERR_BAD_SETTING_VALUE.
std::string GetSetting(std::string_view name);
void SetSetting(std::string_view name, std::string_view value);

void ResetSettings();

} // namespace Vsk
