// Shared objects with an intrusive reference count, and their creation by class name. Like everything in the library,
// an object belongs to one thread at a time, so the count needs no lock.
#pragma once

#include <Kestrel/Errors.h>

#include <concepts>
#include <cstddef>
#include <utility>

namespace Vsk {

class IObject {
public:
    virtual ~IObject() = default;

    int RefCount() const { return refCount_; }
    void AddRef() const { ++refCount_; }
    void Release() const
    {
        if (--refCount_ == 0)
            Destroy();
    }

protected:
    IObject() = default;
    // A copy is a new object that nobody holds yet.
    IObject(const IObject&) {}
    IObject& operator=(const IObject&) { return *this; }

private:
    void Destroy() const;

    mutable int refCount_ = 0;
};

template <class T>
class CPtr {
public:
    CPtr() = default;
    CPtr(std::nullptr_t) {}
    CPtr(T* object) : object_(object)
    {
        if (object_)
            object_->AddRef();
    }
    CPtr(const CPtr& other) : CPtr(other.object_) {}
    CPtr(CPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
    requires std::convertible_to<U*, T*> CPtr(const CPtr<U>& other) : CPtr(other.get()) {}
    ~CPtr()
    {
        if (object_)
            object_->Release();
    }

    CPtr& operator=(CPtr other) noexcept
    {
        std::swap(object_, other.object_);
        return *this;
    }

    T* get() const { return object_; }
    T& operator*() const { return *operator->(); }
    T* operator->() const
    {
        VSK_ASSERT(object_);
        return object_;
    }
    explicit operator bool() const { return object_ != nullptr; }
    bool operator==(const CPtr&) const = default;

private:
    T* object_ = nullptr;
};

template <class T, class... Arguments>
CPtr<T> MakeObject(Arguments&&... arguments)
{
    return new T(std::forward<Arguments>(arguments)...);
}

using CreateObjectFunction = CPtr<IObject> (*)();

void RegisterCreateObjectFunction(std::string_view className, CreateObjectFunction create);
void UnregisterCreateObjectFunction(std::string_view className);
bool IsRegisteredClassName(std::string_view className);

// Null when no class has that name.
CPtr<IObject> DoCreateObject(std::string_view className);

template <class Interface>
CPtr<Interface> CreateObject(std::string_view className)
{
    const CPtr<IObject> object = DoCreateObject(className);
    Check(static_cast<bool>(object), ERR_UNKNOWN_CLASS, className);
    Interface* const result = dynamic_cast<Interface*>(object.get());
    VSK_ASSERT(result);
    return result;
}

} // namespace Vsk
