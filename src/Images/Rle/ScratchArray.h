// A zeroed work array that stays on the stack for images of the size of a letter.
#pragma once

#include <algorithm>
#include <memory>
#include <span>

namespace Kestrel {

template <class T, int InlineSize = 256>
class CScratchArray : public std::span<T> {
public:
    explicit CScratchArray(int size)
    {
        if (size > InlineSize)
            heap_ = std::make_unique_for_overwrite<T[]>(size);
        std::span<T>::operator=(std::span<T>(heap_ ? heap_.get() : inline_, size));
        std::fill(this->begin(), this->end(), T());
    }
    CScratchArray(const CScratchArray&) = delete;
    CScratchArray& operator=(const CScratchArray&) = delete;

private:
    T inline_[InlineSize];
    std::unique_ptr<T[]> heap_;
};

} // namespace Kestrel
