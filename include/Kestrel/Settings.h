// The switches and numbers that tune the library, for a host to list, read and set. A setting is named by its section
// and key, as in "Kestrel\Control\UseCache"; any unambiguous tail of that, such as the bare key, serves too, and so
// does a forward slash. Set them before a session opens.
#pragma once

#include <Kestrel/Object.h>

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

// These throw ERR_UNKNOWN_SETTING, ERR_AMBIGUOUS_SETTING and ERR_BAD_SETTING_VALUE.
std::string GetSetting(std::string_view name);
void SetSetting(std::string_view name, std::string_view value);

void ResetSettings();

} // namespace Vsk

// For a host that keeps options of its own for each task: what it registers as "Qd.TaskProcessorHost" is asked for each
// option of the section Qd\TaskOptions at its first use. An answer that is empty or cannot be read keeps the setting.
namespace Qd {

class ITaskOptions : public Vsk::IObject {
public:
    virtual std::string GetOption(std::string_view name) const = 0;
};

class ITaskProcessorHost : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "Qd.TaskProcessorHost";

    virtual Vsk::CPtr<ITaskOptions> GetTaskOptions() const = 0;
};

} // namespace Qd
