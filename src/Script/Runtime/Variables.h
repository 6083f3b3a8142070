// The variables of a running procedure: its arguments, then its result, then its locals in the order of declaration.
#pragma once

#include "Script/Runtime/Values.h"

#include <memory>
#include <memory_resource>
#include <optional>
#include <vector>

namespace Kestrel::Qel {

class CInterpreterVariableBase {
public:
    virtual ~CInterpreterVariableBase() = default;

    virtual Type GetType() const = 0;
    virtual bool IsDefined() const = 0;
    // Keeps the value as it is now, whatever the script goes on to do to it. A defined clone is read-only.
    virtual std::unique_ptr<CInterpreterVariableBase> Clone() const = 0;
    virtual std::string ToString() const = 0;
    virtual void Draw(CDrawingView& view, std::uint32_t color) const = 0;
};

// Copies of the objects that a script can change. One that is only borrowed comes with its owner.
ContourPart CopyObject(const ContourPart& part);
RecognizerImage CopyObject(const RecognizerImage& image);
std::shared_ptr<CStructFirstLevelDecision> CopyBorrowed(const CStructFirstLevelDecision& decision);
std::shared_ptr<CDiffFeaturesVector> CopyBorrowed(const CDiffFeaturesVector& pair);

template <class T>
class CInterpreterVariable : public CInterpreterVariableBase {
public:
    CInterpreterVariable() = default;
    explicit CInterpreterVariable(T value) : value_(std::move(value)) {}

    const T& GetValue() const
    {
        VSK_ASSERT(value_);
        return *value_;
    }
    void Assign(T value)
    {
        VSK_ASSERT(!isReadOnly_);
        value_.emplace(std::move(value));
    }

    Type GetType() const final { return TypeOf<T>; }
    bool IsDefined() const final { return value_.has_value(); }
    std::unique_ptr<CInterpreterVariableBase> Clone() const final;
    std::string ToString() const final { return value_ ? FormatValue(*value_) : "???"; }
    void Draw([[maybe_unused]] CDrawingView& view, [[maybe_unused]] std::uint32_t color) const final
    {
        if constexpr (requires { DrawValue(view, *value_, color); }) {
            if (value_)
                DrawValue(view, *value_, color);
        }
    }

private:
    std::optional<T> value_;
    bool isReadOnly_ = false;
};

template <class T>
std::unique_ptr<CInterpreterVariableBase> CInterpreterVariable<T>::Clone() const
{
    struct CClone final : CInterpreterVariable {
        std::shared_ptr<const void> owner;
    };
    auto clone = std::make_unique<CClone>();
    if (!value_)
        return clone;

    if constexpr (requires { CopyObject(*value_); }) {
        clone->Assign(static_cast<decltype(value_->get())>(CopyObject(*value_).get()));
    } else if constexpr (requires { CopyBorrowed(**value_); }) {
        const auto copy = CopyBorrowed(**value_);
        clone->Assign(*copy);
        clone->owner = copy;
    } else {
        clone->Assign(*value_);
    }
    clone->isReadOnly_ = true;
    return clone;
}

// Holds the variables of an ordinary call without touching the heap.
class CInterpreterStack {
public:
    CInterpreterStack() { variables_.reserve(UsualVariableCount); }
    ~CInterpreterStack();

    int GetCount() const { return static_cast<int>(variables_.size()); }
    const CInterpreterVariableBase& operator[](int index) const { return *variables_[index]; }
    // Verified code names only variables that exist, and each by its own type.
    template <class T>
    CInterpreterVariable<T>& Get(std::uint32_t index)
    {
        return static_cast<CInterpreterVariable<T>&>(*variables_[index]);
    }

    // Without a value, an undefined variable.
    template <class T, class... Value>
    void Push(Value&&... value)
    {
        variables_.push_back(
            variables_.get_allocator().new_object<CInterpreterVariable<T>>(std::forward<Value>(value)...));
    }

private:
    static constexpr int UsualVariableCount = 32;

    std::byte room_[UsualVariableCount * 48];
    std::pmr::monotonic_buffer_resource memory_{ room_, sizeof room_ };
    std::pmr::vector<CInterpreterVariableBase*> variables_{ &memory_ };
};

} // namespace Kestrel::Qel
