// Changes a setting for the length of a test.
#pragma once

#include <Kestrel/Settings.h>

namespace Kestrel {

class CScopedSetting {
public:
    CScopedSetting(std::string name, std::string_view value) : name_(std::move(name)), oldValue_(Vsk::GetSetting(name_))
    {
        Vsk::SetSetting(name_, value);
    }
    ~CScopedSetting() { Vsk::SetSetting(name_, oldValue_); }
    CScopedSetting(const CScopedSetting&) = delete;

private:
    std::string name_;
    std::string oldValue_;
};

} // namespace Kestrel
