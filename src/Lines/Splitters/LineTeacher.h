// The door from the cutting of lines to the person who teaches letters. It is always current in a session, and asked
// only while one does.
#pragma once

#include "Lines/Graph/ImageSplitter.h"

namespace Kestrel {

class ILineTeacher {
public:
    // A cut for a fragment with FragmentFlag::Teaching.
    virtual std::unique_ptr<CImageSplitter> CreateSplitter(CLineBoundsIterator cut, int baseRow,
                                                           CLineFragment& fragment) = 0;

protected:
    ~ILineTeacher() = default;
};

} // namespace Kestrel
