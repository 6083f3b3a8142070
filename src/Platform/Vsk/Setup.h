// Settings as the code that reads them sees them; <Kestrel/Settings.h> is the host's side. Define one at namespace
// scope beside its reader:
//     const Vsk::CCacheSetup<bool> UseSuperThin("Kestrel\\Control", "UseSuperThin", true);
#pragma once

#include "Platform/Vsk/Rational.h"

#include <string>
#include <string_view>
#include <utility>
#include <variant>

namespace Vsk {

class CSetup {
public:
    using Value = std::variant<bool, int, double, rational, std::string>;

    CSetup(const CSetup&) = delete;
    CSetup& operator=(const CSetup&) = delete;

protected:
    CSetup(std::string_view section, std::string_view key, Value defaultValue);
    ~CSetup();

    void AskTaskProcessorHost() const;

    mutable Value value_;

private:
    friend class CSetupRegistry;

    std::string_view section_;
    std::string_view key_;
    Value defaultValue_;
};

// T is one of the types of CSetup::Value. The section and the key must be literals.
template <class T>
class CCacheSetup : public CSetup {
public:
    CCacheSetup(std::string_view section, std::string_view key, T defaultValue)
        : CSetup(section, key, Value(std::in_place_type<T>, std::move(defaultValue)))
    {
    }

    const T& Get() const { return std::get<T>(value_); }
    void Set(T value) const { value_.template emplace<T>(std::move(value)); }
};

// A setting that a host changes from task to task, or answers from options of its own.
template <class T = int>
class CTaskOption : public CCacheSetup<T> {
public:
    CTaskOption(std::string_view name, T defaultValue) : CCacheSetup<T>("Qd\\TaskOptions", name, defaultValue) {}

    const T& Get() const
    {
        if (!std::exchange(isAsked_, true))
            this->AskTaskProcessorHost();
        return CCacheSetup<T>::Get();
    }

private:
    mutable bool isAsked_ = false;
};

} // namespace Vsk
