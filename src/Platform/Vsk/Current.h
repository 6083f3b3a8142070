// The one way in which a lower layer reaches what a higher one owns. The lower layer declares a type and asks for
// Current<Type>(); the session, or a test, makes an object current for a scope.
#pragma once

#include <Kestrel/Errors.h>

#include <utility>

namespace Vsk {

template <class T>
class CScopedCurrent {
public:
    explicit CScopedCurrent(T& object) : outer_(std::exchange(current_, &object)) {}
    ~CScopedCurrent() { current_ = outer_; }
    CScopedCurrent(const CScopedCurrent&) = delete;
    CScopedCurrent& operator=(const CScopedCurrent&) = delete;

    static T* Find() { return current_; }

private:
    static inline constinit thread_local T* current_ = nullptr;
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
