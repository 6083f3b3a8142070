// Ownership of Leptonica's images.
#pragma once

#include <allheaders.h>

#include <memory>
#include <new>

namespace Kestrel {

struct CPixDeleter {
    void operator()(PIX* pix) const { pixDestroy(&pix); }
};
using CPix = std::unique_ptr<PIX, CPixDeleter>;

// For the result of an operation that can only fail for lack of memory.
inline CPix Own(PIX* pix)
{
    if (!pix)
        throw std::bad_alloc();
    return CPix(pix);
}

} // namespace Kestrel
