/*
 * Keeps a list of the living settings and reads and changes them by name, as text. A CSetup enters
 * the list when it is constructed and leaves it when it is destroyed. The free functions reach the
 * settings through CSetupRegistry; Read and ToText convert between text and the type that a value
 * holds. One name may belong to several objects, and SetSetting changes them together.
 */
#include "Platform/Vsk/Setup.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Settings.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <sstream>

namespace Vsk {
namespace {

// In the order of the alternatives of CSetup::Value, whose index picks the name.
constexpr const char* TypeNames[] = { "boolean", "integer", "number", "fraction", "text" };

template <class Number>
bool Parse(std::string_view text, Number& number)
{
    // The whole text must be used, so "12x" and " 12" are refused, as is a number out of range.
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

bool Parse(std::string_view text, bool& flag)
{
    flag = text == "true" || text == "1";
    return flag || text == "false" || text == "0";
}

bool Parse(std::string_view text, rational& fraction)
{
    const size_t slash = text.find('/');
    int numerator = 0;
    int denominator = 1;
    // "3" means 3/1. A denominator of zero or less is refused here, before the constructor of
    // rational could throw or move the sign.
    if (!Parse(text.substr(0, slash), numerator) || (slash != text.npos && !Parse(text.substr(slash + 1), denominator))
        || denominator <= 0)
        return false;
    fraction = rational(numerator, denominator);
    return true;
}

bool Parse(std::string_view text, std::string& result)
{
    result = text;
    return true;
}

std::ostream& operator<<(std::ostream& stream, rational fraction)
{
    return stream << fraction.Numerator() << '/' << fraction.Denominator();
}

std::string ToText(const CSetup::Value& value)
{
    std::ostringstream stream;
    std::visit([&](const auto& held) { stream << std::boolalpha << held; }, value);
    return stream.str();
}

// Leaves the value as it is when the text is none of its type.
bool Read(std::string_view text, CSetup::Value& value)
{
    // A copy, because Parse may write to its target even when it refuses: the one for flags leaves
    // false.
    CSetup::Value read = value;
    if (!std::visit([&](auto& held) { return Parse(text, held); }, read))
        return false;
    value = std::move(read);
    return true;
}

} // namespace

class CSetupRegistry {
public:
    static std::vector<const CSetup*>& All()
    {
        // Built at the first use, since a setting may be a static object in another file. The list
        // is complete before such a setting is, and so outlives it at exit.
        static std::vector<const CSetup*> settings;
        return settings;
    }

    static CSettingInfo Describe(const CSetup& setting)
    {
        return { NameOf(setting), TypeNames[setting.value_.index()], ToText(setting.value_),
                 ToText(setting.defaultValue_) };
    }

    // Several readers may each define the same setting, so this is a list; it is never empty.
    static std::vector<const CSetup*> Find(std::string_view name)
    {
        // The backslash in front makes whole parts match: "DataFolder" and "Kestrel/DataFolder"
        // find Kestrel\DataFolder, "Folder" does not.
        std::string tail = '\\' + std::string(name);
        std::ranges::replace(tail, '/', '\\');
        std::vector<const CSetup*> found;
        for (const CSetup* setting : All())
            if (('\\' + NameOf(*setting)).ends_with(tail))
                found.push_back(setting);
        Check(!found.empty(), ERR_UNKNOWN_SETTING, name);
        // Settings with one full name are taken together, but X is refused when both A\X and B\X
        // exist.
        for (const CSetup* setting : found)
            if (NameOf(*setting) != NameOf(*found.front()))
                GenerateCheck(ERR_AMBIGUOUS_SETTING, NameOf(*found.front()) + " or " + NameOf(*setting));
        return found;
    }

    static void Set(const CSetup& setting, std::string_view text)
    {
        if (!Read(text, setting.value_)) {
            GenerateCheck(ERR_BAD_SETTING_VALUE, NameOf(setting) + " (" + TypeNames[setting.value_.index()] + "): \""
                                                     + std::string(text) + '"');
        }
    }

    static void Reset(const CSetup& setting) { setting.value_ = setting.defaultValue_; }

private:
    static std::string NameOf(const CSetup& setting)
    {
        return std::string(setting.section_).append("\\").append(setting.key_);
    }
};

// value_ copies the parameter before defaultValue_ moves from it, so it must be declared first.
CSetup::CSetup(std::string_view section, std::string_view key, Value defaultValue)
    : value_(defaultValue), section_(section), key_(key), defaultValue_(std::move(defaultValue))
{
    CSetupRegistry::All().push_back(this);
}

CSetup::~CSetup()
{
    std::erase(CSetupRegistry::All(), this);
}

void CSetup::AskTaskProcessorHost() const
{
    // The host is optional. An empty answer, or one that is none of the value's type, leaves the
    // value as it was.
    if (!IsRegisteredClassName(Qd::ITaskProcessorHost::ClassName))
        return;
    const auto host = CreateObject<Qd::ITaskProcessorHost>(Qd::ITaskProcessorHost::ClassName);
    if (const std::string answer = host->GetTaskOptions()->GetOption(key_); !answer.empty())
        Read(answer, value_);
}

std::vector<CSettingInfo> ListSettings()
{
    std::map<std::string, CSettingInfo> byName;
    for (const CSetup* setting : CSetupRegistry::All()) {
        const CSettingInfo info = CSetupRegistry::Describe(*setting);
        // emplace keeps the first of several settings with the same name, and the map sorts them.
        byName.emplace(info.name, info);
    }
    std::vector<CSettingInfo> list;
    for (const auto& [name, info] : byName)
        list.push_back(info);
    return list;
}

std::string GetSetting(std::string_view name)
{
    return CSetupRegistry::Describe(*CSetupRegistry::Find(name).front()).value;
}

void SetSetting(std::string_view name, std::string_view value)
{
    for (const CSetup* setting : CSetupRegistry::Find(name))
        CSetupRegistry::Set(*setting, value);
}

void ResetSettings()
{
    for (const CSetup* setting : CSetupRegistry::All())
        CSetupRegistry::Reset(*setting);
}

} // namespace Vsk
