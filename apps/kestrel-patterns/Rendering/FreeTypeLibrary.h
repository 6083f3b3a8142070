// The FreeType instance of the calling thread.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <memory>
#include <stdexcept>

namespace Kestrel {

// Created at a thread's first call and then reused. A caller that copies the pointer keeps the
// library alive even after that thread has ended.
inline const std::shared_ptr<FT_LibraryRec_>& GetFreeTypeLibrary()
{
    thread_local const std::shared_ptr<FT_LibraryRec_> library = [] {
        FT_Library created = nullptr;
        if (FT_Init_FreeType(&created) != 0)
            throw std::runtime_error("FreeType does not start");
        return std::shared_ptr<FT_LibraryRec_>(created, FT_Done_FreeType);
    }();
    return library;
}

} // namespace Kestrel
