// The one way in which a lower layer reaches what a higher one owns. The lower layer declares a type and asks for
// Current<Type>(); the session, or a test, makes an object current for a scope.
#pragma once

#include <Kestrel/Errors.h>

#include <utility>
#include <vector>

namespace Vsk {

// What is current on this thread, to be put back after a jump that skips the destructors of scopes.
class CCurrentObjects {
public:
    CCurrentObjects()
    {
        for (const CSlot& slot : slots_)
            objects_.push_back(slot.get());
    }

    void PutBack() const
    {
        // The slots that are newer than this were empty.
        for (std::size_t index = 0; index < slots_.size(); ++index)
            slots_[index].set(index < objects_.size() ? objects_[index] : nullptr);
    }

private:
    template <class T>
    friend class CScopedCurrent;

    struct CSlot {
        const void* (*get)();
        void (*set)(const void* object);
    };

    static inline thread_local std::vector<CSlot> slots_;
    std::vector<const void*> objects_;
};

template <class T>
class CScopedCurrent {
public:
    explicit CScopedCurrent(T& object) : outer_(std::exchange(current_, &object))
    {
        if (!std::exchange(hasSlot_, true)) [[unlikely]]
            CCurrentObjects::slots_.push_back(
                { [] { return static_cast<const void*>(current_); },
                  [](const void* object) { current_ = const_cast<T*>(static_cast<const T*>(object)); } });
    }
    ~CScopedCurrent() { current_ = outer_; }
    CScopedCurrent(const CScopedCurrent&) = delete;
    CScopedCurrent& operator=(const CScopedCurrent&) = delete;

    static T* Find() { return current_; }

private:
    static inline constinit thread_local T* current_ = nullptr;
    static inline constinit thread_local bool hasSlot_ = false;
    T* outer_;
};

// Null when none is current.
template <class T>
T* FindCurrent()
{
    return CScopedCurrent<T>::Find();
}

template <class T>
T& Current()
{
    T* const object = FindCurrent<T>();
    VSK_ASSERT(object);
    return *object;
}

} // namespace Vsk
